#include "commands/events.h"

#include "loop/events.h"
#include "settings/exchange.h"

namespace commands {

std::vector<EventType> all_events() {
    return {settings::coaching_config_changed,
            loop::connection_status_changed,
            loop::session_changed,
            loop::performance_status_changed,
            loop::setup_recommendations_refresh,
            loop::always_display_overlays_changed,
            loop::coaching_warning};
}

}
