# Every text below assets/ becomes data of the program, packed; src/base/assets.h finds it by its name there.
set(tables tracks/sections)    # folders that are read as a whole: one piece of data each
set(carried_otherwise "icons|desktop|setups/sheets")

set(sources tools/pack_asset.cpp src/base/packed_assets.cpp src/base/cipher.cpp src/base/text.cpp)
if(CMAKE_CROSSCOMPILING)  # it runs on this machine
  set(packer ${CMAKE_BINARY_DIR}/pack_asset)
  list(TRANSFORM sources PREPEND ${CMAKE_SOURCE_DIR}/)
  add_custom_command(OUTPUT ${packer} DEPENDS ${sources} VERBATIM
    COMMAND gcc -w -std=c++20 -O2 -I ${CMAKE_SOURCE_DIR}/src -I ${blake3} -DBLAKE3_NO_SSE2 -DBLAKE3_NO_SSE41
      -DBLAKE3_NO_AVX2 -DBLAKE3_NO_AVX512 ${sources} ${blake3}/blake3.c ${blake3}/blake3_dispatch.c
      ${blake3}/blake3_portable.c -o ${packer} -lstdc++ -lfmt -lutf8proc -lcrypto -lzstd)
else()
  set(packer pack_asset)
  add_executable(pack_asset ${sources})
  target_include_directories(pack_asset PRIVATE src)
  link_packages(pack_asset PRIVATE fmt libutf8proc blake3 libcrypto libzstd)
endif()

set(folder ${CMAKE_SOURCE_DIR}/assets)
set(out ${CMAKE_BINARY_DIR}/assets)
function(pack_asset name from)
  add_custom_command(OUTPUT ${out}/${name} COMMAND ${packer} ${out}/${name} ${from}/${name}
    DEPENDS ${packer} ${ARGN} VERBATIM)
endfunction()

file(GLOB_RECURSE names CONFIGURE_DEPENDS RELATIVE ${folder} ${folder}/*)
list(FILTER names EXCLUDE REGEX "^(${carried_otherwise})/")
foreach(table ${tables})
  file(GLOB_RECURSE files CONFIGURE_DEPENDS ${folder}/${table}/*)
  list(FILTER names EXCLUDE REGEX "^${table}/")
  pack_asset(${table} ${folder} ${files})
endforeach()
foreach(name ${names})
  pack_asset(${name} ${folder} ${folder}/${name})
endforeach()

# Thousands of baseline setups follow from three short sheets
set(made ${CMAKE_BINARY_DIR}/made_assets)
set(setup_tables acc_cars acc_baselines ac_baselines lmu_baselines raceroom_baselines)
list(TRANSFORM setup_tables REPLACE ".+" "setups/\\0.json")
list(TRANSFORM setup_tables PREPEND ${made}/ OUTPUT_VARIABLE files)
set(maker ${CMAKE_SOURCE_DIR}/tools/make_setup_tables.py)
add_custom_command(OUTPUT ${files} COMMAND python3 ${maker} ${folder}/setups/sheets ${made}/setups
  DEPENDS ${maker} ${folder}/setups/sheets/cars.txt ${folder}/setups/sheets/tracks.txt
  ${folder}/setups/sheets/acc_drivers.txt VERBATIM)
foreach(name ${setup_tables})
  pack_asset(${name} ${made} ${made}/${name})
endforeach()

list(APPEND names ${tables} ${setup_tables})
list(SORT names)
set(rows)
set(contents)
foreach(name ${names})
  string(MAKE_C_IDENTIFIER ${name} id)
  string(APPEND rows "  .quad name_${id}, data_${id}, end_${id} - data_${id}\n")
  string(APPEND contents "name_${id}: .asciz \"${name}\"\ndata_${id}: .incbin \"${name}\"\nend_${id}:\n")
endforeach()
list(LENGTH names count)
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/assets.S @ONLY CONTENT [[
  @pointers_section@
  .balign 8
  .globl built_in_assets, built_in_asset_count
built_in_assets:
@rows@built_in_asset_count: .quad @count@
  @constants_section@
@contents@]])
list(TRANSFORM names PREPEND ${out}/)
set_source_files_properties(${CMAKE_BINARY_DIR}/assets.S PROPERTIES
  COMPILE_OPTIONS "-Wa,-I${out}" OBJECT_DEPENDS "${names}")
add_library(assets STATIC ${CMAKE_BINARY_DIR}/assets.S)  # apart, so that no other file waits for them
target_link_libraries(base PRIVATE assets)
