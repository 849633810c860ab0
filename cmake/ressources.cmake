# Where the program finds its resources: the source tree, or an archive inside the packaged executable.

if(WIN32)
  enable_language(RC)
  include(cmake/windows/fiche.cmake)
  execute_process(COMMAND ${CMAKE_SOURCE_DIR}/cmake/windows/polices ${CMAKE_BINARY_DIR} COMMAND_ERROR_IS_FATAL ANY)
endif()

if(NOT VERNALIS_EMPAQUETE)
  # Only the file that needs it sees the path: the others compile alike in every checkout, and share the cache.
  set_source_files_properties(src/config/chemins.cpp PROPERTIES COMPILE_DEFINITIONS VERNALIS_RACINE="${CMAKE_SOURCE_DIR}")
  return()
endif()

set(archive ${CMAKE_BINARY_DIR}/ressources.tar)
set(presents "")
foreach(dossier data locales help assistant assets vendor)
  if(EXISTS ${CMAKE_SOURCE_DIR}/${dossier})
    list(APPEND presents ${dossier})
  endif()
endforeach()
# git knows what is shipped: a development run may have left bases and settings beside it.
execute_process(COMMAND git ls-files -- ${presents} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}
                OUTPUT_FILE ${CMAKE_BINARY_DIR}/ressources.txt COMMAND_ERROR_IS_FATAL ANY)
# But for the Firebird kit of this system, which is laid there to be packed.
set(kit vendor/firebird/linux)
if(WIN32)
  set(kit vendor/firebird/windows)
elseif(APPLE)
  set(kit vendor/firebird/macos)
endif()
file(GLOB_RECURSE fichiers_kit CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} ${kit}/*)
list(JOIN fichiers_kit "\n" fichiers_kit)
file(APPEND ${CMAKE_BINARY_DIR}/ressources.txt "${fichiers_kit}")
execute_process(COMMAND ${CMAKE_COMMAND} -E tar cf ${archive} --format=gnutar --mtime=2000-01-01 --files-from=${CMAKE_BINARY_DIR}/ressources.txt
                WORKING_DIRECTORY ${CMAKE_SOURCE_DIR} COMMAND_ERROR_IS_FATAL ANY)
if(WIN32)  # where no package manager brings the libraries that are loaded at run time
  set(bin ${VERNALIS_BIBLIOTHEQUES}/bin)
  file(GLOB polices ${CMAKE_BINARY_DIR}/Vernalis-*.ttf)
  execute_process(COMMAND tar --append --file=${archive} --format=gnu --mtime=2000-01-01 --owner=0 --group=0 --sort=name
                          --transform=s,.*/,vendor/windows/, -P ${bin}/libcurl.dll ${bin}/libmariadb.dll ${bin}/libqrencode.dll
                          ${bin}/pdfium.dll ${polices} COMMAND_ERROR_IS_FATAL ANY)
endif()
file(STRINGS ${CMAKE_BINARY_DIR}/ressources.txt fichiers)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${fichiers})
file(SHA256 ${archive} empreinte)
string(SUBSTRING ${empreinte} 0 8 empreinte)
target_compile_definitions(socle PRIVATE VERNALIS_EMPAQUETE VERNALIS_EMPREINTE="${empreinte}")

set(section .rodata)
if(WIN32)
  set(section ".rdata,\\\"dr\\\"")
endif()
file(WRITE ${CMAKE_BINARY_DIR}/ressources.cpp "
// The archive, between two symbols.
__asm__(\".section ${section}\\n\"
        \".global vernalis_ressources\\nvernalis_ressources:\\n\"
        \".incbin \\\"${archive}\\\"\\n\"
        \".global vernalis_ressources_fin\\nvernalis_ressources_fin:\\n.byte 0\\n.text\\n\");
")
add_library(ressources OBJECT ${CMAKE_BINARY_DIR}/ressources.cpp)
set_source_files_properties(${CMAKE_BINARY_DIR}/ressources.cpp PROPERTIES OBJECT_DEPENDS ${archive})
