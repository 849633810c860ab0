# couche(NAME DOSSIERS folder… LIENS target…)
#
# A layer: the static library of some folders of src/. Its headers are reached through a folder of links that
# holds these folders alone, so that an include of a layer that it does not build on does not compile.
# ENTETES are headers to precompile beside those of the standard library. ENTIERE links all of it into each program: what its
# files register as the program starts is then there, whether or not another file names it.
function(couche nom)
  cmake_parse_arguments(C "ENTIERE" "" "DOSSIERS;LIENS;ENTETES" ${ARGN})
  set(inclus ${CMAKE_BINARY_DIR}/inclus/${nom})
  file(MAKE_DIRECTORY ${inclus})
  set(sources "")
  foreach(dossier IN LISTS C_DOSSIERS)
    if(NOT EXISTS ${CMAKE_SOURCE_DIR}/src/${dossier})
      continue()
    endif()
    file(CREATE_LINK ${CMAKE_SOURCE_DIR}/src/${dossier} ${inclus}/${dossier} SYMBOLIC)
    file(GLOB_RECURSE trouves CONFIGURE_DEPENDS src/${dossier}/*.cpp)
    list(APPEND sources ${trouves})
  endforeach()
  if(NOT sources)
    add_library(${nom} INTERFACE)
    target_link_libraries(${nom} INTERFACE ${C_LIENS})
    return()
  endif()
  if(C_ENTIERE)
    add_library(${nom} INTERFACE)
    target_link_libraries(${nom} INTERFACE $<LINK_LIBRARY:WHOLE_ARCHIVE,${nom}_entiere>)
    string(APPEND nom _entiere)
  endif()
  add_library(${nom} STATIC ${sources})
  target_include_directories(${nom} PUBLIC ${inclus})
  target_link_libraries(${nom} PUBLIC ${C_LIENS})
  entetes_precompiles(${nom}
      <algorithm> <filesystem> <functional> <map> <memory> <optional> <string> <string_view> <vector> ${C_ENTETES})
endfunction()

# programme(NAME source [NOM name] LIENS target…): an executable of src/, with its resources when packaged. One with windows has the
# name and the icon of its product.
function(programme nom source)
  cmake_parse_arguments(P "" "NOM" "LIENS" ${ARGN})
  add_executable(${nom} src/${source})
  target_link_libraries(${nom} PRIVATE ${P_LIENS})
  if(WIN32 AND P_NOM)
    set_target_properties(${nom} PROPERTIES WIN32_EXECUTABLE ON)  # no console
    fiche_windows(${nom} ${P_NOM} assets/icones/${P_NOM}.ico)
  elseif(WIN32)
    fiche_windows(${nom})
  endif()
  if(VERNALIS_EMPAQUETE)
    target_link_libraries(${nom} PRIVATE ressources)
  endif()
endfunction()
