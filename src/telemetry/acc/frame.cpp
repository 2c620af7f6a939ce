/*
 * Translates the copied pages into the fields of one frame. car_frame starts with an empty frame
 * and lets one function after another fill its own group of fields, reading the pages without
 * changing them. Nothing is remembered here from frame to frame except in SectorTimes, which the
 * reader keeps and steps once a frame, and the last heading, which the caller passes in.
 */
#include "telemetry/acc/frame.h"

#include "base/text.h"
#include "telemetry/shared/brake_life.h"
#include "telemetry/shared/units.h"

#include <algorithm>
#include <array>
#include <limits>
#include <numeric>

namespace telemetry::acc {
namespace {

std::string known(const std::string& text) { return text.empty() ? "Unknown" : text; }

void fill_controls(TelemetryData& frame, const Pages& pages) {
    namespace p = physics_page;
    const Page& physics = pages.physics;
    frame.max_rpms = static_cast<float>(pages.statics[statics::max_rpm]);
    frame.is_engine_running = physics[p::engine_runs];
    const Vec3 acceleration = physics[p::acceleration];
    // The pages give acceleration in multiples of gravity: the first number is sideways and the
    // third lengthwise. The frame also carries all three in m/s², so 1.5 becomes about 14.7.
    frame.g_lat = acceleration[0];
    frame.g_lon = acceleration[2];
    frame.local_acceleration = times(acceleration, standard_gravity);
    frame.exhaust_temperature = pages.graphics[graphics::exhaust_temp];
    // Both are above 0 while the aid works, and nothing else tells that.
    frame.tc = physics[p::traction_control];
    frame.abs = physics[p::abs];
    frame.tc_in_action = physics[p::traction_control] > 0;
    frame.abs_in_action = physics[p::abs] > 0;
    frame.tc_level = pages.graphics[graphics::tc_level];
    frame.tc2_level = pages.graphics[graphics::tc_cut_level];
    frame.engine_map = pages.graphics[graphics::engine_map];
    frame.abs_level = pages.graphics[graphics::abs_level];
}

void fill_wheels(TelemetryData& frame, const Pages& pages) {
    namespace p = physics_page;
    const Page& physics = pages.physics;
    frame.tyre_core_temp = physics[p::tyre_core_temp];
    // Looks for the word anywhere in the name, in capitals or not. Any other name, even an empty
    // one, counts as dry.
    const bool wet = lower(pages.graphics[graphics::tyre_compound]).find("wet") != std::string::npos;
    frame.tyre_compound = wet ? 1 : 0;
    frame.tyre_compound_name = wet ? "WET" : "DRY";
    frame.tyre_set = pages.graphics[graphics::tyre_set];
    frame.brake_pressure = physics[p::brake_pressure];
    frame.pad_life = physics[p::pad_life];
    frame.disc_life = physics[p::disc_life];
    constexpr float new_pad = 29, new_disc = 32;  // mm
    frame.pads_left = percent_left(frame.pad_life, new_pad);
    frame.discs_left = percent_left(frame.disc_life, new_disc);
}

void fill_damage(TelemetryData& frame, const Page& physics) {
    const auto damage = physics[physics_page::damage];
    frame.car_damage_front = frame.car_damage_aero = damage[0];
    frame.car_damage_rear = damage[1];
    frame.car_damage_left = damage[2];
    frame.car_damage_right = damage[3];
    // The mean of the whole array, however many values it has. The start value has to be 0.0F, as
    // accumulate would add in int from a plain 0 and drop the fractions.
    frame.damage_total = std::accumulate(damage.begin(), damage.end(), 0.0F) / damage.size();
}

void fill_fuel(TelemetryData& frame, const Pages& pages) {
    frame.fuel = pages.physics[physics_page::fuel];
    // Without the statics page the capacity keeps the frame's default and is not overwritten.
    if (pages.statics.is_there()) frame.fuel_capacity = pages.statics[statics::tank];
    frame.fuel_estimated_laps = pages.graphics[graphics::laps_left_on_fuel];
    frame.mfd_fuel_to_add = pages.graphics[graphics::chosen_fuel];
}

// The largest number stands for a lap that has not been driven.
std::int32_t lap_time(std::int32_t time) {
    return time == std::numeric_limits<std::int32_t>::max() ? 0 : time;
}

// One number for each offence and what it costs
Penalty penalty_of(std::uint8_t code) {
    constexpr std::array<std::uint8_t, 10> out{5, 11, 13, 15, 16, 17, 18, 20, 21, 22};
    constexpr std::array<std::uint8_t, 3> drive_throughs{1, 7, 19};
    constexpr std::uint8_t lap_for_cutting = 6, lap_for_speeding = 12, time_at_the_flag = 14, last_stop = 10;
    const auto is_one_of = [code](const auto& codes) {
        return std::ranges::find(codes, code) != codes.end();
    };
    // The order of the tests matters, as the last one goes by range: once the codes above are
    // taken out, 2, 3, 4, 8, 9 and 10 are left up to last_stop and mean a stop. Codes that no list
    // names, from 23 on, end as a penalty still to serve.
    if (code == 0) return Penalty::none;
    if (is_one_of(out)) return Penalty::disqualification;
    if (is_one_of(drive_throughs)) return Penalty::drive_through;
    if (code == lap_for_cutting || code == lap_for_speeding) return Penalty::best_lap;
    if (code == time_at_the_flag) return Penalty::added_time;
    return code <= last_stop ? Penalty::stop_and_go : Penalty::to_serve;
}
// Each of the two offences has a stop of 10, 20 and 30 s.
float stop_seconds(std::uint8_t code) {
    constexpr int first = 2, of_next_offence = 6;
    return static_cast<float>(10 * ((code - first) % of_next_offence + 1));
}

void fill_lap(TelemetryData& frame, const Pages& pages, float track_length) {
    namespace g = graphics;
    const Page& page = pages.graphics;
    frame.timestamp = page[g::clock];
    frame.normalized_position = std::clamp(page[g::lap_fraction], 0.0F, 1.0F);
    frame.distance = track_length * page[g::lap_fraction];
    // The lap being driven: after 4 completed laps it is lap 5. Added in 64 bits, so the largest
    // count cannot overflow before it is limited.
    frame.lap_number = within_32_bits(std::int64_t{page[g::completed_laps]} + 1);
    frame.sector_index = sector_of_three(page[g::sector], pages.statics[statics::sectors]);
    frame.current_lap_time_ms = lap_time(page[g::current_lap_time]);
    frame.last_lap_time_ms = lap_time(page[g::last_lap_time]);
    frame.is_valid_lap = page[g::lap_is_valid];
    frame.delta_to_best_positive = page[g::delta_is_positive];
    const std::int64_t delta = page[g::delta_to_best];
    // The sign comes from a field of its own: 350 without the flag becomes -350. Negating in 64
    // bits is defined even for the smallest 32-bit number.
    frame.delta_to_best_ms = within_32_bits(frame.delta_to_best_positive ? delta : -delta);
    frame.is_in_pit = page[g::in_pit];
    frame.is_in_pit_lane = page[g::in_pit_lane];
    // Limited before the cast, which would turn 256 into 0 and so into no penalty.
    frame.penalty_type = static_cast<std::uint8_t>(std::clamp(page[g::penalty], 0, 255));
    frame.penalty = penalty_of(frame.penalty_type);
    frame.penalty_time_seconds = page[g::penalty_time];
    // The game's own time goes first; the one derived from the code only fills in when there is
    // none.
    if (frame.penalty == Penalty::stop_and_go && frame.penalty_time_seconds <= 0)
        frame.penalty_time_seconds = stop_seconds(frame.penalty_type);
    frame.surface_grip = page[g::surface_grip];
    frame.ideal_line_on = page[g::ideal_line];
    frame.setup_menu_visible = page[g::setup_menu_visible];
}

}

// Takes the published time as a running sum over the lap. With 30000 in sector 1 and then 65000 in
// sector 2, the second sector took 35000 ms. The result stands until another value is published.
std::int32_t SectorTimes::step(std::int32_t sector, std::int32_t published) {
    constexpr std::int32_t longest = 600'000;
    // Anything outside 1 ms to 10 minutes counts as no time.
    if (published < 1 || published > longest) published = 0;
    if (!published_) {  // whoever joins behind the second sector cannot know where it began
        time_ = sector == 1 ? published : 0;
    } else if (published != *published_) {
        // In sector 1 the sum holds just the first sector, so it is the time itself. A value that
        // has fallen cannot continue the old sum and is also taken as it is, so a fall to 0 clears
        // the time.
        time_ = sector != 1 && published > *published_ ? published - *published_ : published;
    }
    published_ = published;
    return time_;
}

// The heading is worked out from the velocity, with last_heading handed in to help where the
// velocity does not suffice. track_length is in metres and turns the lap fraction into a distance.
TelemetryData car_frame(const Pages& pages, float track_length, float last_heading) {
    TelemetryData frame;
    frame.track = known(pages.statics[statics::track]);
    frame.car = known(pages.statics[statics::car]);
    frame.player_heading = physics_page::heading_of(pages.physics[physics_page::velocity], last_heading);
    physics_page::fill(frame, pages.physics);
    physics_page::fill_newer_fields(frame, pages.physics);
    fill_controls(frame, pages);
    fill_wheels(frame, pages);
    fill_damage(frame, pages.physics);
    fill_fuel(frame, pages);
    fill_lap(frame, pages, track_length);
    return frame;
}

}
