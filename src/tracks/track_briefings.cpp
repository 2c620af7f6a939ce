/*
 * Loads the circuits' briefings from an embedded JSON document and finds one by its track's name.
 */
#include "tracks/track_briefings.h"

#include "base/assets.h"
#include "base/log.h"
#include "base/record/json.h"
#include "names/track_keys.h"

namespace tracks {

TrackBriefings built_in_track_briefings() {
    auto briefings = asset("tracks/briefings.json").and_then(from_json<TrackBriefings>);
    if (briefings)
        log_info("[BRIEFINGS] Loaded {} track briefings", briefings->size());
    else
        log_info("[BRIEFINGS] Failed to parse briefings.json: {}", briefings.error().text);
    // An asset that cannot be had ends here too, and lookups then find nothing.
    return briefings.value_or(TrackBriefings{});
}

const TrackBriefing* find_track_briefing(const TrackBriefings& briefings, std::string_view track_name) {
    // The map must be keyed by canonical keys, or no name finds its entry.
    const auto found = briefings.find(names::canonical_track_key(track_name));
    return found == briefings.end() ? nullptr : &found->second;
}

}
