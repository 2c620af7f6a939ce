#include "telemetry/stand_in/lock_step.h"

#include <gtest/gtest.h>

// What the nine readers tell of the driver's car. A rule that needs a field can look here which games give it
// one.
namespace {

using names::GameKind;
using simulator::CarState;
using telemetry::TelemetryData, telemetry::Told;

// in_pits: the game looks only there, and on the track it goes on showing what it saw.
// over_web: once its web interface has answered.
enum class When : std::uint8_t { never, in_pits, over_web, always };
// Short names keep a row of nine games on one line, in columns that can be read downwards.
constexpr When no = When::never, pits = When::in_pits, web = When::over_web, yes = When::always;

// The overloads of number bring a field of whatever type down to one double, so that a single
// table can hold them all. Integers and floats are converted on their way in.
double number(double value) { return value; }
// The first entry stands for the whole array. The truth it is compared with has to be taken from
// index 0 too, as in car.tyre_pressure[0].
template <std::size_t n>
double number(const std::array<float, n>& values) {
    return values[0];
}
// Of several values across a tread the one at index 1 is taken, for the first tyre.
double number(const std::array<telemetry::Vec3, 4>& treads) { return treads[0][1]; }

using Value = std::optional<double>;
// A field that is not told becomes an empty Value, not 0, so that a true zero can still be told
// from silence.
template <class T>
Value value_of(const Told<T>& field) {
    const T* value = field.if_told();
    return value ? Value(number(*value)) : std::nullopt;
}
// A flag that is told as false has to count as told: it becomes 0, and only an untold one becomes
// empty. Being no template, this overload is preferred for Told<bool>.
Value value_of(const Told<bool>& field) { return field.is_told() ? Value(field.is(true)) : std::nullopt; }
// The field is a template argument, not a parameter, so that told<&F::fuel> is a plain function
// and fits the pointer in Row.
template <auto field>
Value told(const TelemetryData& frame) {
    return value_of(frame.*field);
}

// One field with what is expected of it in all games. Lambdas in the rows must not capture
// anything, or they would not convert to the function pointers here.
struct Row {
    const char* field;
    // Columns left out at the end of a row would be filled with zero, which is When::never,
    // without a word from the compiler. A new game therefore needs its entry in each row.
    std::array<When, names::games.size()> games;  // in the order of names::games
    // Empty means that the frame does not tell the field; this is what the first test compares
    // with the table.
    Value (*told)(const TelemetryData&);
    // What it is in truth, in the field's unit, and how far off it may be. None: the stand-ins make it up.
    Value (*truth)(const CarState&) = nullptr;
    // The bound is inclusive, so the default of 0 asks for equality, which suits flags and counts.
    // With 0.5 for fuel, 40.4 passes for a true 40 and 40.6 does not.
    double error = 0;
};

// Used both to set up the drive and as the truth for total_cars, so the two cannot drift apart.
constexpr int cars_in_session = 3;
using F = TelemetryData;
// The core, surface and inner temperatures are all held against this one temperature of the car,
// to within 1 degree.
constexpr Value (*core)(const CarState&) = [](const CarState& car) { return Value(car.tyre_temp[0]); };
// clang-format off
constexpr std::array rows{
    //                        ACC   AC    EVO   R3E   LMU   iR    F1    AMS2  Forza
    Row{"g_lat",             {yes,  yes,  yes,  yes,  yes,  yes,  yes,  yes,  yes},
        [](const F& frame) { return Value(frame.g_lat); },
        [](const CarState& car) { return Value(-car.to_right / 9.81); }, 0.3},
    Row{"tyre_core_temp",    {yes,  yes,  yes,  yes,  yes,  pits, yes,  yes,  yes}, told<&F::tyre_core_temp>, core, 1},
    Row{"tyre_surface_temp", {no,   yes,  yes,  yes,  yes,  pits, yes,  yes,  yes}, told<&F::tyre_surface_temp>, core, 1},
    Row{"tyre_inner_temp",   {no,   yes,  yes,  yes,  yes,  pits, no,   yes,  no},  told<&F::tyre_inner_temp>, core, 1},
    Row{"tyre_pressure",     {yes,  yes,  yes,  yes,  yes,  no,   yes,  yes,  no},  told<&F::tyre_pressure>,
        [](const CarState& car) { return Value(car.tyre_pressure[0]); }, 0.1},
    Row{"cold_tyre_pressure",{yes,  no,   no,   no,   yes,  yes,  no,   no,   no},  told<&F::cold_tyre_pressure>},
    Row{"tyre_wear",         {no,   yes,  yes,  yes,  yes,  pits, yes,  yes,  yes}, told<&F::tyre_wear>,
        [](const CarState& car) { return Value(car.tyre_wear * 100); }, 0.1},
    Row{"slip_ratio",        {yes,  no,   yes,  yes,  yes,  no,   yes,  no,   yes}, told<&F::slip_ratio>},
    Row{"slip_angle",        {yes,  no,   yes,  no,   yes,  no,   yes,  no,   no},  told<&F::slip_angle>},
    Row{"wheel_slip",        {yes,  yes,  yes,  yes,  yes,  no,   yes,  yes,  yes}, told<&F::wheel_slip>},
    Row{"tc",                {yes,  no,   yes,  yes,  yes,  no,   no,   yes,  no},  told<&F::tc>},
    Row{"abs",               {yes,  no,   yes,  yes,  yes,  yes,  no,   yes,  no},  told<&F::abs>},
    Row{"tc_in_action",      {yes,  no,   yes,  yes,  yes,  no,   no,   yes,  no},  told<&F::tc_in_action>,
        [](const CarState& car) { return Value(car.tc_works); }},
    Row{"abs_in_action",     {yes,  no,   yes,  yes,  yes,  yes,  no,   yes,  no},  told<&F::abs_in_action>,
        [](const CarState& car) { return Value(car.abs_works); }},
    Row{"tc_level",          {yes,  no,   yes,  yes,  no,   yes,  yes,  no,   no},  told<&F::tc_level>},
    Row{"abs_level",         {yes,  no,   yes,  yes,  no,   yes,  yes,  no,   no},  told<&F::abs_level>},
    Row{"engine_map",        {yes,  no,   yes,  no,   no,   no,   no,   no,   no},  told<&F::engine_map>},
    Row{"ers_store_energy",  {no,   no,   no,   no,   no,   no,   yes,  no,   no},  told<&F::ers_store_energy>},
    Row{"hybrid_mode",       {no,   no,   no,   no,   no,   no,   yes,  no,   no},
        [](const F& frame) { return frame.hybrid_mode == telemetry::HybridMode::unknown ? std::nullopt : Value(0); }},
    Row{"pads_left",         {yes,  no,   yes,  no,   web,  no,   no,   no,   no},  told<&F::pads_left>},
    Row{"discs_left",        {yes,  no,   yes,  no,   web,  no,   no,   no,   no},  told<&F::discs_left>},
    Row{"fuel",              {yes,  yes,  yes,  yes,  yes,  yes,  no,   yes,  no},  told<&F::fuel>,
        [](const CarState& car) { return Value(car.fuel); }, 0.5},
    Row{"fuel_capacity",     {yes,  yes,  yes,  yes,  yes,  yes,  no,   yes,  no},  told<&F::fuel_capacity>},
    Row{"mfd_fuel_to_add",   {yes,  no,   no,   no,   no,   no,   no,   no,   no},  told<&F::mfd_fuel_to_add>},
    Row{"front_load_share",  {yes,  yes,  yes,  yes,  yes,  yes,  no,   yes,  yes},
        [](const F& frame) { return frame.front_load_share(); }},
    Row{"turbo_pressure",    {yes,  yes,  yes,  yes,  yes,  no,   no,   yes,  yes}, told<&F::turbo_pressure>},
    Row{"delta_to_best_ms",  {yes,  no,   yes,  yes,  no,   yes,  no,   no,   no},  told<&F::delta_to_best_ms>,
        [](const CarState& car) { return car.to_best ? Value(*car.to_best * 1000) : std::nullopt; }, 60},
    Row{"brake_bias",        {yes,  yes,  yes,  yes,  yes,  yes,  yes,  yes,  no},
        told<&F::brake_bias>, [](const CarState&) { return Value(65); }, 15},
    Row{"brake_temp",        {yes,  yes,  yes,  yes,  yes,  no,   yes,  yes,  no},  told<&F::brake_temp>,
        [](const CarState& car) { return Value(car.brake_temp[0]); }, 1},
    Row{"water_temp",        {yes,  no,   yes,  yes,  yes,  yes,  no,   yes,  no},  told<&F::water_temp>,
        [](const CarState& car) { return Value(car.water_temp); }, 1},
    Row{"oil_temp",          {no,   no,   yes,  yes,  yes,  yes,  no,   yes,  no},  told<&F::oil_temp>},
    Row{"ride_height",       {no,   yes,  yes,  yes,  yes,  no,   no,   yes,  no},  told<&F::ride_height>,
        [](const CarState&) { return Value(55); }, 0.1},
    Row{"max_suspension_travel", {no, yes, no,  no,   no,   no,   no,   no,   no},  told<&F::max_suspension_travel>},
    Row{"session's kind",    {yes,  yes,  yes,  yes,  yes,  yes,  yes,  yes,  no},
        [](const F& frame) { const auto kind = frame.session.kind(); return kind ? Value(static_cast<int>(*kind)) : std::nullopt; },
        [](const CarState&) { return Value(static_cast<int>(telemetry::SessionKind::practice)); }},
    Row{"total_cars",        {yes,  yes,  yes,  yes,  yes,  yes,  yes,  yes,  no},
        [](const F& frame) { return value_of(frame.opponents.total_cars); },
        [](const CarState&) { return Value(cars_in_session); }},
    Row{"session_elapsed_ms",{yes,  no,   no,   yes,  yes,  yes,  yes,  no,   no},
        [](const F& frame) { return Value(frame.session.session_elapsed_ms); }},
};
// clang-format on

struct WhatGamesTell : testing::TestWithParam<GameKind> {
    // GetParam can be used here because googletest sets the parameter before it builds the
    // fixture.
    const names::Game& game = names::game(GetParam());
};

// The second of two timed laps, from a garage and back into it
TEST_P(WhatGamesTell, is_what_the_table_says) {
    // One run of two timed laps: the first sets a best lap, the second is the one that gets
    // compared.
    LockStep drive(game.id, {.kind = simulator::Kind::practice, .cars = cars_in_session, .runs = {2}});
    while (drive.own_car().place != simulator::Place::track) ++drive.time;
    // Has to stop the test on failure, since drive.active is dereferenced below.
    ASSERT_TRUE(drive.connect());
    while (drive.time < drive.drive.end()) {
        // The time moves on first; the frame and the truth are then both taken at the new time.
        // Swapping the steps would compare two different moments.
        drive.go_on(0.1);
        const auto read = telemetry_read_frame(*drive.active, drive.clock.now());
        const CarState truth = drive.own_car();
        if (truth.completed_laps < 1) continue;  // until then there is no best lap
        // A car at any other place counts as neither and is passed over below, as the table makes
        // no statement about it.
        const bool in_pits = truth.place == simulator::Place::box,
                   on_track = truth.place == simulator::Place::track;
        // Who is out of his car, as in the garage, hears little of it in some games.
        const bool drives = read && read->game_session_status != telemetry::GameSessionStatus::MenuOrInactive;
        // An empty read makes drives false as well, so *read below is reached only with a frame.
        if (!drives || !(in_pits || on_track)) continue;
        for (const Row& row : rows) {
            // Leaves two cases to be checked in the box: never must be absent and in_pits must be
            // told.
            const When told_when = row.games[static_cast<std::size_t>(game.kind)];
            // Of a car that stands in its box, a game may know less.
            if (told_when == web || (told_when == yes && !on_track)) continue;
            const Value told = row.told(*read);
            // On the track, in_pits must be absent: the game may still show the old value there,
            // but the frame must not pass it on. So for iR tyre_wear is wanted in the box and
            // refused on the track.
            ASSERT_EQ(told.has_value(), told_when == yes || (told_when == pits && in_pits))
                << row.field << (in_pits ? " in the box" : " on the track");
            // Values are compared on the track alone. A row without a truth has a null pointer,
            // which is tested before the call, and a field that is rightly untold has nothing to
            // compare.
            if (const Value real = row.truth && on_track ? row.truth(truth) : std::nullopt; real && told) {
                ASSERT_NEAR(*told, *real, row.error) << row.field;
            }
        }
    }
}

// Goes one way: what game.can promises must be in the frame, but a frame that tells more than was
// promised does not fail.
TEST_P(WhatGamesTell, holds_what_is_promised_before_a_game_runs) {
    LockStep drive(game.id, {.cars = 3, .laps = 1});
    ASSERT_TRUE(drive.connect());
    const TelemetryData frame = drive.after(20);
    const telemetry::SessionContext& session = frame.session;
    if (game.can.wheel_slip) {
        EXPECT_TRUE(frame.wheel_slip.is_told());
    }
    // Either flag asks for both temperatures.
    if (game.can.weather || game.can.pit_weather) {
        EXPECT_TRUE(session.track_temp && session.ambient_temp);
    }
    // A race may be run to a time or to a number of laps, so one of the two is enough.
    if (game.can.endurance_timer) {
        EXPECT_TRUE(session.time_remaining_ms || session.total_race_laps);
    }
    // Places count from 1; 0 does not pass for a position.
    if (game.can.standings) {
        EXPECT_GT(frame.opponents.player_position, 0);
    }
}

// Each kind of penalty in its order: T is a drive-through, G a stop-and-go, S is to be served in a way that
// the game keeps to itself, R is given back on the road, A costs time at the flag, B the best lap, D the
// race; -: the game does not tell.
constexpr std::array<std::string_view, names::games.size()> penalties{
    "TGABD", "SSR-D", "----D", "TGA-D", "SSS-D", "SSS-D", "TGA-D", "TG--D", "-----"};

TEST_P(WhatGamesTell, of_a_penalty_is_what_it_costs) {
    LockStep drive(game.id, {.cars = 3, .laps = 2});
    auto penalty = simulator::Penalty::none;
    // Puts the penalty on the player's car in whatever moment is asked for. It is captured by
    // reference, so the loop below changes what the game shows without setting the function again.
    drive.moment_at = [&](double time) {
        simulator::Moment moment = drive.drive.at(time);
        moment.cars[static_cast<std::size_t>(moment.player)].penalty = penalty;
        return moment;
    };
    ASSERT_TRUE(drive.connect());
    drive.time = 60;
    std::string told;
    // Starts with none, which adds the leading dash, and relies on disqualified being the last
    // enumerator.
    for (int kind = 0; kind <= static_cast<int>(simulator::Penalty::disqualified); ++kind) {
        penalty = static_cast<simulator::Penalty>(kind);
        const TelemetryData frame = drive.after(1);
        // The letter stands at the value of the frame's penalty: 0 gives -, 3 gives T, 7 gives D.
        // A change in that enum's order has to be made in this string too.
        told += "-RSTGABD"[static_cast<std::size_t>(frame.penalty)];
    }
    EXPECT_EQ(told, "-" + std::string(penalties[static_cast<std::size_t>(game.kind)]));
    // The flag stands for penalties that are served or given back on the road. A game that tells
    // just the disqualification, as with -----D, must have it unset; -SSR-D needs it set.
    EXPECT_EQ(game.can.penalties, told.find_first_of("RSTG") != told.npos);
}

// The kinds are gathered from names::games, so a new game enters all three tests by itself. Its id
// becomes part of the test's name, for which googletest takes letters, digits and underscores and
// no duplicates.
INSTANTIATE_TEST_SUITE_P(, WhatGamesTell, testing::ValuesIn([] {
                             std::vector<GameKind> kinds;
                             for (const names::Game& game : names::games) kinds.push_back(game.kind);
                             return kinds;
                         }()),
                         [](const auto& kind) { return std::string(names::game(kind.param).id); });

}
