/*
 * Numbers the steps of the telemetry loop and gives each number a name for reports. mark passes a
 * stage to the Profiler as a bare number, and loop_stage_name turns such a number back into text.
 */
#pragma once
#include "base/profiler.h"

#include <array>
#include <cstddef>
#include <string_view>

namespace telemetry {

// What the loop is doing, in the numbers and names that its watchdog reports.
enum class LoopStage : std::size_t {
    unknown,
    loop_start,
    flush_buffer,
    db_batch_write,
    message_queue_update,
    connection_check,
    connection_reconnect,
    telemetry_read,
    session_state_update,
    setup_engineer,
    coaching_dispatch,
    tts_dispatch,
    state_of_mind,
    overlay_broadcast,
    driving_processing,
    coaching_analysis,
    lap_completion,
    db_lap_write,
    corner_detection,
    section_tracking,
    opponent_update,
    disconnect_cleanup,
    emit_connection_event,
    reconnect_post_process
};

// Looked up by the enumerator's number, so a new stage has to go at the same place in both lists.
// More names than Profiler::most_stages do not compile; slots after the last name stay empty.
inline constexpr std::array<std::string_view, Profiler::most_stages> loop_stage_names{
    "unknown",
    "loop_start",
    "flush_buffer",
    "db_batch_write",
    "message_queue_update",
    "connection_check",
    "connection_reconnect",
    "telemetry_read",
    "session_state_update",
    "setup_engineer",
    "coaching_dispatch",
    "tts_dispatch",
    "focus_tick",
    "overlay_broadcast",
    "driving_processing",
    "coaching_analysis",
    "lap_completion",
    "db_lap_write",
    "corner_detection",
    "section_tracking",
    "opponent_update",
    "disconnect_cleanup",
    "emit_connection_event",
    "reconnect_post_process"};

// A number out of range reads as "unknown" instead of running past the array.
constexpr std::string_view loop_stage_name(std::size_t stage) {
    return stage < loop_stage_names.size() ? loop_stage_names[stage] : loop_stage_names[0];
}

inline void mark(Profiler& profiler, LoopStage stage) {
    profiler.begin_stage(static_cast<std::size_t>(stage));
}

}
