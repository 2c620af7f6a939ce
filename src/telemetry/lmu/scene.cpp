/*
 * Builds the view of one car over two blocks, standings and motion, which are joined by car id and
 * not by row. The factory counts the cars and lists the motion ids first, because choosing the car
 * and finding its motion depend on them. Lap counts and lap times combine both blocks, and use the
 * standings alone for a car without motion.
 */
#include "telemetry/lmu/scene.h"

#include "telemetry/lmu/conversions.h"
#include "telemetry/shared/units.h"

#include <algorithm>

namespace telemetry::lmu {
namespace {

// The count comes from the game's memory; clamping keeps the loops within the table.
std::size_t cars_among(std::int32_t count) {
    return static_cast<std::size_t>(std::clamp<std::int32_t>(count, 0, most_cars));
}

std::optional<std::size_t> first_car(const Scene& scene, const auto& fits) {
    for (std::size_t car = 0; car < scene.cars(); ++car)
        if (fits(scene.standing_of(car))) return car;
    return std::nullopt;
}

}

tl::expected<Scene, TelemetryError::Kind> Scene::of(const Blocks& blocks,
                                                    std::optional<std::int32_t> watched) {
    Scene scene;
    scene.session = blocks.scoring.fields();
    scene.motion_block_ = blocks.motion.fields();
    scene.phase = scene.session[scoring::phase];
    scene.cars_ = cars_among(scene.session[scoring::count]);
    const std::size_t moving = cars_among(scene.motion_block_[motion::count]);
    // From here on both blocks have a row 0, on which the fallbacks below rely.
    if (scene.cars_ == 0 || moving == 0) return tl::unexpected(TelemetryError::Kind::GameNotRunning);
    for (std::size_t car = 0; car < moving; ++car)
        scene.motion_ids_.push_back(scene.motion_block_.row(motion::cars, car)[motion::id]);

    const auto player = first_car(scene, [](const Fields& car) { return car[scoring::is_player] == 1; });
    scene.has_player = player.has_value();
    scene.watched = watched;
    // The player goes before the watched car. If neither is listed, the first row is taken; with
    // nothing watched no id matches, as an empty optional equals no number.
    scene.car =
        player ? *player
               : first_car(scene, [&](const Fields& car) { return car[scoring::id] == watched; }).value_or(0);
    scene.standing = scene.standing_of(scene.car);
    const auto motion = scene.motion_of(scene.standing[scoring::id]);
    scene.motion_is_known = motion.has_value();
    scene.motion = motion.value_or(scene.motion_block_.row(motion::cars, 0));
    return scene;
}

std::int32_t Scene::laps_done(const Fields& standing) const {
    const auto motion = motion_of(standing[scoring::id]);
    // The larger count wins, so a lap turns as soon as either block has it: 5 in motion and 4 in
    // the standings give 5. A negative count ends as 0.
    const std::int32_t early = motion ? std::min((*motion)[motion::laps], 100'000) : 0;
    return std::max<std::int32_t>({early, standing[scoring::laps], 0});
}

std::int32_t Scene::lap_time(const Fields& standing) const {
    const auto motion = motion_of(standing[scoring::id]);
    if (!motion) return whole_milliseconds(standing[scoring::lap_time]);
    // The later start wins, so the block that notices a new lap first resets the time. Starts of
    // 210 and 300 s at a motion time of 301.5 s give 1.5 s.
    const double start = std::max((*motion)[motion::lap_start], standing[scoring::lap_start]);
    return lap_milliseconds((*motion)[motion::time] - start);
}

std::optional<Fields> Scene::motion_of(std::int32_t id) const {
    const auto found = std::find(motion_ids_.rbegin(), motion_ids_.rend(), id);  // the last of its id counts
    if (found == motion_ids_.rend()) return std::nullopt;
    // The distance to rend is one more than the index: a hit in the last of three rows has
    // distance 3 and gives row 2.
    return motion_block_.row(motion::cars, static_cast<std::size_t>(motion_ids_.rend() - found) - 1);
}

}
