/*
 * Finds an overlay's settings, first place and natural size by name. Everything rests on the
 * settings array having the same order as overlay_rows.
 */
#include "settings/sections/overlays.h"

#include "settings/log.h"

#include <algorithm>
#include <utility>

namespace settings {
namespace {

const OverlayRow* row_called(std::string_view name) {
    const auto* row = std::ranges::find_if(overlay_rows, [&](const OverlayRow& candidate) {
        // Most rows have an empty second name, so without the test an empty name would match
        // "coaching".
        return name == candidate.key || (!name.empty() && name == candidate.also_called);
    });
    return row == overlay_rows.end() ? nullptr : row;
}

}

const OverlayConfig* OverlaysConfig::find(std::string_view name) const {
    const OverlayRow* row = row_called(name);
    // The row's distance from the start is the index: "delta" gives 2.
    return row ? &all[static_cast<std::size_t>(row - overlay_rows.data())] : nullptr;
}

OverlayConfig* OverlaysConfig::find(std::string_view name) {
    // Casting const away is allowed because this object is not const.
    return const_cast<OverlayConfig*>(std::as_const(*this).find(name));
}

OverlaysConfig built_in_overlays() {
    OverlaysConfig overlays;
    for (std::size_t i = 0; i < overlay_rows.size(); ++i) {
        overlays.all[i].x = overlay_rows[i].x;
        overlays.all[i].y = overlay_rows[i].y;
    }
    return overlays;
}

OverlaySize overlay_default_size(std::string_view name) {
    if (const OverlayRow* row = row_called(name)) return {row->width, row->height};
    config_log.info("Unknown overlay name '{}', using fallback size 300x300", name);
    return {};
}

}
