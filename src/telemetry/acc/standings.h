#pragma once
#include "telemetry/acc/gaps.h"
#include "telemetry/acc/pages.h"
#include "telemetry/frame/telemetry_data.h"

namespace telemetry::acc {

// The block of a frame about the other cars.
struct Standings {
    SessionOpponents opponents;
    std::optional<float> unsmoothed_gap_to_ahead, unsmoothed_gap_to_behind;
};

// What the common frame says of a car in any mode.
[[nodiscard]] OpponentData opponent_of(const Runner& runner);
// The rest of the block: the gaps, and every car's gap to the one of the given delta.
void fill_gaps(Standings& standings, const PlayerGaps& gaps, std::optional<std::int32_t> player_delta_ms);

// Where the game's pages see the cars.
class CarPositions {
public:
    explicit CarPositions(const Page& graphics);
    [[nodiscard]] std::optional<Vec3> of(std::int64_t car_index) const;
    [[nodiscard]] std::optional<Vec3> of_player() const;
    [[nodiscard]] std::vector<OpponentData> opponents() const;  // who and where, and nothing else

private:
    std::vector<std::pair<std::int32_t, Vec3>> cars_;  // by index
    std::int32_t player_;
    std::optional<Vec3> first_slot_;
};

// The position that is said aloud. After a lap the game orders the cars anew, one after the other, and for
// some seconds nobody's place is certain.
class SpokenPosition {
public:
    std::optional<std::int32_t> update(std::int32_t official, std::optional<std::int32_t> on_the_road,
                                       Instant now);

private:
    void take(std::int32_t position, std::string_view reason);
    std::int32_t spoken_ = 0, candidate_ = 0;
    Instant candidate_since_;
};

// The standings as the driver of one of the cars sees them.
class DriverStandings {
public:
    Standings update(const CarTable<SessionCar>& cars, const Pages& pages, const CarPositions& positions,
                     const Circumstances& circumstances);
    void begin_session();

private:
    void log_player(const SessionCar* player, const std::string& name, std::size_t cars, const Page& graphics,
                    Instant now);

    GapMeter gaps_;
    SpokenPosition spoken_;
    std::int32_t logged_position_ = 0, field_ = 0;
    NowAndThen misses_player_{std::chrono::seconds(5)};
};

}
