# wxWidgets as one target, so that its headers reach only the layers that open windows.
find_package(wxWidgets 3.2 REQUIRED COMPONENTS core base)
add_library(wx INTERFACE)
target_include_directories(wx SYSTEM INTERFACE ${wxWidgets_INCLUDE_DIRS})
target_compile_definitions(wx INTERFACE ${wxWidgets_DEFINITIONS})
target_compile_options(wx INTERFACE ${wxWidgets_CXX_FLAGS})
target_link_libraries(wx INTERFACE ${wxWidgets_LIBRARIES})
