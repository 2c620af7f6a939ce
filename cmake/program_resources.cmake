# What Windows shows of the program: its icon, and its name where it asks for the firewall or lists what runs
set(icon ${CMAKE_BINARY_DIR}/icon.ico)
set(maker ${CMAKE_SOURCE_DIR}/tools/windows_installer/make_icon.py)
file(GLOB pictures CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/assets/icons/*.png)
add_custom_command(OUTPUT ${icon} COMMAND python3 ${maker} ${CMAKE_SOURCE_DIR}/assets/icons ${icon}
  DEPENDS ${maker} ${pictures} VERBATIM)
configure_file(${CMAKE_CURRENT_LIST_DIR}/program.rc.in ${CMAKE_BINARY_DIR}/program.rc @ONLY)
set_source_files_properties(${CMAKE_BINARY_DIR}/program.rc PROPERTIES OBJECT_DEPENDS ${icon})
target_sources(corvex_lumora PRIVATE ${CMAKE_BINARY_DIR}/program.rc)

# For the installer
add_custom_command(OUTPUT LICENSES.txt DEPENDS tools/licenses packages.txt VERBATIM
  COMMAND ${CMAKE_SOURCE_DIR}/tools/licenses ${ENGINES} ${sdk} > LICENSES.txt)
target_sources(corvex_lumora PRIVATE ${CMAKE_BINARY_DIR}/LICENSES.txt)

# No black window beside the program's own
set_target_properties(corvex_lumora PROPERTIES WIN32_EXECUTABLE ON)
