# Who only uses the program compiles it once. Ten files at a time take a fifth of the processor's time, since most of it
# goes into the headers. The unnamed namespaces of ten files are one then, so a file whose names another one of its room
# has as well stays apart.
set(apart
  base/cipher
  base/pattern
  broadcast/commentary/colour_line/checks
  broadcast/server/http_server  # this and the next take long enough alone
  broadcast/server/web_socket
  coaching/practice/loop_lines
  coaching/queue/cooldown_gates
  coaching/segments/observation
  commands/tips
  database/coaching/driver_history
  database/coaching/struggles
  database/coaching/tips
  database/corners/corner_performance
  database/upgrade/steps_26_50
  database/upgrade/steps_51_75
  driving/analyses/car/tc_level
  driving/analyses/car/tyre_balance
  driving/analyses/car/tyre_heat
  driving/analyses/car/tyre_saving
  driving/analyses/car/tyre_warm_up
  driving/analyses/corners/line_and_apex
  driving/analyses/laps/lap_summary
  driving/analyses/radio/position_strategy
  driving/analyses/rivals/gap_management
  driving/analyses/strategy/pit_window
  driving/laps/lap_comparison
  names/track_identity
  overlays/feed_table
  overlays/feeds/lap
  overlays/placement
  setups/cars/acc_catalogue
  setups/exporter/history_seed
  setups/formats/indented_json
  setups/history/fold
  shell/operations/images
  shell/operations/menus
  shell/operations/tray
  telemetry/acc/broadcasting/link
  telemetry/iracing/yaml
  telemetry/lmu/reader
  voice/text/other_languages)
list(TRANSFORM apart PREPEND ${CMAKE_SOURCE_DIR}/src/)
list(TRANSFORM apart APPEND .cpp)

set(joined ${ROOMS})
list(REMOVE_ITEM joined lan_servers liveries performance)  # much there has the same name in every file
foreach(room ${joined})
  get_target_property(sources ${room} SOURCES)
  foreach(source ${sources})
    file(STRINGS ${source} own_log REGEX "^constexpr LogTarget " LIMIT_COUNT 1)
    if(own_log)
      list(APPEND apart ${source})
    endif()
  endforeach()
endforeach()
set_source_files_properties(${apart} PROPERTIES SKIP_UNITY_BUILD_INCLUSION ON)
set_target_properties(${joined} PROPERTIES UNITY_BUILD ON UNITY_BUILD_BATCH_SIZE 10)
