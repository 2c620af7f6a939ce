/*
 * Checks that the built-in briefings are found under several names of a track, that unknown names
 * find none, and how one is written as JSON.
 */
#include "base/record/json.h"
#include "tracks/track_briefings.h"

#include <gtest/gtest.h>

using namespace tracks;

namespace {

TEST(TrackBriefings, answer_to_any_name_of_the_track) {
    const TrackBriefings briefings = built_in_track_briefings();
    EXPECT_EQ(briefings.size(), 25);
    // An empty country stands for no briefing. Nürburgring GP must find none, although the
    // Nordschleife has one.
    const std::pair<const char*, const char*> cases[] = {{"Spa-Francorchamps", "Belgium"},
                                                         {"Circuit of the Americas", "United States"},
                                                         {"SILVERSTONE GP", "Great Britain"},
                                                         {"Le Mans", ""},
                                                         {"Nürburgring GP", ""},
                                                         {"", ""}};
    for (const auto& [name, country] : cases) {
        const TrackBriefing* briefing = find_track_briefing(briefings, name);
        EXPECT_EQ(briefing ? briefing->country : "", country) << name;
    }
    // Compared exactly, so the literal has to be a float; the double 25.3 would differ.
    EXPECT_EQ(find_track_briefing(briefings, "Nordschleife")->length_km, 25.3F);
    // Fixes the order of the first members as well.
    EXPECT_TRUE(to_json(*find_track_briefing(briefings, "Spa"))
                    .starts_with(R"({"name":"Spa-Francorchamps","country":"Belgium","location_city":)"));
    EXPECT_EQ(find_track_briefing({}, "Spa"), nullptr);
}

}
