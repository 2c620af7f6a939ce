#pragma once
#include "names/games.h"
#include "names/stored_names.h"

namespace setups {

// A car on a track in a game: whom a setup is for.
struct Seat {
    names::GameKind game = names::GameKind::ACC;
    std::string car, track;  // as the game names them, which only its folders want
    std::optional<std::string> layout = {};
    std::string vehicle_class = {};
    std::string track_key = {};  // for every store, as the session has it

    [[nodiscard]] names::CarName stored_car() const { return {car}; }
    [[nodiscard]] names::TrackName stored_track() const { return {track_key}; }
    bool operator==(const Seat&) const = default;
};

// With its track resolved.
[[nodiscard]] Seat seat_of(names::GameKind game, std::string car, std::string track,
                           std::optional<std::string> layout = {}, std::string vehicle_class = {});

}
