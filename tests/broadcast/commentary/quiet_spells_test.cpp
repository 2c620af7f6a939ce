/*
 * Drives a made-up race second by second and checks what QuietSpells picks to talk about while
 * nobody calls anything. Each tick records a look at the field and then asks for a pick, so that a
 * pick can compare the order and the gaps of now with those of earlier looks. The tests change the
 * field, the frame or the phase between stretches of time. All times are in milliseconds on one
 * clock, `now`, which goes on from one stretch to the next unless a test sets it back.
 */
#include "broadcast/commentary/quiet_spells.h"

#include "broadcast/commentary/made_up_field.h"
#include "broadcast/commentary/race_facts.h"
#include "telemetry/frame/session_codes.h"

#include <gmock/gmock.h>

namespace commentary {
namespace {

// A race from its start, in which nobody calls anything
struct QuietRace : testing::Test {
    // Ids are the same as places at the start, so an expected car_id can be read as the place that
    // it began in.
    overlays::Field field = cars_in_order({1, 2, 3, 4, 5, 6});
    std::uint8_t phase = 5;
    SessionKind session = SessionKind::race;
    telemetry::TelemetryData frame;
    overlays::Memory memory;
    FieldLooks looks;
    QuietSpells quiet{1};
    Stewards stewards;
    EventTime now = 0;

    // The look is recorded before the pick, as quiet.pick() gets the looks and not just the field.
    // The other way round it would judge by an order that is a second old.
    std::optional<Discussion> tick() {
        looks.record_field_look(now, field);
        RaceFacts facts{.frame = frame, .field = field, .memory = memory, .at = {}};
        facts.session = session;
        facts.phase = phase;
        facts.track = "Spa";
        return quiet.pick(now, facts, looks, stewards);
    }
    // What is picked until then, with the seconds
    std::vector<std::pair<int, Discussion>> run_until(EventTime end) {
        // Ticks at `now` but not at `end`, and leaves `now` at the end: run_until(5'000) from zero
        // looks at 0, 1, 2, 3 and 4 seconds, and the next stretch begins with 5.
        std::vector<std::pair<int, Discussion>> picked;
        for (; now < end; now += 1000)
            if (auto found = tick()) picked.emplace_back(now / 1000, *std::move(found));
        return picked;
    }
    template <class Pick>
    std::optional<Pick> next(int seconds = 45) {
        // The whole stretch is run and its first pick alone is judged: a Pick that comes second
        // counts as none. The usual 45 seconds are the distance between two picks, so one is due
        // within them.
        const auto picked = run_until(now + seconds * 1000);
        if (picked.empty()) return {};
        const auto* pick = std::get_if<Pick>(&picked.front().second.pick);
        return pick ? std::optional(*pick) : std::nullopt;
    }
    // The field is built anew, so gaps, speeds, classes and numbers that a test has set are gone
    // and have to be set again behind this.
    void put_in_place(std::vector<std::int32_t> ids) { field = cars_in_order(ids); }
};

TEST_F(QuietRace, alternates_between_the_first_five_and_topics) {
    std::vector<int> first_five, topics;
    std::optional<std::uint8_t> last;
    for (const auto& [second, found] : run_until(1'000'000)) {
        EXPECT_EQ(found.track, "Spa");
        if (const auto* topic = std::get_if<EvergreenTopic>(&found.pick)) {
            topics.push_back(second);
            // On the first topic `last` is still empty, which is unequal to any number. Topics 0
            // to 7 belong to the race; 8 is the one before the start.
            EXPECT_NE(topic->number, last);
            EXPECT_LT(topic->number, 8);
            last = topic->number;
        } else {
            first_five.push_back(second);
            EXPECT_EQ(std::get<TopFiveRundown>(found.pick).cars.size(), 5U);
        }
    }
    // The first three of each kind are enough to show the rhythm: a pick every 45 seconds from 30
    // on, in turns. Were there fewer, resize() would fill up with zeros and the comparison would
    // fail.
    first_five.resize(3);
    topics.resize(3);
    EXPECT_EQ(first_five, (std::vector{30, 120, 210}));
    EXPECT_EQ(topics, (std::vector{75, 165, 255}));
}

TEST_F(QuietRace, in_the_rain_no_track_rubbers_in) {
    const auto speaks_of_rubber = [](const std::pair<int, Discussion>& picked) {
        const auto* topic = std::get_if<EvergreenTopic>(&picked.second.pick);
        return topic && topic->number == 1;
    };
    // In 3000 seconds there are more than thirty topics, enough for number 1 to come up among
    // eight. The clock runs on, so the wet stretch is just as long.
    EXPECT_TRUE(std::ranges::any_of(run_until(3'000'000), speaks_of_rubber));
    frame.session.rain_intensity = 3;
    EXPECT_TRUE(std::ranges::none_of(run_until(6'000'000), speaks_of_rubber));
}

TEST_F(QuietRace, the_last_lap_is_about_the_order_alone_and_not_silent) {
    frame.session.session_type = telemetry::session_type::race;
    frame.session.session_phase = telemetry::session_phase::over;  // with the clock at zero they drive it
    std::vector<int> seconds;
    for (const auto& [second, found] : run_until(130'000)) {
        EXPECT_TRUE(std::holds_alternative<TopFiveRundown>(found.pick));
        seconds.push_back(second);
    }
    EXPECT_EQ(seconds, (std::vector{30, 75, 120}));
}

TEST_F(QuietRace, tells_every_few_minutes_how_long_it_still_goes) {
    frame.session.session_type = telemetry::session_type::race;
    frame.session.session_phase = telemetry::session_phase::running;
    // Collects what is said of the time left in the next 700 seconds. The frame doesn't change
    // meanwhile, so two answers in one stretch are the same.
    const auto told = [&] {
        std::vector<std::string> found;
        for (const auto& [second, talk] : run_until(now + 700'000))
            if (const auto* race = std::get_if<TimeToGo>(&talk.pick)) found.push_back(race->left);
        return found;
    };
    EXPECT_THAT(told(), testing::IsEmpty()) << "the game doesn't say";
    quiet.reset();
    // 1210 seconds are 20 minutes and 10 seconds, and the seconds are left out. Below, 21240
    // seconds are 354 minutes, five hours and 54.
    frame.session.time_remaining_ms = 1'210'000;
    EXPECT_THAT(told(), testing::ElementsAre("20 minutes", "20 minutes"));
    quiet.reset();
    frame.session.time_remaining_ms = 21'240'000;
    EXPECT_THAT(told(), testing::Contains("five hours and 54 minutes"));
    quiet.reset();
    // The clock runs out after 121 seconds, but a race ends at the line. From half a lap, at 130
    // seconds a lap, that is in the second lap from here, which ends after 1.5 laps or 195
    // seconds: three minutes.
    frame.session.time_remaining_ms = 121'000;
    for (overlays::Car& car : field.cars) car.last_lap_time_ms = 130'000, car.lap_distance = 0.5F;
    EXPECT_THAT(told(), testing::ElementsAre("three minutes", "three minutes")) << "to the line";
    quiet.reset();
    frame.session.time_remaining_ms.reset();
    // On lap 8 at 0.3 there are 12 - 7.3 = 4.7 laps to go, told as five. At 0.8 there are 4.2,
    // told as four.
    frame.session.total_race_laps = 12;
    for (overlays::Car& car : field.cars) car.lap_number = 8, car.lap_distance = 0.3F;
    EXPECT_THAT(told(), testing::ElementsAre("five laps", "five laps"));
    quiet.reset();
    for (overlays::Car& car : field.cars) car.lap_distance = 0.8F;
    EXPECT_THAT(told(), testing::ElementsAre("four laps", "four laps"));
}

TEST_F(QuietRace, tells_the_order_of_this_moment_and_none_that_is_about_to_change) {
    // The call at 2 seconds keeps the booth quiet until 32. The order changes behind the look at
    // 30, just before the pick is due.
    quiet.call_made(2000);
    EXPECT_TRUE(run_until(31'000).empty()) << "the last look was a second ago";
    put_in_place({1, 2, 4, 3, 5, 6});
    field.cars[2].gap_to_front_ms = 150;
    EXPECT_TRUE(next<EvergreenTopic>(5)) << "they are side by side";
    field.cars[2].gap_to_front_ms = 5000;
    // The next pick is due 45 seconds behind the one at 32, at 77. The order is turned back at 76,
    // and the rundown has to have car 3 in third place again.
    run_until(76'000);
    put_in_place({1, 2, 3, 4, 5, 6});
    const auto order = next<TopFiveRundown>(5);
    ASSERT_TRUE(order);
    EXPECT_EQ(order->cars[2].car_id, 3);
}

TEST_F(QuietRace, is_quiet_half_a_minute_after_a_call) {
    quiet.call_made(20'000);
    EXPECT_EQ(run_until(60'000).front().first, 50);
}

TEST_F(QuietRace, before_the_start_only_that_is_the_topic) {
    phase = 3;
    const auto picked = run_until(130'000);
    ASSERT_EQ(picked.size(), 2U);
    // Two picks in 130 seconds instead of three: before the start they are further apart than in
    // the race.
    EXPECT_EQ(picked[1].first, 120);
    EXPECT_EQ(std::get<EvergreenTopic>(picked[0].second.pick).number, 8);
    for (const std::uint8_t other : std::initializer_list<std::uint8_t>{0, 1, 6}) {
        phase = other;
        EXPECT_TRUE(run_until(now + 100'000).empty());
    }
    phase = 5;
    session = SessionKind::qualifying;
    EXPECT_TRUE(run_until(now + 100'000).empty());
}

TEST_F(QuietRace, a_climb_is_told_once_in_two_minutes) {
    // These ticks put the old order into the looks, without which there would be nothing to have
    // climbed from.
    run_until(10'000);
    put_in_place({1, 2, 5, 3, 4, 6});
    const auto climb = next<PositionsGained>();
    ASSERT_TRUE(climb);
    EXPECT_EQ(climb->car.car_id, 5);
    EXPECT_EQ(climb->from, 5);
    put_in_place({1, 5, 2, 3, 4, 6});
    // Car 5 gains one more place, but 75 seconds from here end at 130, and the climb was told less
    // than two minutes before that.
    EXPECT_FALSE(next<PositionsGained>(75));
}

TEST_F(QuietRace, who_has_broken_down_was_not_passed) {
    run_until(10'000);
    // Car 5 goes from fifth to third, but one of the two places is that of car 3, which now stands
    // at the back.
    put_in_place({1, 2, 5, 4, 6, 3});
    field.cars.back().speed = 0;
    EXPECT_FALSE(next<PositionsGained>());
}

TEST_F(QuietRace, only_those_of_his_class_are_rivals) {
    const auto drive = [&](std::vector<std::int32_t> order, std::int32_t gap_ms, bool are_rivals) {
        put_in_place(std::move(order));
        // Car 5 is a Hypercar in both rounds; when they are no rivals the five others are LMP2.
        for (overlays::Car& car : field.cars) car.car_class = are_rivals || car.id == 5 ? "Hypercar" : "LMP2";
        std::ranges::find(field.cars, 5, &overlays::Car::id)->gap_to_front_ms = gap_ms;
    };
    for (const bool are_rivals : {true, false}) {
        // The looks and the clock are cleared as well, or the order and gaps of the round before
        // would count as history.
        const auto start_again = [&] {
            quiet.reset();
            looks = {};
            now = 0;
            drive({1, 2, 3, 4, 5, 6}, 1800, are_rivals);
            run_until(5'000);
        };
        start_again();
        drive({1, 2, 3, 4, 5, 6}, 1500, are_rivals);
        EXPECT_EQ(next<ClosingIn>().has_value(), are_rivals);
        start_again();
        drive({1, 2, 5, 3, 4, 6}, 5000, are_rivals);
        EXPECT_EQ(next<PositionsGained>().has_value(), are_rivals);
    }
}

TEST_F(QuietRace, nobody_chases_who_is_disqualified) {
    // The verdict comes in the second round since nothing here takes it back from the stewards.
    // Number 12 is car 3, the one that car 4 closes in on.
    for (const bool is_disqualified : {false, true}) {
        quiet.reset();
        looks = {};
        now = 0;
        field.cars[2].car_number = "12";
        field.cars[3].gap_to_front_ms = 1800;
        if (is_disqualified) {
            stewards.penalty_published({.id = "a", .race_number = "12", .command = "disqualified"});
            stewards.step({.frame = frame, .field = field, .memory = memory, .at = {}});
        }
        run_until(5'000);
        field.cars[3].gap_to_front_ms = 1500;
        EXPECT_NE(next<ClosingIn>().has_value(), is_disqualified);
    }
}

TEST_F(QuietRace, nobody_is_chased_while_all_stand) {
    // The gap shrinks by the same 300 ms in both rounds, so the speed alone decides.
    for (const float speed : {150.F, 0.F}) {
        quiet.reset();
        looks = {};
        now = 0;
        for (overlays::Car& car : field.cars) car.speed = speed;
        field.cars[3].gap_to_front_ms = 1800;
        run_until(5'000);
        field.cars[3].gap_to_front_ms = 1500;
        EXPECT_EQ(next<ClosingIn>().has_value(), speed > 0);
    }
}

TEST_F(QuietRace, a_chase_has_the_same_two_cars_and_a_smaller_gap) {
    struct Case {
        std::int32_t gap_before, gap_now;
        std::vector<std::int32_t> order_now;
        bool told;
    };
    // 1800 to 1500 is just enough: 300 ms closer and no more than 1500 behind. 1799 falls short by
    // one, 1501 is too far away, a drop of 5001 is too much to be a chase, and a gap of zero or a
    // changed order doesn't count either.
    const Case cases[] = {{1800, 1500, {1, 2, 3, 4, 5, 6}, true},  {1799, 1500, {1, 2, 3, 4, 5, 6}, false},
                          {2000, 1501, {1, 2, 3, 4, 5, 6}, false}, {6501, 1500, {1, 2, 3, 4, 5, 6}, false},
                          {2000, 0, {1, 2, 3, 4, 5, 6}, false},    {2000, 1400, {1, 2, 4, 3, 5, 6}, false}};
    for (const Case& test : cases) {
        quiet.reset();
        looks = {};
        now = 0;
        put_in_place({1, 2, 3, 4, 5, 6});
        field.cars[3].gap_to_front_ms = test.gap_before;
        run_until(5'000);
        put_in_place(test.order_now);
        field.cars[3].gap_to_front_ms = test.gap_now;
        const auto chase = next<ClosingIn>();
        ASSERT_EQ(chase.has_value(), test.told) << test.gap_before << " " << test.gap_now;
        EXPECT_TRUE(!chase || chase->old_gap_ms == static_cast<std::uint32_t>(test.gap_before));
    }
}

}
}
