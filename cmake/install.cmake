# cmake --install build/release --prefix /usr/local   puts the program into the desktop's menu, where links that begin
# with corvex: find it too
set(identifier com.Corvex-Durevarudu.Corvex-Lumora)
install(TARGETS corvex_lumora DESTINATION bin)
if(EXISTS ${ENGINES}/onnxruntime)  # beside the program, where platform/engine_library.h looks first
  file(REAL_PATH ${ENGINES}/lib/libonnxruntime.so library)
  install(FILES ${library} DESTINATION bin)
endif()
install(FILES assets/icons/icon.svg DESTINATION share/icons/hicolor/scalable/apps RENAME ${identifier}.svg)
foreach(size 32 128 512)
  install(FILES assets/icons/icon-${size}.png DESTINATION share/icons/hicolor/${size}x${size}/apps
    RENAME ${identifier}.png)
endforeach()
install(CODE "
  set(identifier ${identifier})
  set(program \"\${CMAKE_INSTALL_PREFIX}/bin/corvex_lumora\")
  configure_file(${CMAKE_SOURCE_DIR}/assets/desktop/program.desktop.in
    \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}/share/applications/${identifier}.desktop\" @ONLY)")
