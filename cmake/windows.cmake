# Programs that run under Wine: the bridge, which the program carries, and a game for the tests.
find_program(MINGW NAMES x86_64-w64-mingw32-g++-win32 x86_64-w64-mingw32-g++ REQUIRED)
set(out ${CMAKE_BINARY_DIR}/windows)
file(MAKE_DIRECTORY ${out})

# Without a time stamp, so that a new build does not replace the same bridge in every prefix
function(windows_program name source)
  add_custom_command(OUTPUT ${out}/${name} DEPENDS ${source} VERBATIM
    COMMAND ${MINGW} -std=c++20 -O2 -Wall -Wextra -s -static -Wl,--no-insert-timestamp
      ${CMAKE_SOURCE_DIR}/${source} -o ${out}/${name} -lntdll)
endfunction()

windows_program(bridge.exe windows/bridge.cpp)
file(CONFIGURE OUTPUT ${out}/bridge.S CONTENT [[
  .section .rodata
  .balign 8
  .globl wine_bridge, wine_bridge_size
wine_bridge_size: .quad end - wine_bridge
wine_bridge: .incbin "bridge.exe"
end:
  .section .note.GNU-stack, "", @progbits
]])
set_source_files_properties(${out}/bridge.S PROPERTIES COMPILE_OPTIONS "-Wa,-I${out}" OBJECT_DEPENDS ${out}/bridge.exe)
add_library(windows_bridge STATIC ${out}/bridge.S)  # apart, so that no other file waits for it
target_link_libraries(platform PRIVATE windows_bridge)

windows_program(game.exe tests/simulator/windows/game.cpp)
add_custom_target(windows_game ALL DEPENDS ${out}/game.exe)
