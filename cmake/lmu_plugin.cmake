# The plug-in without which Le Mans Ultimate sends no telemetry is another maker's file. A build that is given it lays
# it beside the program, which installs only a file with that digest.
set(LMU_PLUGIN "" CACHE FILEPATH "rFactor2SharedMemoryMapPlugin64.dll, to be shipped with the program")

set(digest "")
if(LMU_PLUGIN)
  set(shipped ${CMAKE_BINARY_DIR}/resources/plugins/rFactor2SharedMemoryMapPlugin64.dll)
  configure_file(${LMU_PLUGIN} ${shipped} COPYONLY)
  install(FILES ${shipped} DESTINATION bin/resources/plugins)
  file(SHA256 ${LMU_PLUGIN} digest)
elseif(NOT CMAKE_BUILD_TYPE STREQUAL Release)  # a test lays this one there
  file(SHA256 ${CMAKE_SOURCE_DIR}/tests/simulator/lmu_plugin.txt digest)
endif()
set_source_files_properties(src/app/subsystems/performance.cpp PROPERTIES
  COMPILE_DEFINITIONS LMU_PLUGIN_SHA256="${digest}")
