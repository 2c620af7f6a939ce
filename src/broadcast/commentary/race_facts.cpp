/*
 * Gathers one tick of telemetry and the overlays' memory into a RaceFacts, and turns cars and
 * sessions into the records the booth works with. race_facts() fills the struct with the help of
 * small functions that each settle one question, such as which clock counts or whose safety car is
 * out. The frame, field and memory in it are references, so the result must not outlive the tick
 * it was made from. Numbers are checked for their range before they are narrowed.
 */
#include "broadcast/commentary/race_facts.h"

#include "base/numbers.h"
#include "names/track_identity.h"
#include "telemetry/frame/session_codes.h"

#include <algorithm>
#include <cmath>

namespace commentary {
namespace {

namespace phases = telemetry::session_phase;

std::optional<SessionKind> kind_of(const telemetry::SessionContext& session) {
    if (!session.session_type && !session.session_phase && !session.session_elapsed_ms) return std::nullopt;
    // A kind that can't be told counts as practice, so that none keeps a single meaning: type,
    // phase and elapsed time were all absent.
    return session.kind().value_or(SessionKind::practice);
}

// Events come by the session's own clock, and the readers round it so. Elsewhere that clock may not exist,
// stop when the time is up, or jump with the picture; there ours will do.
std::optional<EventTime> clock_of(const telemetry::FrameTick& tick) {
    const telemetry::SessionContext& session = tick.frame->session;
    // NAN fails the comparison below, so a missing session clock gives no time at all and doesn't
    // fall back on ours. Ours is in seconds: 12.3456 becomes 12346 ms.
    const double ms = session.clocks_events ? session.session_elapsed_ms.value_or(NAN) : tick.now * 1000;
    return ms >= 0 ? std::optional(saturated<EventTime>(std::round(ms))) : std::nullopt;
}

std::uint8_t safety_car_of(const overlays::Moment& now, const overlays::Memory& memory) {
    using namespace telemetry::safety_car;
    // Without one, it is yellow in all sectors.
    if (names::game(now.tick.game).can.safety_car && now.frame.session.is_neutralized())
        return *now.frame.session.safety_car_status;
    // Reached also where the game has a safety car of its own but reports no neutralization, so
    // the stewards' virtual one still counts there.
    return memory.virtual_safety_car ? virtual_car : none;
}

}

RaceFacts race_facts(const overlays::Moment& now, const overlays::Memory& memory) {
    const telemetry::SessionContext& session = now.frame.session;
    // An absent phase fails this comparison too and stays absent.
    const auto phase = session.session_phase > 0 ? session.session_phase : std::nullopt;  // 0 is a pause
    static const telemetry::SpectatorState no_picture;
    // Either layer of memory.spectator may be empty, so both are tested before they are
    // dereferenced.
    const telemetry::SpectatorState& picture =
        memory.spectator && *memory.spectator ? **memory.spectator : no_picture;
    // Designated initializers must keep the order of the members in RaceFacts. In result_is_final
    // an absent phase compares below after_session, so a game that tells results yields false
    // during a pause, and one that doesn't yields none.
    return {.frame = now.frame,
            .field = now.field,
            .memory = memory,
            .at = now.tick.at,
            .game = now.tick.game,
            .since_connected = now.tick.now,
            .session = kind_of(session),
            .clock = clock_of(now.tick),
            .session_age_ms = session.session_elapsed_ms,
            .session_number = now.tick.events.session,
            .phase = phase,
            .result_is_final = session.tells_results
                                   ? std::optional(phase >= phases::after_session && phase <= phases::results)
                                   : std::nullopt,
            .track = now.frame.track,
            .safety_car = safety_car_of(now, memory),
            .replay_is_playing = picture.is_replay_playing,
            .replay_times = picture.replay_times};
}

std::optional<TrackPosition> RaceFacts::place_on_lap(const overlays::Car& car) const {
    // The range is tested as a whole and then negated, so that NaN is refused as well.
    if (!(car.lap_distance >= 0 && car.lap_distance <= 1)) return std::nullopt;
    return TrackPosition{frame.circuit().known_length(), car.lap_distance};
}

std::optional<std::uint16_t> car_index(const overlays::Car& car) {
    // A negative id, or one above 65535, has no index; the others survive the cast unchanged.
    return std::in_range<std::uint16_t>(car.id) ? std::optional(static_cast<std::uint16_t>(car.id))
                                                : std::nullopt;
}

// The pointer leads into field.cars and is good only as long as that is. Null if no car has the
// index.
const overlays::Car* find_car(const overlays::Field& field, std::uint16_t index) {
    const auto found = std::ranges::find(field.cars, index, &overlays::Car::id);
    return found == field.cars.end() ? nullptr : &*found;
}

CarEntry car_entry(const overlays::Car& car) {
    // A car without an index gets 0 here, so whoever needs a true one asks car_index() first, as
    // car_list() does.
    return {car.car_number.value_or(""), car.name, car_index(car).value_or(0)};
}

std::optional<GridEntry> grid_entry(const overlays::Car& car) {
    const auto index = car_index(car);
    if (!index || !std::in_range<std::uint16_t>(*car.race_position)) return std::nullopt;
    return GridEntry{static_cast<std::uint16_t>(*car.race_position), car.car_number.value_or(""), car.name,
                     *index};
}

CarList car_list(const overlays::Field& field) {
    std::vector<CarEntry> cars;
    cars.reserve(field.cars.size());
    for (const overlays::Car& car : field.cars)
        if (car_index(car)) cars.push_back(car_entry(car));
    return std::make_shared<const std::vector<CarEntry>>(std::move(cars));
}

WeatherRecord weather_record_from_session(const telemetry::SessionContext& session) {
    // In single precision, as the games publish them: 0.35 is 4.
    const auto tenths = [](std::optional<float> share) {
        // An absent share, NaN and anything beyond 0 to 1 give none; nothing is clamped.
        return share >= 0.0F && share <= 1.0F
                   ? std::optional(static_cast<std::uint8_t>(std::round(*share * 10.0F)))
                   : std::nullopt;
    };
    // In tenths, by the game's rain class: class 3 becomes 5, class 5 becomes 10. Should
    // heaviest_rain grow, the new classes read as 0 until a level is added here.
    constexpr std::array<std::uint8_t, telemetry::heaviest_rain + 1> levels{0, 1, 3, 5, 7, 10};
    const std::int32_t rain = session.rain_intensity.value_or(-1);
    const bool is_classed = rain >= 0 && rain <= telemetry::heaviest_rain;
    // The class goes before the share. An absent one was made -1 above, is not classed, and so
    // leaves it to rain_level.
    std::optional<std::uint8_t> falls =
        is_classed ? std::optional(levels.at(static_cast<std::size_t>(rain))) : tenths(session.rain_level);
    const telemetry::Road road = session.road();
    if (falls == 0 && road > telemetry::Road::dry) falls.reset();  // "dry" would be taken for the road
    return {.track_temperature = session.track_temp,
            .air_temperature = session.ambient_temp,
            .rain = falls,
            .clouds = tenths(session.clouds),
            .wet_track = road == telemetry::Road::wet};
}

}
