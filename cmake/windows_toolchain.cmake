# Debian's cross compiler for 64-bit Windows, the one with std::thread. Libraries come from third_party/windows_libraries.
set(CMAKE_SYSTEM_NAME Windows)
set(CMAKE_SYSTEM_PROCESSOR x86_64)
set(triple x86_64-w64-mingw32)
set(CMAKE_C_COMPILER ${triple}-gcc-posix)
set(CMAKE_CXX_COMPILER ${triple}-g++-posix)
set(CMAKE_RC_COMPILER ${triple}-windres)

if(NOT DEFINED WINDOWS_LIBRARIES)
  if(DEFINED ENV{WINDOWS_LIBRARIES})  # one of these libraries is being built
    set(WINDOWS_LIBRARIES $ENV{WINDOWS_LIBRARIES})
  else()
    execute_process(COMMAND ${CMAKE_CURRENT_LIST_DIR}/../third_party/windows_libraries
      OUTPUT_VARIABLE WINDOWS_LIBRARIES OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)
  endif()
endif()
list(APPEND CMAKE_TRY_COMPILE_PLATFORM_VARIABLES WINDOWS_LIBRARIES)
set(CMAKE_FIND_ROOT_PATH ${WINDOWS_LIBRARIES} /usr/${triple})
set(CMAKE_FIND_ROOT_PATH_MODE_PROGRAM NEVER)
set(CMAKE_FIND_ROOT_PATH_MODE_LIBRARY ONLY)
set(CMAKE_FIND_ROOT_PATH_MODE_INCLUDE ONLY)
set(CMAKE_FIND_ROOT_PATH_MODE_PACKAGE ONLY)
set(ENV{PKG_CONFIG_LIBDIR} ${WINDOWS_LIBRARIES}/lib/pkgconfig)
set(PKG_CONFIG_ARGN --static)

# Windows 10; localtime_r and its kind
foreach(language C CXX)
  set(CMAKE_${language}_FLAGS_INIT "-D_WIN32_WINNT=0x0A00 -D_POSIX_THREAD_SAFE_FUNCTIONS")
  set(CMAKE_${language}_STANDARD_INCLUDE_DIRECTORIES ${WINDOWS_LIBRARIES}/include)  # as /usr/include on Linux
endforeach()
list(PREPEND CMAKE_CXX_STANDARD_INCLUDE_DIRECTORIES ${WINDOWS_LIBRARIES}/mended)  # before the compiler's own
# One file without the compiler's DLLs, linked by lld: GNU's ld takes ten minutes for the program. (-fuse-ld=lld would
# quietly take GNU's, since it looks for a name of lld that Debian does not give it.)
set(CMAKE_EXE_LINKER_FLAGS_INIT "-static -specs=${CMAKE_CURRENT_LIST_DIR}/lld.specs -L${WINDOWS_LIBRARIES}/lib")
set(CMAKE_SHARED_LINKER_FLAGS_INIT ${CMAKE_EXE_LINKER_FLAGS_INIT})
set(CMAKE_MODULE_LINKER_FLAGS_INIT ${CMAKE_EXE_LINKER_FLAGS_INIT})
