# Builds for Windows, 64 bits, on Debian. VERNALIS_BIBLIOTHEQUES is the folder that ./bibliotheques filled.
set(CMAKE_SYSTEM_NAME Windows)
set(CMAKE_SYSTEM_PROCESSOR x86_64)
set(CMAKE_C_COMPILER x86_64-w64-mingw32-gcc-posix)
set(CMAKE_CXX_COMPILER x86_64-w64-mingw32-g++-posix)
set(CMAKE_RC_COMPILER x86_64-w64-mingw32-windres)

list(APPEND CMAKE_TRY_COMPILE_PLATFORM_VARIABLES VERNALIS_BIBLIOTHEQUES)
set(CMAKE_FIND_ROOT_PATH ${VERNALIS_BIBLIOTHEQUES} /usr/x86_64-w64-mingw32)
set(CMAKE_FIND_ROOT_PATH_MODE_PROGRAM NEVER)
set(CMAKE_FIND_ROOT_PATH_MODE_LIBRARY ONLY)
set(CMAKE_FIND_ROOT_PATH_MODE_INCLUDE ONLY)
set(CMAKE_FIND_ROOT_PATH_MODE_PACKAGE ONLY)
set(ENV{PKG_CONFIG_LIBDIR} ${VERNALIS_BIBLIOTHEQUES}/lib/pkgconfig)
set(ENV{PKG_CONFIG_PATH} "")
set(wxWidgets_CONFIG_EXECUTABLE ${VERNALIS_BIBLIOTHEQUES}/bin/wx-config)

# Windows 10 is the oldest that is served.
add_compile_definitions(_WIN32_WINNT=0x0A00 WINVER=0x0A00)

# The folders of this machine are nobody's business.
add_compile_options($<$<COMPILE_LANGUAGE:C,CXX>:-ffile-prefix-map=${VERNALIS_BIBLIOTHEQUES}=bibliotheques>)
