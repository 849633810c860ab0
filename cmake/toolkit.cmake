# wxWidgets as one target, so that its headers reach only the layers that open windows.
set(parties html core base)
if(APPLE)
  list(PREPEND parties webview)  # on Linux the desktop's web engine is loaded at run time; that of Windows shows no PDF
endif()
find_package(wxWidgets 3.2 REQUIRED COMPONENTS ${parties})
add_library(wx INTERFACE)
target_include_directories(wx SYSTEM INTERFACE ${wxWidgets_INCLUDE_DIRS})
target_compile_definitions(wx INTERFACE ${wxWidgets_DEFINITIONS})
target_compile_options(wx INTERFACE ${wxWidgets_CXX_FLAGS})
target_link_libraries(wx INTERFACE ${wxWidgets_LIBRARIES})
# A text in UTF-8 never turns into the toolkit's own by itself: that would depend on the station's locale.
target_compile_definitions(wx INTERFACE wxNO_IMPLICIT_WXSTRING_ENCODING)
if(UNIX AND NOT APPLE)
  pkg_check_modules(GTK REQUIRED IMPORTED_TARGET gtk+-3.0)
  target_link_libraries(wx INTERFACE PkgConfig::GTK)
endif()
