# For who plays on Linux: the bridge into the games that run under Wine, which the program carries, and a game for the
# tests. Both are small programs for Windows, made without its libraries.
find_program(MINGW NAMES x86_64-w64-mingw32-g++-win32 x86_64-w64-mingw32-g++ REQUIRED)
set(out ${CMAKE_BINARY_DIR}/wine)
file(MAKE_DIRECTORY ${out})

# Without a time stamp, so that a new build does not replace the same bridge in every prefix
function(wine_program name source)
  add_custom_command(OUTPUT ${out}/${name} DEPENDS ${source} VERBATIM
    COMMAND ${MINGW} -std=c++20 -O2 -Wall -Wextra -s -static -Wl,--no-insert-timestamp
      ${CMAKE_SOURCE_DIR}/${source} -o ${out}/${name} -lntdll)
endfunction()

wine_program(bridge.exe wine/bridge.cpp)
file(CONFIGURE OUTPUT ${out}/bridge.S CONTENT [[
  .section .rodata
  .balign 8
  .globl wine_bridge, wine_bridge_size
wine_bridge_size: .quad end - wine_bridge
wine_bridge: .incbin "bridge.exe"
end:
]])
set_source_files_properties(${out}/bridge.S PROPERTIES COMPILE_OPTIONS "-Wa,-I${out}" OBJECT_DEPENDS ${out}/bridge.exe)
add_library(wine_bridge STATIC ${out}/bridge.S)  # apart, so that no other file waits for it
target_link_libraries(platform PRIVATE wine_bridge)

wine_program(game.exe tests/simulator/wine/game.cpp)
add_custom_target(wine_game ALL DEPENDS ${out}/game.exe)
