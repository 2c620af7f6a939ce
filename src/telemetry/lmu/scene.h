#pragma once
#include "telemetry/lmu/buffers.h"
#include "telemetry/reader/telemetry_error.h"

#include <tl/expected.hpp>

#include <optional>
#include <vector>

namespace telemetry::lmu {

// The blocks seen from one of the cars: the player's, or while watching the one that the camera follows. A
// view, valid until the blocks are copied again.
class Scene {
public:
    // Fails for blocks that hold nobody.
    [[nodiscard]] static tl::expected<Scene, TelemetryError::Kind> of(const Blocks& blocks,
                                                                      std::optional<std::int32_t> watched);

    [[nodiscard]] std::size_t cars() const { return cars_; }
    [[nodiscard]] Fields standing_of(std::size_t car) const { return session.row(scoring::cars, car); }
    // None for a car that is not in the other block.
    [[nodiscard]] std::optional<Fields> motion_of(std::int32_t id) const;
    // Both blocks count them; the other one is up to 0.2 s earlier.
    [[nodiscard]] std::int32_t laps_done(const Fields& standing) const;
    [[nodiscard]] std::int32_t lap_time(const Fields& standing) const;  // so far, ms
    [[nodiscard]] bool is_race() const { return session[scoring::session] >= first_race; }

    Fields session{{}};
    std::uint8_t phase = before_session;  // GamePhase; in a pause the one before
    bool finishes_count = true;           // the first standings of a session still show those of the last one
    std::size_t car = 0;                  // its place in the list of standings
    Fields standing{{}}, motion{{}};      // of that car
    bool motion_is_known = true;          // otherwise it is another car's, for want of its own
    bool has_player = false;              // otherwise somebody watches
    std::optional<std::int32_t> watched;

private:
    Fields motion_block_{{}};
    std::vector<std::int32_t> motion_ids_;
    std::size_t cars_ = 0;
};

}
