/*
 * Drives a scripted car round a made-up track and checks what the corner coach says, logs and
 * stores. In each tick drive() moves the car, publish() turns its place into a frame, and the loop
 * reads that frame through ScriptedReader. begin() opens a visit, the first time after storing a
 * best lap, and leave() ends it. Tests shape a Lap or change `frame` between drives, then look at
 * the heard lines, the log and the tables. A lap is judged once a frame of the next one is out, so
 * many tests drive a little past the line.
 */
#include "base/log.h"
#include "base/text.h"
#include "database/corners/corner_lists.h"
#include "database/driving/car_models.h"
#include "database/upkeep/delete_session.h"
#include "has_pattern.h"
#include "loop/coached_drive.h"
#include "telemetry/frame/session_codes.h"

#include <gmock/gmock.h>

#include <cmath>
#include <future>

namespace {

using telemetry::TelemetryData;
using telemetry::TelemetryError;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

// Keeps a reference to what the test publishes and hands out a copy of whatever is there at the
// moment of reading. An empty optional reads as "no new data", which is how a hole in the lap is
// made.
struct ScriptedReader final : telemetry::TelemetryReader {
    explicit ScriptedReader(const std::optional<TelemetryData>& frame) : frame(frame) {}
    const std::optional<TelemetryData>& frame;

    tl::expected<void, TelemetryError> connect() override { return {}; }
    tl::expected<TelemetryData, TelemetryError> read_frame() override {
        if (frame) return *frame;
        return tl::unexpected(TelemetryError{TelemetryError::Kind::NoNewData});
    }
    void disconnect() override {}
    // Stays the same when Forza is played: go_out() names the game beside the reader.
    [[nodiscard]] std::string_view game_name() const override { return "Assetto Corsa Competizione"; }
};

// At a steady 50 m/s, but for what it says
struct Lap {
    // From here the brake is held at 0.8 until 655 m and then eased off until 680 m.
    double brake_m = 600;
    // Each metre costs 0.02 s, so 100 m take 4 s instead of 2.
    double slow_m = 0;         // at 25 m/s, from 650 m
    double hole_m = 0;         // without frames, from 1200 m
    // Shows in the throttle and the reported speed alone. The car covers the ground as before, so
    // the lap time does not change.
    double rolls_m = 0;        // on neither pedal, from 680 m
    double pace = 1;           // of all speeds
    bool rolls_twice = false;  // and from 2130 m, for twice as long
};
// slow_lap loses 2 s but brakes where the best lap does; early_lap loses the same 2 s and brakes
// 20 m before it, which gives the coach a cause to name.
constexpr Lap best_lap, slow_lap{.slow_m = 100}, early_lap{.brake_m = 580, .slow_m = 100};

// Three corners that were learned earlier, and a best lap of 80 s from an earlier session.
struct CornerCoach : testing::Test, CoachedDrive {
    static constexpr double length_m = 4000;
    LogCapture log;
    // What the reader sees, filled from `frame` in each publish(). Tests change `frame`; what they
    // set there stays until they set it back or go_out() starts a new one.
    std::optional<TelemetryData> published;
    TelemetryData frame;
    double metres = 0, lap_s = 0;
    float litres = 60, rain = 0;
    names::GameKind played = names::GameKind::ACC;
    std::string car = "porsche_992_gt3_r";
    // Called at 2000 m of the out lap, for a test that has to change something while the session
    // is already running.
    std::function<void()> on_out_lap = [] {};

    CornerCoach() {
        std::vector<names::CornerDefinition> corners;
        // The distances also set the times: at 50 m/s the 800 m from the line to the first exit
        // take 16 s.
        for (const auto [entry, apex, exit] :
             {std::array{600U, 700U, 800U}, {2000U, 2150U, 2300U}, {3300U, 3400U, 3500U}})
            corners.push_back({.corner_number = static_cast<std::uint8_t>(corners.size() + 1),
                               .distance_entry = entry,
                               .distance_apex = apex,
                               .distance_exit = exit});
        // The key holds the game, so the corners are saved for both games that the tests play.
        for (const char* id : {"acc", "forza"})
            EXPECT_TRUE(save_learned_corners(*store.lock(), {{"testring"}, std::nullopt, id}, corners, 4000));
        clock.advance(std::chrono::hours(1));
    }

    // A session of its own. The laps follow an out lap, and leave() supplies the frames that
    // complete the last of them.
    void store_laps(std::initializer_list<Lap> laps) {
        go_out();
        for (const Lap& lap : laps) drive(lap);
        leave();
    }
    void begin(std::uint8_t session_type = telemetry::session_type::practice) {
        // `ticks` marks the first visit here. A test that wants other laps in the store raises it
        // beforehand, and then no best lap is added.
        if (ticks++ == 0) store_laps({best_lap});
        heard.clear();
        // From here on lines() and logged() tell of this visit alone, its out lap included.
        // Briefings are heard on that lap, so they can be checked as soon as begin() returns.
        seen = log.text().size();
        go_out(session_type);
    }
    void go_out(std::uint8_t session_type = telemetry::session_type::practice) {
        // A new frame drops the flags, opponents and game clock of the visit before.
        frame = {.lap_number = 1, .is_valid_lap = true, .track = "Testring", .car = car};
        if (played == names::GameKind::Forza) frame.sectors = telemetry::Sectors::none;
        frame.gear = 4;
        frame.rpms = 6000;
        frame.fuel = litres = 60;
        frame.fuel_capacity = 120;
        frame.session.session_type = session_type;
        frame.session.rain_level = rain;
        frame.session.session_phase = telemetry::session_phase::running;
        frame.game_session_status = telemetry::GameSessionStatus::Active;
        connect({.reader = std::make_unique<ScriptedReader>(published), .game = played});
        // The out lap begins behind the first corner and is number 1, so the first lap a test
        // drives after begin() is number 2.
        metres = 1500;
        lap_s = 0;
        drive(best_lap, 2000);
        on_out_lap();
        drive(best_lap);
    }
    void leave() {
        // The frames behind the line tell the loop that the last lap is over; with disconnect()
        // alone that lap would stay unfinished.
        drive(best_lap, 300);
        disconnect();
    }

    // `to_m` is a place in the lap, not a length. The car stops with the first tick that reaches
    // it, and a place already behind the car publishes nothing. Without it the car crosses the
    // line, which raises the lap number, but no frame with the new number is out until the next
    // call.
    void drive(const Lap& lap, double to_m = length_m) {
        while (metres < to_m) {
            const auto speed = [&] {
                return lap.pace * (metres >= 650 && metres < 650 + lap.slow_m ? 25 : 50);
            };
            publish(lap, speed());
            // In fine steps, so that the slow stretch is as long as it says
            for (int i = 0; i < 33; ++i) metres += speed() * 0.001;
            lap_s += tick_s;
            frame.timestamp += tick_s;
        }
        if (metres < length_m) return;
        metres -= length_m;
        // A step may end up to 1.65 m behind the line. The time for that piece, at 50 m/s, is
        // taken from the old lap and given to the new one.
        frame.last_lap_time_ms = static_cast<std::int32_t>((lap_s - metres / 50) * 1000);
        lap_s = metres / 50;
        ++frame.lap_number;
    }
    void publish(const Lap& lap, double speed) {
        frame.distance = static_cast<float>(metres);
        frame.normalized_position = static_cast<float>(metres / length_m);
        if (played != names::GameKind::Forza)  // which tells no sectors
            frame.sector_index = static_cast<std::int32_t>(metres * 3 / length_m);
        frame.current_lap_time_ms = static_cast<std::int32_t>(lap_s * 1000);
        frame.speed = static_cast<float>(speed * 3.6);
        // Half of the pressure is left at 667.5 m and none at 680 m.
        frame.brake =
            metres < lap.brake_m ? 0 : static_cast<float>(0.8 * std::clamp((680 - metres) / 25, 0.0, 1.0));
        // The second stretch begins 20 m before the apex of Turn 2. With rolls_m = 30 it is 60 m
        // long and ends at 2190 m.
        const bool again = lap.rolls_twice && metres > 2000;
        const double from_m = again ? 2130 : 680, longest_m = again ? 2 * lap.rolls_m : lap.rolls_m;
        const double rolled_m = std::clamp(metres - from_m, 0.0, longest_m);
        // 30 m of rolling take 3 km/h off the reported speed, and these stay lost for another 50
        // m, until 760 m.
        if (metres < from_m + 50 + longest_m) frame.speed -= static_cast<float>(rolled_m / 10);
        frame.throttle = frame.brake > 0 || (rolled_m > 0 && rolled_m < longest_m) ? 0 : 1;
        frame.fuel = litres -= 0.001F;
        // In a hole the tick still takes place and time runs on, but the reader has nothing to
        // give. 60 m are 1.2 s.
        published = metres >= 1200 && metres < 1200 + lap.hole_m ? std::nullopt : std::optional(frame);
        tick();
    }

    // He was slow for `lost_s` of it.
    void take_back(double seconds, double lost_s = 0) {
        // Lost seconds brought no ground, so they are left out: take_back(23, 2) goes back 21 * 50
        // = 1050 m, but 23 s.
        metres -= (seconds - lost_s) * 50;
        lap_s -= seconds;
        frame.timestamp -= seconds;
        ++frame.signs.times_gone_back;
        if (metres >= 0) return;
        // Back over the line, into a lap counted as one of 80 s: from 300 m, 8 s lead to 3900 m
        // and 78 s.
        metres += length_m;
        lap_s += 80;
        --frame.lap_number;
    }

    // Early on the brake until the coach has spoken, and from that lap on as given
    void drive_until_told(const Lap& told) {
        // At 570 m the early brake is still 10 m away, so advice for the first corner has been
        // heard by then or does not come on this lap. After four laps without it the test fails,
        // but FAIL leaves this method alone and the caller goes on.
        for (int lap = 0; lap < 4; ++lap) {
            drive(early_lap, 570);
            if (!lines("loop_action").empty()) return drive(told);
            drive(early_lap);
        }
        FAIL() << log.text();
    }

    // Half a second behind another car, to the end of the lap
    void follow(const Lap& lap) {
        frame.opponents.player_best_lap_time_ms = 80'000;
        frame.opponents.opponents = {{.id = 7, .is_active = true}};
        // Ends short of the line: a step across it would set `metres` back to the start, and the
        // loop would go round once more.
        while (metres < length_m - 2) {
            // 25 m ahead are half a second at 50 m/s. The place is a fraction of the lap, so over
            // the last 25 m it wraps: from 3990 m it becomes 15 / 4000.
            frame.opponents.opponents[0].lap_distance =
                static_cast<float>(std::fmod((metres + 25) / length_m, 1.0));
            // A tick covers 1.65 m at full speed, so a step of 1.6 m publishes one frame and the
            // other car is moved before each. On the slow stretch it is two frames.
            drive(lap, metres + 1.6);
        }
        drive(lap);
    }

    std::size_t seen = 0;
    std::vector<std::string> logged(std::string_view part) {
        std::vector<std::string> found;
        const std::string text = log.text().substr(seen);
        for (const std::string_view line : split(text, '\n'))
            if (line.find(part) != std::string_view::npos) found.emplace_back(line);
        return found;
    }
    // `behind` has to occur in the line at or after `from`. A later start picks one segment out of
    // a line in which the same word stands several times.
    static double figure(const std::string& line, const std::string& behind, std::size_t from = 0) {
        return std::stod(line.substr(line.find(behind, from) + behind.size()));
    }
    // A kind is the beginning of a category: "loop_" takes in the advice, the reasons, the
    // feedback and the summaries.
    std::vector<Heard> lines(std::string_view kind) {
        std::vector<Heard> found;
        std::ranges::copy_if(heard, std::back_inserter(found),
                             [&](const Heard& line) { return line.is(kind); });
        return found;
    }
    template <class... Columns>
    auto all(const database::Sql& sql) {
        // Locks the store for this statement, so a test must not hold it while it asks. A query
        // that fails ends the test through value().
        return store.lock()->rows<Columns...>(sql).value();
    }
    std::vector<std::string> outcomes() {
        return all<std::string>("SELECT outcome FROM coaching_focus_outcomes");
    }
};

TEST_F(CornerCoach, times_every_corner_against_its_best_copy) {
    // The four segments are the three corners and the way to the line. Turn 1 reaches from the
    // line to its exit: 800 m at 50 m/s are 16 s, and the slow stretch makes them 18. The whole
    // loss of 2 s has to lie there and none in the others.
    begin();
    drive(slow_lap);
    // Brings the first frames of the next lap, on which the finished one is timed.
    drive(best_lap, 100);
    const auto laps = logged("count=4");
    ASSERT_THAT(laps, SizeIs(1)) << log.text();
    EXPECT_NEAR(figure(laps[0], "sum="), 2, 0.03);
    EXPECT_NEAR(figure(laps[0], "segments=[T1 Turn 1 time="), 18, 0.03);
    EXPECT_THAT(laps[0], Not(HasSubstr("reliable=false")));
    for (const char* other : {"Turn 2", "Turn 3", "To line"})
        EXPECT_NEAR(figure(laps[0], "delta=", laps[0].find(other)), 0, 0.03) << other;
}

TEST_F(CornerCoach, names_the_cause_stores_the_loss_and_opens_the_next_visit_with_it) {
    begin();
    for (int lap = 0; lap < 3; ++lap) drive(early_lap);
    leave();
    const auto causes = logged("[CAUSE]");
    ASSERT_THAT(causes, SizeIs(3)) << log.text();
    EXPECT_THAT(causes[0], HasSubstr("segment=Turn 1"));
    EXPECT_THAT(causes[0], HasSubstr("cause=loop.action.brake_later source=Some(Delta) confidence=0.75"));
    EXPECT_NEAR(figure(causes[0], "brake_onset="), 580, 2);
    EXPECT_NEAR(figure(causes[0], "(reference "), 600, 4);
    const auto losses = all<int, double, int, int, std::string>(
        "SELECT segment, measured_loss_s, pass_count, ranked_first_count, source FROM "
        "coaching_session_cause_losses");
    // One row for Turn 1 sums up the visit: three passes at 2 s each make 6 s, and it ranked first
    // on each of the three laps.
    EXPECT_THAT(losses, ElementsAre(testing::FieldsAre(1, testing::DoubleNear(6, 0.1), 3, 3, "delta")));

    begin();
    ASSERT_THAT(lines("loop_briefing"), SizeIs(1)) << log.text();
    EXPECT_THAT(lines("loop_briefing")[0].text, AllOf(HasSubstr("Turn 1"), Not(HasSubstr("later"))));
    // Already told of it in the briefing, he first gets a lap to show what he does now. The advice
    // comes when the mistake is made again.
    drive(early_lap);
    EXPECT_THAT(lines("loop_action"), IsEmpty()) << "he may brake later by now";
    drive(early_lap);
    EXPECT_THAT(lines("loop_action"), SizeIs(1));
    leave();

    // In a race there is no briefing, although the lesson is still in the store.
    begin(telemetry::session_type::race);
    drive(early_lap);
    EXPECT_THAT(lines("loop_"), IsEmpty());
}

TEST_F(CornerCoach, who_restarts_is_not_told_again_what_cost_him_time) {
    const auto briefings = [&] {
        begin();
        // Counted before the laps, since the briefing belongs to the out lap. The laps that follow
        // repeat the mistake, so that each later visit has a lesson to open with.
        const std::size_t count = lines("loop_briefing").size();
        for (int lap = 0; lap < 3; ++lap) drive(early_lap);
        leave();
        return count;
    };
    EXPECT_EQ(briefings(), 0U) << "there is no lesson yet";
    EXPECT_EQ(briefings(), 1U) << log.text();
    EXPECT_EQ(briefings(), 0U) << "he has just heard it";
    // leave() lets only a minute or so go by, too little for the briefing to be repeated; an hour
    // is enough.
    clock.advance(std::chrono::hours(1));
    EXPECT_EQ(briefings(), 1U) << log.text();
}

TEST_F(CornerCoach, a_lesson_survives_a_change_of_livery) {
    begin();
    for (int lap = 0; lap < 3; ++lap) drive(early_lap);
    leave();
    const std::string old_livery = std::exchange(car, "Penske #6:WEC");
    // Under the new name the best lap is not found at first. Then both names are stored as one
    // model while the car is still on its out lap, and the briefing has to be heard before that
    // lap ends.
    on_out_lap = [&] {
        EXPECT_FALSE(coaching_state.live_track.get()->references.best);
        for (const std::string& name : {old_livery, car})
            EXPECT_TRUE(remember_car_model(*store.lock(), {name}, "Porsche_992"));
        has_found_laps = true;
    };
    begin();
    EXPECT_THAT(lines("loop_briefing"), SizeIs(1)) << log.text();
}

TEST_F(CornerCoach, a_lesson_survives_a_change_of_language) {
    begin();
    for (int lap = 0; lap < 3; ++lap) drive(early_lap);
    leave();
    // The lesson was learned in another language, so what is stored must not depend on the words:
    // the corner is named anew in the briefing and in the advice.
    texts.set_language("de");
    begin();
    ASSERT_THAT(lines("loop_briefing"), SizeIs(1)) << log.text();
    EXPECT_THAT(lines("loop_briefing")[0].text, HasSubstr("Kurve 1"));
    drive(early_lap);
    drive(early_lap);
    ASSERT_THAT(lines("loop_action"), SizeIs(1));
    EXPECT_THAT(lines("loop_action")[0].text, HasSubstr("Kurve 1"));
}

TEST_F(CornerCoach, a_dry_visit_s_lesson_waits_until_it_is_dry_again) {
    begin();
    for (int lap = 0; lap < 3; ++lap) drive(early_lap);
    leave();
    // go_out() copies this into the frame. The wet visit neither hears the dry lesson nor uses it
    // up, as the third visit shows.
    rain = 0.5F;
    begin();
    drive(early_lap);
    EXPECT_THAT(lines("loop_"), IsEmpty());
    leave();
    rain = 0;
    begin();
    EXPECT_THAT(lines("loop_briefing"), SizeIs(1)) << log.text();
}

TEST_F(CornerCoach, a_lesson_on_a_topic_that_is_off_is_not_told_of) {
    begin();
    for (int lap = 0; lap < 3; ++lap) drive(early_lap);
    leave();
    const auto wants_basics = [&](bool wanted) {
        // Puts a new Config in place instead of changing the old one, so whoever still holds the
        // old pointer keeps consistent settings.
        config = std::make_shared<settings::Config>(*config);
        config->coaching.levels["1"].enabled = wanted;
    };
    wants_basics(false);
    begin();
    EXPECT_THAT(lines("loop_briefing"), IsEmpty());
    leave();
    // The visit in between was silent, so it must not count as a briefing heard; otherwise this
    // one would come too soon after it.
    wants_basics(true);
    begin();
    EXPECT_THAT(lines("loop_briefing"), SizeIs(1)) << log.text();
}

TEST_F(CornerCoach, what_went_wrong_once_is_no_lesson_for_the_next_visit) {
    begin();
    // One pass with a loss of 2 s, where the tests above needed three laps.
    drive(early_lap);
    leave();
    begin();
    EXPECT_THAT(lines("loop_briefing"), IsEmpty());
}

TEST_F(CornerCoach, what_cost_a_few_hundredths_is_no_lesson_for_the_next_visit) {
    // 4 m at half speed cost 0.08 s a lap and 8 m cost 0.16 s. The limit for a lesson lies between
    // them.
    for (const auto& [slow_m, lessons] : {std::pair{4.0, 0}, {8.0, 1}}) {
        begin();
        for (int lap = 0; lap < 3; ++lap) drive({.brake_m = 580, .slow_m = slow_m});
        leave();
        begin();
        EXPECT_THAT(lines("loop_briefing"), SizeIs(lessons)) << slow_m << log.text();
        leave();
    }
}

TEST_F(CornerCoach, a_gain_is_stored_as_worked) {
    // Still 20 m early on the brake, but only 70 m slow: 1.4 s are lost instead of 2, so Turn 1
    // takes 17.4 s after 18.
    constexpr Lap better{.brake_m = 580, .slow_m = 70};
    begin();
    drive_until_told(better);
    for (int lap = 1; lap < 8; ++lap) drive(better);
    const auto rows = all<std::string, double, double, int>(
        "SELECT outcome, before_mean_s, after_mean_s, after_count FROM coaching_focus_outcomes");
    using testing::DoubleNear;
    // Three passes after the advice settle it. The laps driven beyond them must not add a second
    // row.
    EXPECT_THAT(rows,
                ElementsAre(testing::FieldsAre("worked", DoubleNear(18, 0.03), DoubleNear(17.4, 0.03), 3)));
    const auto told = lines("loop_action");
    // Advice may be repeated, but not in the same words twice in a row.
    for (std::size_t i = 1; i < told.size(); ++i) EXPECT_NE(told[i].text, told[i - 1].text);
    EXPECT_THAT(lines("loop_why"), Not(IsEmpty()));
}

TEST_F(CornerCoach, says_what_to_do_before_it_says_why) {
    begin();
    drive_until_told(early_lap);
    for (int lap = 0; lap < 3; ++lap) drive(early_lap);
    EXPECT_THAT(lines("loop_why"), Not(IsEmpty())) << log.text();
    // The first line of either kind is looked for, as a reason without advice before it would
    // leave the driver guessing what to do.
    const auto first = std::ranges::find_if(
        heard, [](const Heard& line) { return line.is("loop_action") || line.is("loop_why"); });
    EXPECT_TRUE(first->is("loop_action"));
}

TEST_F(CornerCoach, a_driver_who_obeys_is_not_told_again) {
    begin();
    drive_until_told(best_lap);
    drive(best_lap);
    // Two passes since the advice are not enough to judge it. The third one, closed by the first
    // metres of the next lap, is.
    EXPECT_THAT(outcomes(), IsEmpty());
    drive(best_lap);
    drive(best_lap, 100);
    EXPECT_THAT(outcomes(), ElementsAre("worked"));
    ASSERT_THAT(lines("loop_action"), SizeIs(1));
    // The best lap brakes at 600 m and he braked at 580, so about 20 meters are to be heard.
    EXPECT_THAT(lines("loop_action")[0].text, HasPattern("Turn 1: .*2[0-5] meters"));
}

TEST_F(CornerCoach, a_better_pass_is_told_before_the_next_corner) {
    begin();
    for (int lap = 0; lap < 3; ++lap) drive(early_lap);
    // Turn 2 is entered at 2000 m. The praise for Turn 1 has to be out by then, or it would fall
    // into the next corner.
    drive(best_lap, 2000);
    ASSERT_THAT(lines("loop_feedback"), SizeIs(1));
    EXPECT_THAT(lines("loop_feedback")[0].text, HasPattern("Turn 1: .*second.*\\. You"));
}

TEST_F(CornerCoach, who_asks_for_it_hears_of_every_corner) {
    // Level 2 is needed beside the two switches: with it, even a lap without a mistake gets a call
    // for each corner.
    config->coaching.coach_every_corner = config->coaching.gear_call_every_corner = true;
    config->coaching.levels["2"].enabled = true;
    begin();
    drive(best_lap);
    std::vector<std::string> corners;
    for (const Heard& line : lines("loop_action")) corners.push_back(line.corner);
    EXPECT_THAT(corners, ElementsAre("Turn 1", "Turn 2", "Turn 3")) << "the gear";

    for (int lap = 0; lap < 2; ++lap) drive(early_lap);
    drive(best_lap);
    // The first good lap after the early ones has its own feedback, which is dropped here. The
    // second one is no gain any more, and its feedback says that the gain was held.
    heard.clear();
    drive(best_lap);
    ASSERT_THAT(lines("loop_feedback"), SizeIs(1)) << log.text();
    EXPECT_EQ(lines("loop_feedback")[0].cause(), "held");
}

TEST_F(CornerCoach, a_level_that_is_off_silences_a_lesson_and_a_topic_ends_it) {
    // Swaps in new settings and drives one early lap under them, with nothing left in `heard` from
    // before.
    const auto change = [&](bool level, bool topic) {
        config = std::make_shared<settings::Config>(*config);
        config->coaching.levels["1"].enabled = level;
        config->coaching.levels["1"].categories["brake_analysis"] = topic;
        heard.clear();
        drive(early_lap);
    };
    begin();
    drive_until_told(early_lap);
    // Topic and level are both off. The level comes first: the lesson falls silent but stays open,
    // and it goes on as soon as both are back.
    change(false, false);
    EXPECT_THAT(lines("loop_action"), IsEmpty());
    EXPECT_THAT(outcomes(), IsEmpty());
    change(true, true);
    EXPECT_THAT(lines("loop_action"), SizeIs(1)) << log.text();
    // Now the topic alone is off under a level that is on, and this closes the lesson as dropped.
    change(true, false);
    drive(early_lap, 100);
    EXPECT_THAT(outcomes(), ElementsAre("dropped"));
}

TEST_F(CornerCoach, a_qualifying_lap_is_told_of_when_it_is_over) {
    begin(telemetry::session_type::qualifying);
    for (int lap = 0; lap < 3; ++lap) drive(early_lap);
    drive(best_lap);
    // The lap is over for the car, but no frame of the next one is out yet. The summary is due
    // within the first 1000 m of that lap.
    EXPECT_THAT(lines("loop_quali"), IsEmpty());
    drive(best_lap, 1000);
    EXPECT_THAT(lines("loop_quali_summary"), SizeIs(1)) << log.text();
    EXPECT_THAT(lines("loop_feedback"), IsEmpty());
}

TEST_F(CornerCoach, on_a_qualifying_lap_each_advice_is_told_once_and_only_when_it_matters) {
    begin(telemetry::session_type::qualifying);
    // 5 m at half speed cost 0.1 s, too little to disturb a qualifying lap. The 2 s of the early
    // laps are worth one line, and the second and third lap bring no repetition.
    for (int lap = 0; lap < 6; ++lap) drive({.brake_m = 580, .slow_m = 5});
    EXPECT_THAT(lines("loop_action"), IsEmpty()) << "for a tenth";
    for (int lap = 0; lap < 3; ++lap) drive(early_lap);
    EXPECT_THAT(lines("loop_action"), SizeIs(1)) << log.text();
}

TEST_F(CornerCoach, a_race_lap_is_summed_up_at_the_line_but_not_twice_running_for_one_corner) {
    begin(telemetry::session_type::race);
    // The car brakes where it should, so the rolling is what is left to advise on.
    for (int lap = 0; lap < 4; ++lap) drive({.slow_m = 100, .rolls_m = 30});
    EXPECT_THAT(lines("loop_action"), Not(IsEmpty())) << log.text();
    heard.clear();
    // `told` counts from the clear() above: a summary after the first lap, none after the second
    // because it would name the same corner again, and another after the third. Each lap is 12 m
    // less slow, which makes it 0.12 s quicker than the one before.
    for (const auto& [slow_m, told] : {std::pair(94, 1U), std::pair(88, 1U), std::pair(82, 2U)}) {
        const Lap lap{.slow_m = static_cast<double>(slow_m), .rolls_m = 30};
        drive(lap, 200);
        // Done at 200 m, before Turn 1 is reached, so that the lap's result is left for the
        // summary at the line.
        queue.with(
            [](coaching::MessageQueue& q) {  // had the line been heard, the result would follow at once
                q.segment_loop.memory.refused[1] = {q.segment_loop.lap_epoch, "no voice"};
            });
        drive(lap);
        drive(lap, 150);
        EXPECT_THAT(lines("loop_summary"), SizeIs(told)) << log.text();
    }
}

TEST_F(CornerCoach, a_race_is_no_lesson) {
    begin(telemetry::session_type::race);
    // The rolling costs no lap time here; throttle and reported speed give it away.
    for (int lap = 0; lap < 12; ++lap) drive({.rolls_m = 30});
    const auto told = lines("loop_action");
    ASSERT_THAT(told, SizeIs(3)) << log.text();
    // The pause grows from two laps to four, so a mistake that goes on for twelve laps is told
    // three times and not on each lap.
    EXPECT_EQ(told[1].lap - told[0].lap, 2);
    EXPECT_EQ(told[2].lap - told[1].lap, 4);
}

TEST_F(CornerCoach, in_a_race_one_mistake_in_two_corners_is_told_once) {
    begin(telemetry::session_type::race);
    // The same fault in Turn 2 as well, and twice as long. The count stays that of the test above,
    // since both corners share one piece of advice.
    for (int lap = 0; lap < 12; ++lap) drive({.rolls_m = 30, .rolls_twice = true});
    EXPECT_THAT(lines("loop_action"), SizeIs(3)) << log.text();
}

TEST_F(CornerCoach, in_a_race_nobody_hears_of_the_first_corner_who_may_turn_into_the_pits) {
    constexpr double entry_m = 3900;
    // Braking from 300 m leaves 6 s between the line and the brake, so advice for Turn 1 is
    // pressed to begin before the line.
    constexpr Lap early_and_rolls{.brake_m = 300, .rolls_m = 30};
    begin(telemetry::session_type::race);
    drive(early_and_rolls, entry_m);
    // The last 100 m of this lap are driven in the pit lane, which places the pit entry at 3900 m
    // for the laps that follow.
    frame.is_in_pit_lane = true;
    drive(early_and_rolls);
    frame.is_in_pit_lane = false;
    for (int lap = 0; lap < 6; ++lap) drive(early_and_rolls);
    ASSERT_THAT(lines("loop_action"), Not(IsEmpty())) << log.text();
    // What is allowed is the stretch behind the pit entry and the one before the brake, together
    // 400 m or 8 s.
    for (const Heard& line : lines("loop_action"))
        EXPECT_TRUE(line.distance > entry_m || line.distance < 300) << line.distance;
}

TEST_F(CornerCoach, nothing_is_to_be_learned_on_the_way_home) {
    config->coaching.coach_every_corner = config->coaching.gear_call_every_corner = true;
    config->coaching.levels["2"].enabled = true;
    begin();
    drive(best_lap);
    EXPECT_THAT(lines("loop_action"), SizeIs(3));
    // At 42.5 m/s it takes a while until the lap shows as a slow one. What is said on these first
    // 1000 m is not judged; from there on there must be silence.
    drive({.pace = 0.85}, 1000);
    heard.clear();
    drive({.pace = 0.85}, 3900);
    EXPECT_THAT(lines("loop_"), IsEmpty());
}

TEST_F(CornerCoach, who_does_not_choose_his_gears_hears_of_none) {
    config->coaching.coach_every_corner = config->coaching.gear_call_every_corner = true;
    config->coaching.levels["2"].enabled = true;
    begin();
    // Set after begin(), so calls prepared before may still be heard on the first lap. The second
    // one is judged.
    frame.shifts_itself = true;
    drive(best_lap);
    heard.clear();
    drive(best_lap);
    EXPECT_THAT(lines("loop_action"), IsEmpty());
}

TEST_F(CornerCoach, behind_the_flag_nothing_is_left_to_be_done_better) {
    begin(telemetry::session_type::race);
    // begin() has driven lap 1, so three more laps finish the race and the frame then shows lap 5.
    // Advice for Turn 1 would have been due before 600 m.
    frame.session.total_race_laps = 4;
    for (int lap = 0; lap < 3; ++lap) drive({.rolls_m = 30});  // behind the first one
    EXPECT_EQ(frame.lap_number, 5);
    drive({.rolls_m = 30}, 600);
    EXPECT_THAT(lines("loop_action"), IsEmpty()) << log.text();
}

TEST_F(CornerCoach, an_invalid_lap_does_not_end_the_lesson) {
    begin();
    drive_until_told(early_lap);
    frame.is_valid_lap = false;
    // The whole lap is invalid. Turn 1 must still be spoken of before the car gets there on the
    // next one, where the drive ends at 700 m.
    drive(early_lap);
    frame.is_valid_lap = true;
    heard.clear();
    drive(early_lap, 700);
    EXPECT_THAT(lines("loop_action"), SizeIs(1)) << log.text();
}

TEST_F(CornerCoach, who_always_runs_wide_in_one_corner_hears_of_the_others) {
    begin();
    // Rolls 100 m in Turn 1 and 200 m in Turn 2, so both have something to say.
    const Lap lap{.rolls_m = 100, .rolls_twice = true};
    for (int i = 0; i < 5; ++i) {
        drive(lap, 700);
        // Invalid from the apex of Turn 1 to the line, lap after lap. Turn 2 is then passed on
        // laps already lost and has to be coached all the same, while Turn 1, where they were
        // lost, stays out of it.
        frame.is_valid_lap = false;
        drive(lap);
        frame.is_valid_lap = true;
    }
    ASSERT_THAT(lines("loop_action"), Not(IsEmpty())) << log.text();
    for (const Heard& line : lines("loop_action")) EXPECT_NE(line.corner, "Turn 1");
}

TEST_F(CornerCoach, a_cut_is_no_merit_in_the_next_corner) {
    begin();
    for (int lap = 0; lap < 2; ++lap) drive(early_lap);
    // The lap is lost at the apex of the last corner, just before the line. The good pass of Turn
    // 1 that follows would earn feedback after clean laps, but not with the cut before it.
    drive(early_lap, 3400);
    frame.is_valid_lap = false;
    drive(early_lap);
    frame.is_valid_lap = true;
    drive(best_lap, 2000);
    EXPECT_THAT(lines("loop_feedback"), IsEmpty()) << log.text();
}

TEST_F(CornerCoach, a_lost_lap_leaves_no_best_copy) {
    begin();
    drive(best_lap, 700);
    frame.is_valid_lap = false;
    // Turns 2 and 3 are passed at 55 m/s on a lap that does not count. Had these passes become the
    // best copies, the clean lap at 50 m/s would show a loss in both.
    drive({.pace = 1.1});
    frame.is_valid_lap = true;
    drive(best_lap);
    drive(best_lap, 100);
    const auto laps = logged("count=4");
    // The lost lap is timed as well, so the clean one is the second entry.
    ASSERT_THAT(laps, SizeIs(2)) << log.text();
    for (const char* corner : {"Turn 2", "Turn 3"})
        EXPECT_NEAR(figure(laps[1], "delta=", laps[1].find(corner)), 0, 0.03) << corner;
}

TEST_F(CornerCoach, a_lap_into_the_pits_teaches_nothing) {
    begin();
    drive(best_lap);
    drive(early_lap, 3700);
    // From 3700 m over the line and 100 m into the next lap. Turn 1 was passed 2 s too slowly on
    // the way in, yet neither a line nor a row may come of it.
    frame.is_in_pit_lane = true;
    drive(early_lap);
    drive(early_lap, 100);
    frame.is_in_pit_lane = false;
    heard.clear();
    for (int lap = 0; lap < 2; ++lap) drive(best_lap);
    EXPECT_THAT(lines("loop_"), IsEmpty());
    leave();
    EXPECT_THAT(outcomes(), IsEmpty());
    EXPECT_THAT(all<int>("SELECT segment FROM coaching_session_cause_losses"), IsEmpty());
}

// He cools his tires. That shows only on the second straight, with a corner judged already.
TEST_F(CornerCoach, an_easy_lap_teaches_nothing) {
    begin();
    drive(best_lap);
    // All the mistakes at once, at 40 m/s. What Turn 1 seemed to show has to be dropped when the
    // rest of the lap turns out to be slow as well.
    drive({.brake_m = 580, .slow_m = 100, .rolls_m = 30, .pace = 0.8});
    for (int lap = 0; lap < 2; ++lap) drive(best_lap);
    EXPECT_THAT(lines("loop_"), IsEmpty()) << log.text();
    leave();
    EXPECT_THAT(outcomes(), IsEmpty());
}

TEST_F(CornerCoach, behind_the_safety_car_everybody_takes_it_easy) {
    begin(telemetry::session_type::race);
    drive(best_lap);
    frame.session.safety_car_status = telemetry::safety_car::full;
    // 30 m/s and rolling in Turn 1, which on a free lap of a race would bring advice.
    for (int lap = 0; lap < 4; ++lap) drive({.rolls_m = 30, .pace = 0.6});
    frame.session.safety_car_status = telemetry::safety_car::none;
    drive(best_lap);
    EXPECT_THAT(lines("loop_"), IsEmpty()) << log.text();
    leave();
    EXPECT_THAT(outcomes(), IsEmpty());
}

TEST_F(CornerCoach, behind_a_slower_car_nothing_is_the_drivers_fault) {
    begin();
    // 2 s lost and 20 m early, enough for advice on a free road. The car 25 m ahead is what
    // excuses it.
    for (int lap = 0; lap < 3; ++lap) follow(early_lap);
    EXPECT_THAT(lines("loop_action"), IsEmpty());
    leave();
    EXPECT_THAT(outcomes(), IsEmpty());
}

TEST_F(CornerCoach, a_pass_behind_a_slower_car_is_no_try) {
    begin();
    // Stops at 570 m of the lap on which the advice was heard, so the pass that answers it is
    // still ahead and is driven behind the other car.
    for (int lap = 0; lap < 4 && lines("loop_action").empty(); ++lap) {
        drive(early_lap);
        drive(early_lap, 570);
    }
    ASSERT_THAT(lines("loop_action"), SizeIs(1));
    follow(early_lap);
    // leave() would drive on towards Turn 1 and might bring the advice again, so the connection
    // ends at the line.
    disconnect();  // before he is told again
    EXPECT_THAT(all<std::int64_t>("SELECT heard_tries FROM coaching_focus_outcomes"), ElementsAre(0));
}

// Who heard all of it once more would brake that much too late.
TEST_F(CornerCoach, asks_only_for_what_is_left_after_a_pass_that_does_not_count) {
    // Has him told once, lets one pass follow that does not count, and returns what he is told
    // before the pass after it, or nothing. The pass is spoiled by a car ahead if `is_valid`, else
    // by the invalid lap.
    const auto asked_after = [&](double brake_m, bool is_valid) -> std::string {
        begin();
        for (int i = 0; i < 4 && lines("loop_action").empty(); ++i) {
            drive(early_lap);
            drive(early_lap, 570);
        }
        EXPECT_THAT(lines("loop_action"), SizeIs(1)) << log.text();
        const Lap lap{.brake_m = brake_m, .slow_m = 100};
        frame.is_valid_lap = is_valid;
        is_valid ? follow(lap) : drive(lap);
        frame.is_valid_lap = true;
        // Clears the road, since follow() leaves the other car in the frame and traffic would
        // silence the advice.
        frame.opponents = {};
        heard.clear();
        drive(lap, 700);
        const std::vector<Heard> told = lines("loop_action");
        leave();
        return told.empty() ? "" : told[0].text;
    };
    EXPECT_EQ(asked_after(600, true), "");
    EXPECT_EQ(asked_after(600, false), "");
    // Of the 20 m between 580 and 600 he has found 8, so 12 are left to ask for. Without any
    // change it is the full 20 again.
    EXPECT_THAT(asked_after(588, true), HasPattern("1[12] meters"));
    EXPECT_THAT(asked_after(580, true), HasPattern("(19|20) meters"));
}

TEST_F(CornerCoach, a_shower_interrupts_the_lesson) {
    begin();
    drive_until_told(early_lap);
    for (int lap = 0; lap < 3; ++lap) drive(early_lap);
    heard.clear();
    // Set in the frame itself: `rain` is read only when the car goes out.
    frame.session.rain_level = 0.5F;
    for (int lap = 0; lap < 2; ++lap) drive(early_lap);
    EXPECT_THAT(lines("loop_"), IsEmpty()) << "what a dry lap can do is no advice in the rain";
    frame.session.rain_level = 0;
    for (int lap = 0; lap < 4; ++lap) drive(early_lap);
    EXPECT_THAT(lines("loop_action"), Not(IsEmpty())) << log.text();
    // The lesson is still open after the rain, neither judged by the wet laps nor dropped.
    EXPECT_THAT(outcomes(), IsEmpty());
}

TEST_F(CornerCoach, the_lesson_goes_on_after_a_flashback) {
    begin();
    // From 3000 m the jump of 8 s ends at 2600 m of the same lap. From 300 m it ends at 3900 m of
    // the lap before.
    for (const double mistake_m : {3000, 3000, 300, 300}) {
        drive(early_lap, mistake_m);
        take_back(8);  // also over the line
        // True when the jump went over the line: the rest of that lap comes first, so that each
        // round ends with a lap driven to its end.
        if (metres > mistake_m) drive(early_lap);
        drive(early_lap);
    }
    EXPECT_THAT(lines("loop_action"), SizeIs(testing::Ge(3U))) << log.text();
    EXPECT_THAT(outcomes(), IsEmpty()) << "it is still open";
}

TEST_F(CornerCoach, no_line_is_empty_when_only_the_last_words_would_fit) {
    begin();
    for (int i = 0; i < 4; ++i) {
        drive(early_lap);
        drive(early_lap, 550);
        // 12 s are 600 m, so the car is back at 3950 m, 50 m before the line, and meets the
        // approach to Turn 1 a second time.
        take_back(12);
        drive(early_lap);
        drive(early_lap);
    }
    for (const Heard& line : lines("loop_")) EXPECT_THAT(line.text, Not(IsEmpty())) << "on lap " << line.lap;
}

TEST_F(CornerCoach, what_a_flashback_took_back_was_no_mistake) {
    begin();
    for (int lap = 0; lap < 3; ++lap) {
        drive(early_lap, 1500);
        // 1500 m took 32 s with the slow stretch. 23 s less leave 9 s, which is 450 m: before the
        // brake, so the mistake is undone and the lap goes on as a best one.
        take_back(23, 2);
        drive(best_lap);
    }
    EXPECT_THAT(lines("loop_"), IsEmpty()) << log.text();
    leave();
    EXPECT_THAT(all<double>("SELECT measured_loss_s FROM coaching_session_cause_losses"),
                testing::Each(testing::Lt(0.1)));
}

TEST_F(CornerCoach, another_lap_stands_in_for_a_best_one_with_a_gap) {
    // Keeps begin() from storing its own best lap, so the three laps below are the only full ones
    // to choose from.
    ++ticks;
    store_laps({best_lap, {.slow_m = 25}, slow_lap});
    // The out lap covers 2500 m in 50 s and is left out by the limit of 79 s. The others take 80,
    // 80.5 and 82 s, so the ids come fastest first.
    const auto ids = all<std::int64_t>("SELECT lap_id FROM laps WHERE lap_time > 79 ORDER BY lap_time");
    ASSERT_THAT(ids, SizeIs(3));
    // 60 m of samples are gone from the fastest lap while its row stays. It is still the one
    // requested, but the second fastest has to serve.
    ASSERT_TRUE(samples.lock()->run(
        "DELETE FROM telemetry_samples WHERE lap_id = ?1 AND distance BETWEEN 1200 AND 1260", ids[0]));
    begin();
    EXPECT_THAT(logged(fmt::format("[SEGMENTS] reference={} requested={}", ids[1], ids[0])), SizeIs(1))
        << log.text();
}

TEST_F(CornerCoach, a_lap_with_a_hole_is_not_timed_and_the_next_is) {
    begin();
    // This is lap 2, as begin() drove lap 1. For 1.2 s there are no frames, so the lap cannot be
    // timed, and lap 3 must not suffer from it.
    drive({.hole_m = 60});
    drive(slow_lap);
    drive(best_lap, 100);
    EXPECT_THAT(logged("lap=2 unavailable: incomplete distance/time coverage or unavailable geometry"),
                SizeIs(1));
    EXPECT_THAT(logged("[SEGMENTS] lap=3 reference="), SizeIs(1)) << log.text();
}

TEST_F(CornerCoach, rows_wait_for_a_busy_store_and_go_with_their_session) {
    begin();
    drive(early_lap, 3800);
    {
        // Held by the thread that ticks the loop: a loop that waited for the store here would wait
        // for ever. The lap ends meanwhile, and its row is written on the metres driven after the
        // lock is released.
        const auto held = store.lock();
        drive(early_lap);
        drive(early_lap, 300);
    }
    drive(early_lap, 400);
    EXPECT_THAT(all<int>("SELECT pass_count FROM coaching_session_cause_losses"), ElementsAre(1));

    const std::int64_t session = rows.session.get().value();
    ASSERT_TRUE(database::delete_session(*store.lock(), session));
    // Deleting the rows is not enough. The running program has to hear of it, or it would write
    // new rows for a session that is gone. Timing goes on regardless, up to lap 4.
    rows.deleted_sessions.lock()->push_back(session);
    drive(best_lap);
    drive(best_lap);
    leave();
    EXPECT_THAT(outcomes(), IsEmpty());
    EXPECT_THAT(all<int>("SELECT segment FROM coaching_session_cause_losses"), IsEmpty());
    EXPECT_THAT(logged("focus event for deleted session"), Not(IsEmpty()));
    EXPECT_THAT(logged("[SEGMENTS] lap=4 reference="), SizeIs(1));
}

TEST_F(CornerCoach, nobody_is_held_against_a_deleted_lap) {
    begin();
    for (int lap = 0; lap < 3; ++lap) drive(early_lap);
    drive(early_lap, 3000);
    ASSERT_THAT(logged("[SEGMENTS] lap=4 reference="), SizeIs(1)) << log.text();
    EXPECT_NEAR(figure(logged("[SEGMENTS] lap=4 reference=")[0], "sum="), 2, 0.1);

    const std::int64_t friends = 1;  // the session with the best lap
    // The reference goes while lap 5 is at 3000 m. That lap is then held against one of his own
    // equally slow laps, so the sum falls from 2 s to 0.
    ASSERT_TRUE(database::delete_session(*store.lock(), friends));
    rows.deleted_sessions.lock()->push_back(friends);
    drive(early_lap);
    drive(early_lap, 300);
    ASSERT_THAT(logged("[SEGMENTS] lap=5 reference="), SizeIs(1))
        << "the lap that was under way is timed, too";
    EXPECT_NEAR(figure(logged("[SEGMENTS] lap=5 reference=")[0], "sum="), 0, 0.1);
}

TEST_F(CornerCoach, rows_wait_for_another_program) {
    begin();
    drive(early_lap);
    drive(early_lap, 3800);
    {
        auto other = database::Connection::open(store.lock()->files().main, {}).value();
        // An open write transaction on a second connection: reading still works, as the check
        // below needs, but nothing can be stored. The lap's loss and the end of the session both
        // have to wait.
        const auto writing = other.begin_writing().value();
        drive(early_lap);
        drive(early_lap, 300);
        frame.timestamp = lap_s = 0;  // the session is started again
        frame.lap_number = 1;
        drive(early_lap, 400);
        EXPECT_THAT(outcomes(), IsEmpty());
    }
    // One tick after the other connection is closed is enough to store both.
    tick();
    EXPECT_THAT(all<int>("SELECT pass_count FROM coaching_session_cause_losses"), ElementsAre(2));
    EXPECT_THAT(outcomes(), ElementsAre("open_at_session_end"));
}

TEST_F(CornerCoach, a_game_without_sectors_has_a_reference_lap_all_the_same) {
    // Set before begin(), so the stored best lap comes from a game without sectors, too.
    played = names::GameKind::Forza;
    begin();
    drive(slow_lap);
    drive(best_lap, 100);
    EXPECT_THAT(logged("[SEGMENTS] lap=2 reference="), SizeIs(1)) << log.text();
}

TEST_F(CornerCoach, the_end_of_the_program_stores_the_open_focus) {
    begin();
    drive(early_lap);
    drive(early_lap, 2500);
    constexpr std::chrono::minutes patience(1);
    // Closing runs beside the loop, which is ticked until it is done. Without launch::async the
    // work might be deferred until get(); the wait would then never report it as ready.
    auto closing = std::async(std::launch::async,
                              [&] { return step.close_practice(patience) && focus_writer.drain(patience); });
    while (closing.wait_for(std::chrono::seconds(0)) != std::future_status::ready) tick();
    EXPECT_TRUE(closing.get());
    EXPECT_THAT(outcomes(), ElementsAre("open_at_session_end"));
}

TEST_F(CornerCoach, a_restart_in_mid_lap_stores_the_open_focus) {
    begin();
    drive(early_lap);
    drive(early_lap, 2500);
    // Clock and lap number start again while the car is on its way. That alone has to end the
    // session and store its open focus, without a disconnect.
    frame.timestamp = lap_s = 0;
    frame.lap_number = 1;
    metres = 3000;
    drive(best_lap);
    EXPECT_THAT(outcomes(), ElementsAre("open_at_session_end"));
    // The old session had a lap 2 as well; from here the log shows only that of the new one.
    seen = log.text().size();
    drive(best_lap);
    drive(best_lap, 100);
    EXPECT_THAT(logged("[SEGMENTS] lap=2 reference="), SizeIs(1)) << log.text();
}

}
