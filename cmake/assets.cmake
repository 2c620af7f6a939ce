# Every file below assets/ becomes data of the program; src/base/assets.h finds it by its name there.
set(folder ${CMAKE_SOURCE_DIR}/assets)
file(GLOB_RECURSE names CONFIGURE_DEPENDS RELATIVE ${folder} ${folder}/*)
list(SORT names)
set(rows)
set(contents)
set(files)
foreach(name ${names})
  list(LENGTH files n)
  list(APPEND files ${folder}/${name})
  string(APPEND rows "  .quad name_${n}, data_${n}, end_${n} - data_${n}\n")
  string(APPEND contents "name_${n}: .asciz \"${name}\"\ndata_${n}: .incbin \"${name}\"\nend_${n}:\n")
endforeach()
list(LENGTH files count)
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/assets.S @ONLY CONTENT [[
  .section .data.rel.ro, "aw"
  .balign 8
  .globl built_in_assets, built_in_asset_count
built_in_assets:
@rows@built_in_asset_count: .quad @count@
  .section .rodata
@contents@  .section .note.GNU-stack, "", @progbits
]])
set_source_files_properties(${CMAKE_BINARY_DIR}/assets.S PROPERTIES
  COMPILE_OPTIONS "-Wa,-I${folder}" OBJECT_DEPENDS "${files}")
target_sources(base PRIVATE ${CMAKE_BINARY_DIR}/assets.S)
