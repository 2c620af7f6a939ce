#pragma once
#include "base/record/describe.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace tracks {

// A circuit in a few words.
struct TrackBriefing {
    std::string name;
    std::string country;
    std::string location_city;
    float length_km = 0;
    std::string character;
    std::vector<std::string> signature_corners;
};
constexpr auto description(Of<TrackBriefing>) {
    using B = TrackBriefing;
    return record("TrackBriefing", field<&B::name>(required), field<&B::country>(required),
                  field<&B::location_city>(required), field<&B::length_km>(required),
                  field<&B::character>(required), field<&B::signature_corners>(required));
}

using TrackBriefings = std::map<std::string, TrackBriefing>;  // by canonical_track_key

// What the program carries; made once at start and then only read. Empty when it does not parse, which is
// logged.
[[nodiscard]] TrackBriefings built_in_track_briefings();
// Takes any name of the track. Null: there is none for it.
[[nodiscard]] const TrackBriefing* find_track_briefing(const TrackBriefings& briefings,
                                                       std::string_view track_name);

}
