#pragma once
#include "database/database.h"
#include "names/corner.h"

#include <string>
#include <string_view>
#include <vector>

// Circuits whose corners the program knows from the start (assets/tracks/builtin_tracks.json).
namespace tracks {

struct BuiltinTrack {
    std::string name;  // the folded key
    std::string display_name;
    float length = 0;  // metres; every calculation goes by the length of the track's identity instead
    std::string log_label;
    bool measured = false;                         // on laps that people drove; else the places are estimates
    std::vector<names::CornerDefinition> corners;  // numbered from 1; not always in the order of the lap
};
constexpr auto description(Of<BuiltinTrack>) {
    using T = BuiltinTrack;
    return record("BuiltinTrack", field<&T::name>(required), field<&T::display_name>(required),
                  field<&T::length>(required), field<&T::log_label>(required), field<&T::measured>(),
                  field<&T::corners>(required));
}

// Read once. Empty when the data does not parse, which is logged.
[[nodiscard]] const std::vector<BuiltinTrack>& builtin_tracks();
// Null: it is none of them.
[[nodiscard]] const BuiltinTrack* find_builtin_track(std::string_view folded_key);

// Writes all of them into the store, or stops at the first error.
Result<> seed_builtin_tracks(database::Database& db);
// Run at every start: seeds when a track has lost its corners or never had any.
void init_corner_data(database::Database& db);

}
