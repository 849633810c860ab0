# How everything is compiled: the standard, the warnings, and what keeps builds quick.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

if(CMAKE_CXX_COMPILER_ID MATCHES "GNU|Clang")
  # Tables are written with designated fields; what they leave out has its default.
  if(CMAKE_CXX_COMPILER_ID MATCHES "Clang")
    # What it says of overrides in the toolkit's templates, and of the standard library itself, can't be mended here.
    add_compile_options(-Wall -Wextra -Wnon-virtual-dtor -Wno-overloaded-virtual -Wno-deprecated-declarations
                        -Wno-missing-field-initializers -Wno-missing-designated-field-initializers)
  else()
    add_compile_options(-Wall -Wextra -Wnon-virtual-dtor -Wno-overloaded-virtual -Wno-deprecated-declarations
                        -Wno-missing-field-initializers)
  endif()
  if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU" AND CMAKE_CXX_COMPILER_VERSION VERSION_LESS 13)
    # When it optimises, this one takes joined strings for overflows, and empty optionals for forgotten values.
    string(APPEND CMAKE_CXX_FLAGS_RELEASE
           " -Wno-stringop-overflow -Wno-stringop-overread -Wno-array-bounds -Wno-restrict -Wno-maybe-uninitialized")
  endif()
  set(CMAKE_CXX_FLAGS_DEBUG "-Og -g1 -D_GLIBCXX_ASSERTIONS")
  if(CMAKE_CXX_COMPILER_ID MATCHES "Clang")
    set(CMAKE_CXX_FLAGS_DEBUG "-O0 -g1 -D_GLIBCXX_ASSERTIONS")
    add_compile_options("SHELL:-Xclang -fno-pch-timestamp")  # the cache gives back precompiled headers older than their sources
  endif()
endif()

find_program(CCACHE ccache)
if(CCACHE)
  # Relative paths let several checkouts share one cache; the sloppiness is what precompiled headers need.
  set(CMAKE_CXX_COMPILER_LAUNCHER
      ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_INODECACHE=1
      CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime CCACHE_PCH_EXTSUM=1 ${CCACHE})
endif()

# entetes_precompiles(TARGET <header>…): headers of the system that each source of the target sees without reading them again.
#
# What a compiler makes of them names the folder where it was made, so that no other checkout could use the objects made with it.
# The cache reads the text beside it instead, and the option that it knows to hold a path.
function(entetes_precompiles cible)
  target_precompile_headers(${cible} PRIVATE ${ARGN})
  set(precompile ${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${cible}.dir/cmake_pch.hxx)
  set(somme "${CMAKE_CXX_COMPILER_ID} ${CMAKE_CXX_COMPILER_VERSION} ${wxWidgets_VERSION_STRING} ${ARGN}")
  file(CONFIGURE OUTPUT ${precompile}.pch.sum CONTENT "${somme}")
  file(CONFIGURE OUTPUT ${precompile}.gch.sum CONTENT "${somme}")
endfunction()
if(CMAKE_CXX_COMPILER_ID MATCHES "Clang")
  set(CMAKE_CXX_COMPILE_OPTIONS_USE_PCH -include-pch <PCH_FILE>)
endif()

find_program(MOLD mold)
find_program(LLD ld.lld)
if(WIN32)
  if(VERNALIS_EMPAQUETE)  # people download it over their phones: -O3 makes the code a tenth larger, and no window quicker
    string(REPLACE "-O3" "-O2" CMAKE_CXX_FLAGS_RELEASE "${CMAKE_CXX_FLAGS_RELEASE}")
  endif()
  add_link_options(-static)  # the compiler's libraries are inside the programs; the quick linkers don't write such files
  # Without it, g++ 12 may forget there to wake a thread that waits for another to end its `stop_callback`: the program never closes.
  add_compile_definitions(_GLIBCXX_USE_POSIX_SEMAPHORE=1)
elseif(MOLD)
  add_link_options(-fuse-ld=mold)
elseif(LLD)
  add_link_options(-fuse-ld=lld)
endif()
