/*
 * Names the events sent to the overlays' pages and fixes the type of what each carries. Builder
 * packs the ordinary feeds of a window into overlay_data_update, while the three trace events
 * carry one feed each and are tied to it by name in feed_table.cpp.
 */
#pragma once
#include "base/page_event.h"

namespace overlays {

struct ScaleUpdate {
    std::string overlay_name;
    double scale = 1;
};
// A new member of ScaleUpdate must be listed here as well to become part of the record.
constexpr auto description(Of<ScaleUpdate>) {
    using R = ScaleUpdate;
    return record("ScaleUpdate", field<&R::overlay_name>(), field<&R::scale>());
}

// The feeds of one window, as members of `OverlayBroadcastData`
inline constexpr PageEvent<JsonText> overlay_data_update{.name = "overlay-data-update", .newest_only = true};
// The feed of that name
inline constexpr PageEvent<JsonText> input_trace_update{.name = "input-trace-update", .newest_only = true};
inline constexpr PageEvent<JsonText> oversteer_trace_update{.name = "oversteer-trace-update",
                                                            .newest_only = true};
inline constexpr PageEvent<JsonText> proximity_radar_update{.name = "proximity-radar-update",
                                                            .newest_only = true};

inline constexpr PageEvent<bool> overlay_layout_ready{"overlay-layout-ready"};
inline constexpr PageEvent<bool> overlay_ctrl_positioning{"overlay-ctrl-positioning"};
inline constexpr PageEvent<bool> always_display_overlays_changed{"always-display-overlays-changed"};
inline constexpr PageEvent<ScaleUpdate> scale_updated{"scale-updated"};
// A page that is alive answers with the command `overlay_heartbeat`.
inline constexpr PageEvent<> overlay_heartbeat_request{"overlay-heartbeat-request"};

}
