# The web view of Windows: its interfaces and the loader that finds it, which has to lie beside the program. Wine has none,
# so tests bring a stand-in.
execute_process(COMMAND ${CMAKE_SOURCE_DIR}/third_party/webview2
  OUTPUT_VARIABLE sdk OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)
add_library(webview2 INTERFACE)
target_include_directories(webview2 SYSTEM INTERFACE ${sdk}/include)
target_link_libraries(webview2 INTERFACE ${sdk}/lib/WebView2Loader.dll.lib)
configure_file(${sdk}/lib/WebView2Loader.dll ${CMAKE_BINARY_DIR}/WebView2Loader.dll COPYONLY)

enable_language(RC)
add_library(stand-in-web-view MODULE tests/web_view/runtime.cpp tests/web_view/devtools.cpp tests/web_view/version.rc
  ${sdk}/lib/WebView2Ids.c)
target_include_directories(stand-in-web-view SYSTEM PRIVATE ${sdk}/include)
target_link_libraries(stand-in-web-view PRIVATE winhttp ole32 uuid)
set_target_properties(stand-in-web-view PROPERTIES PREFIX "" OUTPUT_NAME EmbeddedBrowserWebView
  LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/web_view/EBWebView/x64)
