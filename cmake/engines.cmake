# The engines that third_party/fetch brought, as imported targets. Each is there or not; blake3 always is.
if(WIN32)
  set(also_for windows)
endif()
execute_process(COMMAND ${CMAKE_SOURCE_DIR}/third_party/fetch ${also_for}
  OUTPUT_VARIABLE ENGINES OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)

set(blake3 ${ENGINES}/blake3/c)
if(WIN32)
  set(calls windows_gnu)
else()
  set(calls unix)
endif()
add_library(blake3 STATIC ${blake3}/blake3.c ${blake3}/blake3_dispatch.c ${blake3}/blake3_portable.c
  ${blake3}/blake3_sse2_x86-64_${calls}.S ${blake3}/blake3_sse41_x86-64_${calls}.S
  ${blake3}/blake3_avx2_x86-64_${calls}.S ${blake3}/blake3_avx512_x86-64_${calls}.S)
target_include_directories(blake3 SYSTEM PUBLIC ${blake3})
target_compile_options(blake3 PRIVATE -w)

# The compiler's own reader of line tables. Its header lies where only that compiler looks, and clang-tidy does not.
add_library(backtrace INTERFACE)
target_link_libraries(backtrace INTERFACE -lbacktrace)
execute_process(COMMAND ${CMAKE_CXX_COMPILER} -print-file-name=include
  OUTPUT_VARIABLE compiler_headers OUTPUT_STRIP_TRAILING_WHITESPACE)
set_source_files_properties(src/base/throw_site.cpp src/base/linux/throw_calls.cpp PROPERTIES COMPILE_OPTIONS "-idirafter;${compiler_headers}")

# Opened with dlopen after the processor check, so only their headers are compiled against.
foreach(engine onnxruntime llama)
  add_library(${engine} INTERFACE)
  if(EXISTS ${ENGINES}/${engine})
    target_include_directories(${engine} SYSTEM INTERFACE ${ENGINES}/include)
    target_compile_definitions(${engine} INTERFACE ENGINE_LIBRARIES="${ENGINES}/lib")
  else()
    message(STATUS "Built without ${engine}: third_party/fetch could not bring it")
  endif()
endforeach()
if(EXISTS ${ENGINES}/onnxruntime)
  set_source_files_properties(src/platform/onnx.cpp PROPERTIES COMPILE_DEFINITIONS WITH_ONNXRUNTIME)
endif()
if(WIN32 AND EXISTS ${ENGINES}/onnxruntime-windows)  # beside the program, where platform/engine_library.h looks
  configure_file(${ENGINES}/onnxruntime-windows/Plugins/Windows/x64/onnxruntime.dll ${CMAKE_BINARY_DIR}/onnxruntime.dll
    COPYONLY)
  file(GLOB runtime ${ENGINES}/cpp-runtime/*.data/data/Scripts/msvcp140.dll
    ${ENGINES}/cpp-runtime/*.data/data/Scripts/msvcp140_1.dll ${ENGINES}/cpp-runtime/*.data/data/Scripts/vcruntime140.dll
    ${ENGINES}/cpp-runtime/*.data/data/Scripts/vcruntime140_1.dll)
  file(COPY ${runtime} DESTINATION ${CMAKE_BINARY_DIR})
endif()
