# llama.cpp behind a library of ours, which src/platform/llama.cpp opens beside the program
# An update can come between the start of the program and its first question: it must not call another version's.
string(REPLACE . _ version ${PROJECT_VERSION})
set_source_files_properties(src/platform/llama.cpp src/platform/llama_plugin/plugin.cpp PROPERTIES
  COMPILE_DEFINITIONS LLAMA_PLUGIN_LOAD="corvex_llama_load_${version}")
if(WIN32)
  set(system windows)
else()
  set(system linux)
endif()
if(NOT EXISTS ${ENGINES}/llama OR (WIN32 AND NOT EXISTS ${ENGINES}/llama-windows))
  return()
endif()
add_library(corvex_llama MODULE src/platform/llama_plugin/plugin.cpp src/platform/${system}/llama_plugin/backends.cpp)
target_include_directories(corvex_llama PRIVATE src)
set_target_properties(corvex_llama PROPERTIES CXX_VISIBILITY_PRESET hidden VISIBILITY_INLINES_HIDDEN ON
  BUILD_RPATH ${ENGINES}/lib INSTALL_RPATH $ORIGIN/resources/llama)
add_dependencies(ai_coach corvex_llama)
if(WIN32)  # all beside the program; of the processors' versions those with AVX2, without which it does not run
  set(engine ${ENGINES}/llama-windows/bins/win-x64)
  set_target_properties(corvex_llama PROPERTIES PREFIX "")
  target_link_libraries(corvex_llama PRIVATE llama every_program ${engine}/llama.v0.4.0.dll ${engine}/ggml.v0.4.0.dll
    ${engine}/ggml-base.dll)
  file(GLOB libraries ${engine}/llama.v*.dll ${engine}/ggml*.dll)
  list(FILTER libraries EXCLUDE REGEX "-(x64|sse42|sandybridge|ivybridge|piledriver)[.]dll$")
  file(COPY ${libraries} DESTINATION ${CMAKE_BINARY_DIR})
  if(EXISTS ${ENGINES}/llama-windows-vulkan)
    configure_file(${ENGINES}/llama-windows-vulkan/bins/win-x64-vulkan/ggml-vulkan.dll
      ${CMAKE_BINARY_DIR}/llama-gpu-backend.dll COPYONLY)
  endif()
  return()
endif()
add_library(linked_llama INTERFACE)
target_link_libraries(linked_llama INTERFACE llama
  -L${ENGINES}/lib -l:libllama.v0.4.0.so -l:libggml.v0.4.0.so -l:libggml-base.so)
target_link_libraries(corvex_llama PRIVATE linked_llama)

install(TARGETS corvex_llama DESTINATION bin)
file(GLOB libraries ${ENGINES}/lib/libggml*.so ${ENGINES}/lib/libllama.*.so ${ENGINES}/lib/libllama-gpu-backend.so)
foreach(library ${libraries})
  get_filename_component(name ${library} NAME)
  file(REAL_PATH ${library} file)
  install(FILES ${file} DESTINATION bin/resources/llama RENAME ${name})
endforeach()

# Writes the language model of the tests
add_executable(stand-in-model tests/simulator/language_model/stand_in_model.cpp)
target_compile_definitions(stand-in-model PRIVATE VOCABULARY="${ENGINES}/llama.cpp/models/ggml-vocab-llama-bpe.gguf")
target_link_libraries(stand-in-model PRIVATE linked_llama)
set_target_properties(stand-in-model PROPERTIES BUILD_RPATH ${ENGINES}/lib)
if(TARGET test_ai_coach)
  add_dependencies(test_ai_coach stand-in-model)
endif()
