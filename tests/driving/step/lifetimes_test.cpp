/*
 * Checks what must end and what must last when a session, track, car or connection changes, or
 * when an analysis throws. Race drives whole steps from prepared frames and gathers the lines that
 * reach the queue; the DrivenStep tests mostly drive laps of 93 s and read the published state or
 * the store. State is kept from tick to tick, so runs that are compared each get a Race of their
 * own.
 */
#include "base/reports.h"
#include "database/driving/car_models.h"
#include "driving/analyses/radio/radio_calls.h"
#include "driving/driven_step.h"
#include "driving/driving_snapshot.h"
#include "driving/tick/analysis.h"
#include "has_pattern.h"
#include "telemetry/frame/session_codes.h"
#include "tracks/track_data.h"

#include <gmock/gmock.h>

using namespace driving;
using telemetry::SessionBreak;

namespace {

// A race of the stand-in at Spa, with everything on.
struct Race : StepInStore {
    std::vector<std::string> queued;

    explicit Race(std::span<const Analysis> rows = analysis_table())
        : StepInStore(tracks::built_in_section_data(), rows) {
        // Each level is switched on and the queue is given the settings before the first tick, so
        // no line is missing because its level was off.
        for (auto& [number, level] : config->coaching.levels)
            level = {.enabled = true, .intensity = "aggressive"};
        queue.lock()->apply_settings(config->coaching);
        phase.reset();
    }
    void drive(telemetry::TelemetryData frame,
               std::chrono::milliseconds time = std::chrono::milliseconds(100)) {
        const auto tick = next_tick(std::move(frame));
        run(tick);
        // Takes a message out on each tick, so that the queue moves on during a long drive.
        queue.lock()->next_message(tick.now);
        clock.advance(time);
        while (const auto event = tips.second.try_receive())
            if (const auto* line = std::get_if<coaching::TipQueued>(&*event))
                queued.push_back(line->tip.category + ": " + line->tip.text);
    }
    void drive_laps(int laps) {
        const simulator::Drive race({.kind = simulator::Kind::race, .cars = 6, .laps = laps});
        // The step of 0.1 s has to match the 100 ms by which drive() moves the clock.
        for (double time = 0; time < race.end(); time += 0.1) drive(simulator::frame_of(race.at(time)));
    }
    auto laps() {
        return store.lock()
            ->rows<int, double>("SELECT lap_number, lap_time FROM laps WHERE lap_time > 0")
            .value();
    }
};

// Throws from each of its four hooks, so that a guard around just some of them would show.
struct Faulty {
    static void fail() { throw std::runtime_error("out of its depth"); }
    void observe(const Tick&) { fail(); }
    void judge(const Tick&, Lines&) { fail(); }
    void lap_done(const Tick&) { fail(); }
    void publish(const Tick&, DrivingSnapshot&) const { fail(); }
};

TEST(FaultyAnalysis, costs_no_other_line_and_no_lap_and_is_reported_once) {
    const LogCapture log;
    // The faulty row stands first, so an exception that ended the tick would take the other
    // analyses with it.
    std::vector<Analysis> table{analysis<Faulty>("faulty", Cadence::lap_end, {}, Sink::direct)};
    table.insert(table.end(), analysis_table().begin(), analysis_table().end());
    const auto drive = [](std::span<const Analysis> rows) {
        Race race(rows);
        race.drive_laps(2);
        return std::pair(race.queued, race.laps());
    };
    // Runs before the listener is set, so the reports belong to the faulty drive alone.
    const auto sound = drive(analysis_table());
    std::vector<std::string> reports;
    set_report_listener([&](const Report& report) { reports.push_back(report.message); });
    const auto faulty = drive(table);
    // The listener refers to a local vector, so it has to be taken off before the test ends.
    set_report_listener({});

    EXPECT_GE(sound.first.size(), 5U);
    EXPECT_EQ(sound.second.size(), 2U);
    EXPECT_EQ(faulty, sound);
    // The hooks throw again and again during two laps, yet one report is expected.
    EXPECT_THAT(reports, testing::ElementsAre("faulty ended by: out of its depth"));
    EXPECT_THAT(log.text(), HasPattern("faulty ended by: out of its depth \\([^\n]*lifetimes_test.cpp"));
}

TEST(Lifetimes, no_corner_of_one_track_is_a_priority_at_the_next) {
    const LogCapture log;
    Race race;
    const simulator::Drive practice({.kind = simulator::Kind::practice, .cars = 1, .laps = 3});
    telemetry::TelemetryData frame;
    // Returns a copy and holds the lock just for the look, as drive() has to lock the same queue.
    const auto priority = [&] { return race.queue.lock()->situation.priority_corners; };
    for (double time = 0; time < practice.end() && priority().empty(); time += 0.1) {
        frame = simulator::frame_of(practice.at(time));
        // At 100 s the stamp reads 105 s, at 200 s it reads 220 s. The same corner so gets slower
        // from lap to lap, until one becomes a priority.
        frame.timestamp *= 1 + time / 2000;  // each pass takes longer than the last
        race.drive(frame);
    }
    ASSERT_FALSE(priority().empty());
    ASSERT_TRUE(*race.coaching_state.corner_score.get());
    frame.track = "Monza";
    race.drive(frame);
    EXPECT_TRUE(priority().empty());
    EXPECT_FALSE(*race.coaching_state.corner_score.get());
}

TEST(Lifetimes, the_queue_knows_of_this_frame_and_of_none_before) {
    const LogCapture log;
    Race race;
    telemetry::TelemetryData frame =
        simulator::frame_of(simulator::Drive({.kind = simulator::Kind::practice, .cars = 1}).at(30));
    frame.tyre_wear = telemetry::Wheels{12, 45, 8, 9};
    race.drive(frame);
    EXPECT_NEAR(race.queue.lock()->situation.lap_length_m, 7004, 10);
    EXPECT_EQ(race.queue.lock()->modes.tire_factor, 1.2) << "worn tires leave the driver more quiet";
    // Neither a known track nor worn tyres now. Both values have to fall back within this one
    // tick, or the queue would go on with 7004 m and the factor 1.2.
    frame.track = "Nowhere";
    frame.tyre_wear = telemetry::Wheels{};
    race.drive(frame);
    EXPECT_EQ(race.queue.lock()->situation.lap_length_m, 0);
    EXPECT_EQ(race.queue.lock()->modes.tire_factor, 1);
}

// Leaves a call with the pit wall on lap 9, and says on any other what is still waiting.
struct PitWall {
    void judge(const Tick& tick, Lines& lines) {
        if (tick.frame.lap_number == 9) return tick.radio_calls.add({.key = "radio.pit_call", .kind = "pit"});
        if (const RadioCall* call = tick.radio_calls.next())
            lines.add({.category = "race_result", .text = call->key});
    }
};

TEST(Lifetimes, a_restarted_race_gets_no_call_from_the_race_before) {
    const LogCapture log;
    static constexpr std::array table{analysis<PitWall>("pit wall", Cadence::every_tick, {}, Sink::direct)};
    // The run without a restart proves that the call from lap 9 is still waiting on lap 2.
    // Otherwise the empty queue after the reset would show nothing.
    for (const bool is_restarted : {false, true}) {
        Race race(table);
        telemetry::TelemetryData frame = DrivenStep::flying_lap();
        frame.lap_number = 9;
        race.drive(frame);
        if (is_restarted) race.step.reset(SessionBreak::new_session);
        frame.lap_number = 2;
        race.drive(frame);
        EXPECT_EQ(race.queued.size(), is_restarted ? 0U : 1U);
    }
}

TEST_F(DrivenStep, what_others_read_ends_with_the_connection) {
    drive_lap({31'000, 31'000, 31'000});
    drive(0.2);
    // Set by hand, so that there is a score for the reset to clear. The pace below is the sum of
    // three sectors of 31 s.
    coaching_state.corner_score.set(CornerScore());
    EXPECT_EQ(coaching_state.driving.get()->pace, 93);
    step.reset(SessionBreak::disconnected);
    EXPECT_FALSE(coaching_state.driving.get()->at);
    EXPECT_FALSE(*coaching_state.corner_score.get());
}

TEST_F(DrivenStep, a_car_in_a_new_livery_gets_its_laps_as_soon_as_its_model_is_known) {
    const auto best = [&] { return coaching_state.live_track.get()->references.best; };
    const std::string old_livery = "Corvette Team #7:LM", new_livery = "Corvette Team #6:WEC";
    frame.car = old_livery;
    for (int lap = 0; lap < 2; ++lap) {
        drive(0.5);
        drive_lap({31'000, 31'000, 31'000});
    }
    drive(0.5);
    ASSERT_TRUE(best());
    frame.car = new_livery;
    drive(0.5);
    EXPECT_FALSE(best());
    // One model for both names makes the laps in the old livery count for the new one, so the best
    // lap of 93 s has to come back without a lap driven in it.
    for (const std::string& car : {old_livery, new_livery})
        ASSERT_TRUE(remember_car_model(*store.lock(), {car}, "Corvette GT3"));
    has_found_laps = true;
    drive(0.5);
    ASSERT_TRUE(best());
    EXPECT_EQ(best()->best_lap_time, 93);
}

TEST_F(DrivenStep, who_is_disqualified_has_no_lap_to_go_but_only_in_a_race) {
    frame.penalty = telemetry::Penalty::disqualification;
    // Practice leaves the figure empty, while a race gives 0 in spite of its 20 laps. The two must
    // not be mixed up: empty is no figure at all.
    for (const auto& [session, laps] : {std::pair(telemetry::session_type::practice, std::optional<float>()),
                                        {telemetry::session_type::race, 0}}) {
        frame.session.session_type = session;
        frame.session.total_race_laps = 20;
        drive(0.2);
        EXPECT_EQ(coaching_state.driving.get()->laps_to_go, laps);
    }
}

TEST_F(DrivenStep, the_end_is_guessed_until_the_laps_to_go_are_by_a_driven_one) {
    frame.session.session_type = telemetry::session_type::race;
    frame.session.time_remaining_ms = 3'600'000;
    std::vector<std::int32_t> told;
    // Notes a figure when it is no guess and differs from the last one, so `told` shows when the
    // end became certain.
    after_tick = [&] {
        const auto now = coaching_state.driving.get();
        const auto laps = static_cast<std::int32_t>(now->laps_to_go.value_or(0));
        if (!now->end_is_guessed && (told.empty() || told.back() != laps)) told.push_back(laps);
    };
    // 20 laps in an hour leave 180 s for each, so here the laps end the race. 60 laps of 93 s
    // would take 5580 s, so there the hour does: 3600 / 93 gives 38 whole laps, which needs a
    // driven lap to be known.
    frame.session.total_race_laps = 20;
    drive(1);
    EXPECT_EQ(told, std::vector{18}) << "no pace can change that";
    told.clear();
    frame.session.total_race_laps = 60;
    drive_lap({31'000, 31'000, 31'000});
    EXPECT_EQ(told, std::vector<std::int32_t>{});
    frame.normalized_position = 0.02F;
    drive(5);
    EXPECT_EQ(told, std::vector{38}) << "an hour of 93 s";
}

TEST_F(DrivenStep, a_lap_gets_its_time_behind_its_samples_unless_their_file_is_held_for_long) {
    const auto timed_laps = [&] { return all<int>("SELECT lap_id FROM laps WHERE lap_time > 0").size(); };
    const auto drive_to_finish_line = [&] {
        drive(0.5);
        drive_lap({31'000, 31'000, 31'000});
        drive(1);
    };
    waits_for_samples = false;
    // While the test holds this lock the samples cannot be stored, and the lap stays without a
    // time. It has to be released before drain(), which waits for them to be written.
    auto held = samples.lock();
    drive_to_finish_line();
    EXPECT_EQ(timed_laps(), 0U);
    held.unlock();
    ASSERT_TRUE(sample_writer.drain(std::chrono::minutes(1)));
    tick();
    EXPECT_EQ(timed_laps(), 1U);
    EXPECT_GE(all<int>("SELECT 1 FROM samples.telemetry_samples WHERE lap_id = 1").size(), 7U);

    const auto held_again = samples.lock();
    drive_to_finish_line();
    // With the 1 s already driven behind the line this makes 2.7 s. By then the lap has its time,
    // though its samples are still held.
    drive(1.7);
    EXPECT_EQ(timed_laps(), 2U);
}

}
