/*
 * Gathers the events told to the pages into one list, as EventType values that hold a name and a
 * payload type. The events are defined in the headers included here, next to the code they belong
 * to, so this list only refers to them. It has the form that contract_ts takes to print the Events
 * interface.
 */
#include "commands/events.h"

#include "ai_coach/language_model/load.h"
#include "ai_coach/models/events.h"
#include "ai_coach/speech/recogniser.h"
#include "base/notices.h"
#include "coaching/coaching_warning.h"
#include "coaching/tips_writer.h"
#include "commands/acc_broadcasting.h"
#include "driving/step/coaching_throttle.h"
#include "input/buttons/actions.h"
#include "loop/events.h"
#include "overlays/events.h"
#include "overlays/monitor_watch.h"
#include "overlays/virtual_safety_car.h"
#include "settings/exchange.h"
#include "setups/step/events.h"

namespace commands {

// Adding an event means adding it here as well, since nothing collects them by itself. The order
// is free for contract_ts, which sorts by name and refuses a name that occurs twice.
std::vector<EventType> all_events() {
    // Each PageEvent turns into an EventType through its converting constructor; an event with a
    // void payload keeps a null type.
    return {notices_changed,
            spectator_mode_changed,
            settings::coaching_config_changed,
            settings::settings_changed,
            settings::overlay_settings_update,
            ai_coach::ai_coach_load_failed,
            ai_coach::download_progress,
            ai_coach::model_status_changed,
            ai_coach::whisper_loading_started,
            ai_coach::whisper_loading_complete,
            ai_coach::whisper_loading_failed,
            ai_coach::whisper_not_ready,
            overlays::monitor_set_changed,
            loop::connection_status_changed,
            loop::session_changed,
            loop::performance_status_changed,
            loop::setup_recommendations_refresh,
            setups::setup_auto_applied,
            overlays::always_display_overlays_changed,
            overlays::overlay_data_update,
            overlays::input_trace_update,
            overlays::oversteer_trace_update,
            overlays::proximity_radar_update,
            overlays::overlay_layout_ready,
            overlays::overlay_ctrl_positioning,
            overlays::overlay_heartbeat_request,
            overlays::scale_updated,
            overlays::vsc_violation,
            coaching::coaching_warning,
            input::race_update_requested,
            input::overlay_hotkey_fired,
            coaching::coaching_tip_added,
            driving::coaching_throttle_changed};
}

}
