/*
 * Keeps the table that gives single triggers their own traits, lifetime and line class, and looks
 * a trigger up in it. The table is sparse: a trigger without a row gets one shared default row,
 * which leaves everything to its category. The header's has() goes through the same lookup, so a
 * trait added to a row here takes effect wherever that trait is asked for.
 */
#include "coaching/queue/triggers.h"

#include "coaching/trigger.h"

#include <algorithm>
#include <array>

namespace coaching {

namespace {

using enum Trait;
using enum Trigger;

// To set a later field, the earlier ones must be written out: {} for no traits, 0 for the
// category's lifetime.
constexpr std::array rows{
    // The session
    TriggerRow{tev_intro, greeting | introduction},
    TriggerRow{session_intro, before_setups | introduction | until_start},
    TriggerRow{session_warning, introduction},
    TriggerRow{formation, until_start},
    TriggerRow{tire_warmup, until_flying_lap},
    TriggerRow{race_finish, ends_session},
    TriggerRow{session_review, {}, 0, LineClass::exempt},  // nobody drives any more
    // The driver
    TriggerRow{lap_personal_best, personal_best | any_length | lively, 0, LineClass::exempt},
    TriggerRow{lap_time, on_push_lap},
    TriggerRow{celebration, lively},
    TriggerRow{apex_hit_rate_summary, any_length},
    TriggerRow{requested, must_speak | unlimited | uncounted},  // he waits for it
    TriggerRow{tilt, {}, 0, LineClass::exempt},
    TriggerRow{encouragement, {}, 0, LineClass::mistake_recovery},
    TriggerRow{track_limits, patient},
    TriggerRow{track_limits_exceeded, must_speak},
    // The race
    TriggerRow{radio_position, must_speak | unlimited | stays_through_pause | position},
    TriggerRow{position_change, position, 30},
    TriggerRow{radio_gap, {}, 5},
    TriggerRow{radio_finallap, must_speak | unlimited | patient},
    TriggerRow{post_incident_penalty, must_speak | unlimited | uncounted},
    TriggerRow{pit_call, must_speak | unlimited | uncounted},
    TriggerRow{pit_window_mandatory, must_speak | unlimited | uncounted},
    // The car
    TriggerRow{risk_damage, must_speak | stays_through_pause},
    TriggerRow{tire_temp_hot, any_length},
    TriggerRow{save_energy, saves_energy},
    TriggerRow{save_fuel, saves_fuel},
    TriggerRow{hot_oil, saves_energy},
    TriggerRow{setup_auto_apply, unlimited | setup_update},
    TriggerRow{setup_ready, setup_update | before_leaving},
    TriggerRow{setup_ready_on_grid, until_start | before_leaving},
    TriggerRow{pressure_correction, unlimited},
};
// Its own trigger is merely the enum's zero value, so the row does not tell which trigger was
// asked for.
constexpr TriggerRow ordinary;

}

const TriggerRow& trigger_row(Trigger trigger) {
    // The rows need no order, but a second row for the same trigger would never be reached, as the
    // search stops at the first.
    const auto found = std::ranges::find(rows, trigger, &TriggerRow::trigger);
    return found == rows.end() ? ordinary : *found;
}

}
