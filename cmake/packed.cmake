# Files that the program carries inside itself.
if(WIN32)
  set(constants_section ".section .rdata, \"dr\"")
  set(pointers_section ".data")
else()
  set(constants_section ".section .rodata")
  set(pointers_section ".section .data.rel.ro, \"aw\"")
  add_compile_options($<$<COMPILE_LANGUAGE:ASM>:-Wa,--noexecstack>)
endif()

# pack_folder(NAME FOLDER [FILE])   a library with the folder's files as the shell::AssetSet packed::NAME, packed again
#                                   when one of them changes, or only when FILE does
function(pack_folder name folder)
  set(files ${ARGN})
  if(NOT files)
    file(GLOB_RECURSE files CONFIGURE_DEPENDS ${folder}/*)
  endif()
  set(out ${CMAKE_BINARY_DIR}/packed)
  file(MAKE_DIRECTORY ${out})
  add_custom_command(
    OUTPUT ${out}/${name}.cpp ${out}/${name}.S ${out}/${name}.packed
    COMMAND node ${CMAKE_SOURCE_DIR}/tools/pack_folder.mjs ${folder} ${name} ${out} ${constants_section}
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/pack_folder.mjs ${files} VERBATIM)
  set_source_files_properties(${out}/${name}.S PROPERTIES OBJECT_DEPENDS ${out}/${name}.packed)
  add_library(${name} STATIC EXCLUDE_FROM_ALL ${out}/${name}.cpp ${out}/${name}.S)
  target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR}/src)
endfunction()

pack_folder(page_api ${CMAKE_SOURCE_DIR}/src/shell/page_api)
pack_folder(icons ${CMAKE_SOURCE_DIR}/assets/icons)
pack_folder(shell_pages ${CMAKE_SOURCE_DIR}/tests/shell/pages)

# The pages' build rewrites index.html every time, so that one stands for all
set(entry_page ${CMAKE_SOURCE_DIR}/ui/dist/index.html)
add_custom_command(OUTPUT ${entry_page} COMMAND ${CMAKE_SOURCE_DIR}/tools/build_pages VERBATIM)
pack_folder(pages ${CMAKE_SOURCE_DIR}/ui/dist ${entry_page})
pack_folder(served ${CMAKE_SOURCE_DIR}/ui/dist-served ${entry_page})  # by the stream server
