#pragma once
#include "coaching/queue/queue_core.h"

namespace coaching {

// Every line of the coach is offered here, and the driver hears the right one at the right moment. The queue
// lives behind one lock that nobody holds for long: it waits for nothing and reads no clock, so that a
// recorded drive gives the same lines every time. queue_core.h says what each member does.
struct MessageQueue : private QueueCore {
    using QueueCore::QueueCore;

    using QueueCore::apply_settings;
    using QueueCore::asked_to_save_at;
    using QueueCore::asked_to_save_fuel;
    using QueueCore::category_held;
    using QueueCore::clear;
    using QueueCore::close_after_session;
    using QueueCore::current_key;
    using QueueCore::estimated_line_seconds;
    using QueueCore::has_fingerprint;
    using QueueCore::is_closed;
    using QueueCore::is_known;
    using QueueCore::lines_waiting;
    using QueueCore::loop_idle;
    using QueueCore::next_message;
    using QueueCore::offer_qualifying_summary;
    using QueueCore::on_setup_session_change;
    using QueueCore::open_corner_plan;
    using QueueCore::prepare_approach_lines;
    using QueueCore::prepared_lines;
    using QueueCore::push;
    using QueueCore::refuse_loop_line;
    using QueueCore::reopen;
    using QueueCore::reopen_after_session;
    using QueueCore::request_why_line;
    using QueueCore::reset_cooldowns;
    using QueueCore::reset_delivery;
    using QueueCore::see;
    using QueueCore::set_in_battle;
    using QueueCore::set_lap;
    using QueueCore::set_paused;
    using QueueCore::shortest_line_seconds;
    using QueueCore::take_interrupt;
    using QueueCore::take_unspoken_rows;
    using QueueCore::why_line_due;
    using QueueCore::withdraw_loop_lines;
    using QueueCore::withdraw_setup_line;

    // Written by the loop and the driving step
    using QueueCore::greeting_is_due;
    using QueueCore::modes;
    using QueueCore::segment_loop;
    using QueueCore::situation;
    // Shared with whoever made the queue
    using QueueCore::texts;
    using QueueCore::voice;

private:
    friend struct CoreAccess;
};

}
