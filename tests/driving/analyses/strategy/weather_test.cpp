/*
 * Puts weather, grip and track temperature before the analyses that speak of them and compares the
 * keys they return with what is expected. Some analyses tell of changes and need a first look to
 * compare with; the strategy weighs the time lost on the wrong tyres against that of a stop, with
 * a forecast that is stepped before it is asked. All share one session and one clock, so a pause
 * between two calls is part of the test. A simulated race at the end adds up whether following the
 * advice to change to slicks pays.
 */
#include "driving/analyses/strategy/track_condition.h"
#include "driving/analyses/strategy/track_temperature.h"
#include "driving/analyses/strategy/weather_changes.h"
#include "driving/analyses/strategy/weather_strategy.h"
#include "driving/driving_snapshot.h"
#include "driving/tick_maker.h"
#include "telemetry/frame/session_codes.h"

#include <gmock/gmock.h>

using namespace driving;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Not a test itself, so that a simulated race can be created as a plain local object, several
// times within one test.
struct Sky : TickMaker {
    // Another name for the session within the frame, so writing to it changes what the analyses
    // see. A copied Sky would still refer to the frame of the one it was copied from.
    telemetry::SessionContext& session = frame.session;
    // Carries what it has seen from one step to the next. Tests that go through unrelated skies
    // set it back in between.
    RainForecast forecast;

    // The forecast has to be stepped first, as the strategy reads its result from the tick; a test
    // that calls hear() alone leaves tick.rain as it was.
    std::vector<std::string> hear_strategy(WeatherStrategy& strategy) {
        tick.rain = forecast.step(session, tick.now);
        return hear(strategy);
    }
};
struct Weather : testing::Test, Sky {};

TEST_F(Weather, rain_is_told_when_it_begins_and_when_it_has_gone) {
    WeatherChanges weather;
    const auto rain = [&](float level) {
        session.rain_level = level;
        return hear(weather);
    };
    EXPECT_THAT(rain(0.15F), IsEmpty());
    EXPECT_THAT(rain(0.25F), ElementsAre("weather.rain_start_light"));
    // The rain is heavy already, but the last line is too recent. After 31 s the same level is
    // told.
    EXPECT_THAT(rain(0.7F), IsEmpty());
    wait(31);
    EXPECT_THAT(rain(0.7F), ElementsAre("weather.rain_start_heavy"));
    wait(31);
    EXPECT_THAT(rain(0.05F), ElementsAre("weather.rain_stop"));
    wait(31);
    // Rain that is heavy at once after a dry spell skips the light stage.
    EXPECT_THAT(rain(0.65F), ElementsAre("weather.rain_start_heavy"));
}

TEST_F(Weather, a_shower_that_comes_and_goes_slowly_is_told_step_by_step) {
    WeatherChanges weather;
    std::vector<std::string> heard;
    // Rain and wetness rise together from 0 to 0.9 in 300 s and fall back as slowly. Passing each
    // threshold this slowly must bring one line and no flicker between two states.
    for (int second = -300; second <= 300; ++second, wait(1)) {
        session.rain_level = session.wetness = 0.9F - 0.003F * static_cast<float>(std::abs(second));
        for (const std::string& key : hear(weather)) heard.push_back(key);
    }
    EXPECT_THAT(heard, ElementsAre("weather.rain_start_light", "weather.rain_start_heavy",
                                   "weather.track_wet", "weather.track_drying", "weather.rain_stop"));
}

TEST_F(Weather, is_no_news_when_nobody_could_be_told_for_a_minute) {
    WeatherChanges weather;
    session.wetness = 0;
    // The dry road has to be seen first, or the wet one would be taken for the state at the start
    // and not for a change.
    ask(weather);
    session.wetness = 0.8F;
    // The asks come 0, 31, 62 and 93 s after the change. ask() leaves the line unheard, so it is
    // offered again, but past the minute it is dropped.
    for (const std::size_t lines : {1U, 1U, 0U, 0U}) {
        EXPECT_EQ(ask(weather).size(), lines);
        wait(31);
    }
}

TEST_F(Weather, a_race_that_begins_in_the_rain_is_no_change) {
    WeatherChanges weather;
    session.rain_level = session.wetness = 0.8F;
    EXPECT_THAT(ask(weather), IsEmpty());
    // The wet start was taken in silently as what to compare with, so drying can be told without
    // any line about rain before it.
    session.wetness = 0.2F;
    EXPECT_THAT(ask(weather), ElementsAre("weather.track_drying"));
}

TEST_F(Weather, is_told_on_the_first_lap_of_a_race_too) {
    tick.phase = telemetry::LapPhase::OutLap;
    // Neither the out lap nor the disabled analyses may keep weather from a driver who is in a
    // race.
    tick.analysis_enabled = false;
    EXPECT_FALSE(WeatherChanges::matters(tick));
    tick.race = true;
    EXPECT_TRUE(WeatherChanges::matters(tick));
}

TEST_F(Weather, only_a_lasting_change_of_grip_is_told) {
    TrackCondition condition;
    // Asks first and waits afterwards, so the seconds given here count towards the next call.
    const auto after = [&](double seconds, std::int32_t grip) {
        session.track_grip = grip;
        const auto keys = ask(condition);
        wait(seconds);
        return keys;
    };
    constexpr std::int32_t green = 0, optimum = 2, greasy = 3, wet = 5;
    EXPECT_THAT(after(40, green), ElementsAre("trackcond.start_green"));
    EXPECT_THAT(after(10, optimum), IsEmpty());
    EXPECT_THAT(after(40, optimum), ElementsAre("trackcond.trans_optimum"));
    // Greasy is seen for 9 s, then optimum returns. The next greasy reading starts a new count, or
    // the 18 s since the first one would already be enough.
    EXPECT_THAT(after(9, greasy), IsEmpty());
    EXPECT_THAT(after(9, optimum), IsEmpty());
    EXPECT_THAT(after(10, greasy), IsEmpty());  // counts from the start again
    EXPECT_THAT(after(1, greasy), ElementsAre("trackcond.trans_greasy_onset"));
    EXPECT_THAT(after(10, wet), IsEmpty());
    EXPECT_THAT(after(40, wet), IsEmpty());  // of rain others speak
}

TEST_F(Weather, track_temperature_counts_when_it_is_not_right_or_has_changed) {
    TrackTemperature temperature;
    // More than a minute lies between two readings, so a silent one is due to the temperature and
    // not to a recent line.
    const auto at = [&](std::uint8_t degrees) {
        session.track_temp = degrees;
        const auto keys = ask(temperature);
        wait(61);
        return keys;
    };
    // The first reading is silent as it is neither too cold nor too warm, and 4 degrees more are
    // no change worth telling.
    EXPECT_THAT(at(25), IsEmpty());
    EXPECT_THAT(at(29), IsEmpty());
    EXPECT_THAT(at(31), ElementsAre("tracktemp.warm"));
    EXPECT_THAT(at(24), ElementsAre("tracktemp.optimal"));
    EXPECT_THAT(at(12), ElementsAre("tracktemp.cold"));
}

// With the usual figures: a stop costs 50 s, slicks in the wet 8 s a lap, wets in the dry 3 s,
// and 6 s once they are worn
TEST_F(Weather, a_stop_for_other_tyres_must_pay_until_the_flag) {
    tick.race = true;
    struct Case {
        std::string_view now;
        float laps_left;
        bool on_wets;
        std::string_view advice;
    };
    // Seven laps at 8 s are 56 s and pay for a stop of 50, six are 48 and do not. On wets in the
    // dry 17 laps at 3 s make 51 and 16 make 48, and at 6 s for worn ones 8 laps come to 48 as
    // well.
    constexpr Case cases[] = {
        {"wet", 7, false, "weather.wet_on_drys_pit_now"},
        {"wet", 6, false, ""},
        {"dry", 17, true, "weather.dry_track_on_wets_pit_now"},
        {"dry", 16, true, "weather.dry_track_wets_degrading"},
        {"dry", 8, true, ""},
        {"wet", 1.8F, false, ""},
        {"rain in 30 minutes", 5.5F, false, "weather.rain_30min_session_ending"},
        {"rain in 30 minutes", 7, false, ""},  // it may begin in eleven
        {"drizzle in 10 minutes", 11, false, "weather.light_rain_stay_out"},
        {"storm in 10 minutes", 20, false, "weather.heavy_rain_pit_soon"},
        {"drying", 10, true, "weather.track_drying_pit_soon"},
        {"drying", 7, true, ""},
        {"dry before more rain", 30, true, ""},
        {"pouring on a road that nobody tells of", 7, false, ""},
        {"pouring on such a road, and in 10 minutes", 20, false, ""},
        {"drizzling on such a road, and in 10 minutes", 11, false, ""},
        {"", 17, true, ""},
    };
    for (const Case& now : cases) {
        SCOPED_TRACE(fmt::format("{}, {} laps left", now.now, now.laps_left));
        session = {};
        // Nearly two hours remain by this clock. It must not count, as laps_to_go is what ends the
        // race here.
        session.time_remaining_ms = 7'000'000;  // F1's, in a race over laps
        tick.laps_to_go = now.laps_left;
        if (now.now == "wet") session.wetness = 0.8F;
        // The space after dry matters: it lets in the case with more rain to come and keeps out
        // the one that is drying.
        if (now.now.starts_with("dry ") || now.now == "dry") session.wetness = 0.0F;
        if (now.now == "dry before more rain") session.rain_in_30min = 3;
        if (now.now == "drying") session.wetness = 0.3F;
        if (now.now.starts_with("pouring")) session.rain_level = 0.9F;
        // Stands before the cases that name rain in ten minutes, since those overwrite it. Where
        // it stays 0, the forecast says that none is near.
        session.rain_in_10min = 0;
        if (now.now == "rain in 30 minutes") session.rain_in_30min = 2;
        if (now.now == "drizzle in 10 minutes") session.rain_in_10min = 1;
        if (now.now == "storm in 10 minutes") session.rain_in_10min = 5;
        if (now.now == "pouring on such a road, and in 10 minutes") session.rain_in_10min = 5;
        if (now.now.starts_with("drizzling")) session.rain_level = 0.3F, session.rain_in_10min = 2;
        frame.tyre_compound_name = now.on_wets ? "wet_compound" : "dry_compound";
        // A new strategy and a new forecast for each case, or the advice of the one before could
        // silence this one.
        WeatherStrategy strategy;
        forecast = {};
        const auto keys = hear_strategy(strategy);
        EXPECT_EQ(keys.empty() ? "" : keys.front(), now.advice);
        wait(60);
        EXPECT_THAT(hear_strategy(strategy), IsEmpty());
    }
}

TEST_F(Weather, who_leaves_the_pits_on_the_same_tyres_is_called_in_anew) {
    tick.race = true;
    tick.laps_to_go = 60;
    session.wetness = 0.8F;
    frame.tyre_compound_name = "dry_compound";
    WeatherStrategy strategy;
    // At 100 s a lap this is 1000 s, more than enough for the first call and its two reminders.
    const auto calls_in_ten_laps = [&] {
        std::size_t calls = 0;
        for (int lap = 0; lap < 10; ++lap, wait(100)) calls += hear_strategy(strategy).size();
        return calls;
    };
    EXPECT_EQ(calls_in_ten_laps(), 3U);
    EXPECT_EQ(calls_in_ten_laps(), 0U) << "he knows";
    // A further stop with the compound unchanged is what starts the calls again; road and tyres
    // are the same as before.
    ++tick.own_pits.stops;
    EXPECT_EQ(calls_in_ten_laps(), 3U) << "he may have forgotten to order others";
}

TEST_F(Weather, a_light_shower_that_passes_is_sat_out_on_slicks) {
    tick.race = true;
    tick.laps_to_go = 15;
    // Makes the grip figure stand for the state of the road, as no wetness is given in this test.
    session.track_grip_is_surface = true;
    const auto hear_on = [&](std::int32_t grip, std::int32_t rain, std::int32_t rain_in_30min) {
        session.track_grip = grip;
        session.rain_intensity = rain;
        session.rain_in_10min = 0;
        session.rain_in_30min = rain_in_30min;
        WeatherStrategy strategy;
        forecast = {};
        return hear_strategy(strategy);
    };
    constexpr std::int32_t wet = 5, flooded = 6, light = 2, medium = 3;
    // With 15 laps to go a stop would pay by far. He stays out just because the rain is light, is
    // forecast to end and the road is not flooded; changing any one of the three calls him in.
    EXPECT_THAT(hear_on(wet, light, 0), ElementsAre("weather.light_rain_stay_out"));
    EXPECT_THAT(hear_on(wet, light, light), ElementsAre("weather.wet_on_drys_pit_now"));
    EXPECT_THAT(hear_on(wet, medium, 0), ElementsAre("weather.wet_on_drys_pit_now"));
    EXPECT_THAT(hear_on(flooded, light, 0), ElementsAre("weather.wet_on_drys_pit_now"));
}

TEST_F(Weather, other_tyres_cost_nothing_at_a_stop_that_is_due_anyway) {
    tick.race = true;
    tick.pace = 100;
    tick.laps_driven = 26;
    // Four laps save at most 32 s on wets in the wet and 12 s on slicks in the dry, both less than
    // a stop of 50 s. The calls below therefore come from the stop that is owed.
    tick.laps_to_go = 4;
    session.session_type = telemetry::session_type::race;
    session.session_phase = telemetry::session_phase::running;
    session.total_race_laps = 30;
    const auto hear_now = [&](float wetness, const char* tyres) {
        session.wetness = wetness;
        frame.tyre_compound_name = tyres;
        WeatherStrategy strategy;
        return hear_strategy(strategy);
    };
    EXPECT_THAT(hear_now(0.8F, "dry_compound"), IsEmpty());
    EXPECT_THAT(hear_now(0, "wet_compound"), IsEmpty());
    session.missing_mandatory_pits = 1;
    EXPECT_THAT(hear_now(0.8F, "dry_compound"), ElementsAre("weather.wet_on_drys_pit_now"));
    EXPECT_THAT(hear_now(0, "wet_compound"), ElementsAre("weather.dry_track_on_wets_pit_now"));
    // With 26 laps driven he is on lap 27, and the window is first reached at the end of lap 28. A
    // stop now would not count, so the full 50 s are weighed again.
    session.pit_window_start_lap = 27;
    session.pit_window_end_lap = 30;
    EXPECT_THAT(hear_now(0.8F, "dry_compound"), IsEmpty()) << "now it would be one stop more";
}

TEST_F(Weather, who_can_make_his_mandatory_stop_a_lap_later_waits_for_it_on_the_wrong_tyres) {
    tick.race = true;
    tick.pace = 100;
    tick.laps_to_go = 20;
    session.session_type = telemetry::session_type::race;
    session.session_phase = telemetry::session_phase::running;
    session.missing_mandatory_pits = 1;
    session.pit_window_start_lap = 12;
    session.pit_window_end_lap = 16;
    for (const auto& [wetness, tyres, call] :
         {std::tuple(0.8F, "dry_compound", "weather.wet_on_drys_pit_now"),
          std::tuple(0.0F, "wet_compound", "weather.dry_track_on_wets_pit_now")}) {
        SCOPED_TRACE(tyres);
        session.wetness = wetness;
        frame.tyre_compound_name = tyres;
        // Kept for all three laps, unlike in the tests that make a new one for each question, so
        // that the notice on lap 12 must not hold back the call on lap 13.
        WeatherStrategy strategy;
        const auto hear_on = [&](std::int32_t lap) {
            wait(100);
            frame.lap_number = lap;
            tick.laps_driven = static_cast<float>(lap - 1);
            return hear_strategy(strategy);
        };
        EXPECT_THAT(hear_on(11), ElementsAre(call)) << "too long to wait";
        // The window from lap 12 can be used from lap 13 on, so waiting costs a single lap and
        // spares a second stop. From lap 11 it would be two laps.
        EXPECT_THAT(hear_on(12), ElementsAre("voice.stop_opens"));
        EXPECT_EQ(text(), "The window for your mandatory stop opens on lap 13.");
        EXPECT_THAT(hear_on(13), ElementsAre(call));
    }
}

TEST_F(Weather, who_can_no_longer_come_in_on_this_lap_is_called_in_behind_the_line) {
    tick.race = true;
    tick.pace = 100;
    tick.laps_to_go = 15;
    // The pit entry lies at 0.95 of the lap. At 0.93 it is still ahead but too near to be reached
    // after a call, and at 0.98 it is behind him.
    tick.own_pits.entry = 0.95F * *track.known_length();
    session.wetness = 0.8F;
    frame.tyre_compound_name = "dry_compound";
    const auto hear_at = [&](float place) {
        frame.normalized_position = place;
        // A new one for each place, so that silence comes from the place and not from an earlier
        // call.
        WeatherStrategy strategy;
        return hear_strategy(strategy);
    };
    for (const float place : {0.0F, 0.8F})
        EXPECT_THAT(hear_at(place), ElementsAre("weather.wet_on_drys_pit_now")) << place;
    for (const float place : {0.93F, 0.98F}) EXPECT_THAT(hear_at(place), IsEmpty()) << place;
}

TEST_F(Weather, who_stays_out_on_the_wrong_tyres_is_reminded_twice) {
    WeatherStrategy strategy;
    tick.race = true;
    tick.pace = 120;
    tick.laps_to_go = 30;
    session.wetness = 0.8F;
    std::vector<double> heard;
    const auto drive = [&](double seconds) {
        // The end is worked out once, before waiting moves tick.now on. Steps of 10 s are whole
        // numbers, so the gaps between the calls can be compared exactly.
        for (const double end = tick.now + seconds; tick.now < end; wait(10))
            if (!hear(strategy).empty()) heard.push_back(tick.now);
    };
    const auto is_called_in = [&] {
        DrivingSnapshot shown;
        strategy.publish(tick, shown);
        return !shown.fuel_stop.called_in_for.empty();
    };
    // Nothing is published before the first tick has been heard, though the road is already wet.
    EXPECT_FALSE(is_called_in());
    drive(1800);
    ASSERT_EQ(heard.size(), 3U);
    EXPECT_TRUE(is_called_in()) << "whatever the fuel says";
    EXPECT_EQ(heard[1] - heard[0], 240) << "two laps later";
    EXPECT_EQ(heard[2] - heard[1], 240);
    // The published answer is worked out anew from the laps to go, even when the three spoken
    // calls have been used up.
    for (const auto& [laps, pays] : {std::pair(6.1F, true), {6, false}, {2, false}}) {
        tick.laps_to_go = laps;
        EXPECT_EQ(is_called_in(), pays) << laps << ": from the line on, and not on the way to the pits";
    }
    tick.laps_to_go = 30;
    // On the right tyres the call is withdrawn. Going back to slicks then counts as a new mistake,
    // with its first call within the minute.
    frame.tyre_compound_name = "wet_compound";
    drive(600);
    EXPECT_EQ(heard.size(), 3U);
    EXPECT_FALSE(is_called_in());
    frame.tyre_compound_name = "dry_compound";
    drive(60);
    EXPECT_EQ(heard.size(), 4U) << "other tires, and wrong again";
}

TEST_F(Weather, the_next_rain_is_another_one) {
    WeatherStrategy strategy;
    tick.race = true;
    tick.pace = 120;
    tick.laps_to_go = 30;
    const auto calls_on = [&](float wetness) {
        session.wetness = wetness;
        int calls = 0;
        // In 900 s there is room for a call and its two reminders, which come 240 s apart. The
        // comparison adds 1 when that one line was heard and nothing else.
        for (const double end = tick.now + 900; tick.now < end; wait(10))
            calls += hear_strategy(strategy) == std::vector<std::string>{"weather.wet_on_drys_pit_now"};
        return calls;
    };
    EXPECT_EQ(calls_on(0.8F), 3);
    // The dry spell in between is what makes the second rain a new one; the tyres stay the same
    // throughout.
    EXPECT_EQ(calls_on(0), 0);
    EXPECT_EQ(calls_on(0.8F), 3);
}

TEST_F(Weather, nobody_is_sent_into_a_closed_pit_lane) {
    tick.race = true;
    session.rain_level = 0.8F;
    EXPECT_TRUE(WeatherStrategy::matters(tick));
    // The rain is unchanged, so the closed lane alone makes the strategy step back.
    session.pit_lane = telemetry::PitLaneRule::Closed;
    EXPECT_FALSE(WeatherStrategy::matters(tick));
}

TEST_F(Weather, what_had_no_room_is_told_later) {
    WeatherChanges weather;
    WeatherStrategy strategy;
    tick.race = true;
    tick.laps_to_go = 30;
    session.rain_level = 0;
    EXPECT_THAT(ask(weather), IsEmpty());
    session.rain_level = 0.25F;
    session.rain_in_10min = 5;
    tick.rain = forecast.step(session, tick.now);
    // Both lines are asked for at 0 and 60 s without being heard. A minute is still in time, while
    // the news of a wet road above is gone after 62 s.
    for (int minute = 0; minute < 2; ++minute, wait(60)) {
        EXPECT_THAT(ask(weather), ElementsAre("weather.rain_start_light"));
        EXPECT_THAT(ask(strategy), ElementsAre("weather.heavy_rain_pit_soon"));
    }
}

// Two showers, a race of two hours, and a driver who does what he is told
struct Showers : Sky {
    struct Shower {
        double from, to;  // minutes
        int rain;
    };
    std::vector<Shower> showers;
    double lap_s = 120, lost_s = 0;

    // A shower includes its first minute and not its last, so two that touch never overlap.
    // Outside of them there is no rain.
    [[nodiscard]] int rain_at(double minute) const {
        for (const Shower& shower : showers)
            if (minute >= shower.from && minute < shower.to) return shower.rain;
        return 0;
    }
    // Returns nothing but adds to lost_s: what the wrong tyres cost in each step and 50 s for
    // every stop.
    void drive(double minutes, bool obeys) {
        constexpr double step_s = 10;
        WeatherStrategy strategy;
        tick.race = true;
        tick.pace = static_cast<float>(lap_s);
        // A race that starts in the rain starts on a wet road and on wets, so that no time is lost
        // before the first change.
        float wetness = rain_at(0) > 0 ? 0.8F : 0;
        bool on_wets = wetness > 0, is_called_in = false;
        double lap = 0;
        for (double now = 0; now < minutes * 60; now += step_s, wait(step_s)) {
            session.rain_intensity = rain_at(now / 60);
            // The forecast reads the true weather 10 and 30 minutes ahead. What lies beyond half
            // an hour cannot be known to the strategy.
            session.rain_in_10min = rain_at(now / 60 + 10);
            session.rain_in_30min = rain_at(now / 60 + 30);
            // The road follows the rain slowly: each step closes a 24th of the gap, so most of a
            // change takes several minutes. Rain of 3 leads towards a wetness of 0.75.
            wetness += (static_cast<float>(*session.rain_intensity) / 4 - wetness) / 24;
            session.wetness = wetness;
            tick.laps_to_go = static_cast<float>((minutes * 60 - now) / lap_s);
            frame.tyre_compound_name = on_wets ? "wet_compound" : "dry_compound";
            // What counts as an order is the spoken text, not the key. The mark is kept until the
            // line, as the call may come anywhere on the lap.
            for (const std::string& key : hear_strategy(strategy))
                is_called_in |= texts.translate(key).find("Box now") != std::string::npos;
            const telemetry::Road road = session.road();
            // The cost is given per lap and shared out over the steps: at 100 s a lap each step is
            // a tenth of one, so slicks in the wet lose 0.8 s in it.
            lost_s += step_s / lap_s
                      * (on_wets && road == telemetry::Road::dry    ? 6
                         : !on_wets && road == telemetry::Road::wet ? 8
                                                                    : 0);
            lap += step_s / lap_s;
            if (lap < 1) continue;
            // What is more than a whole lap is carried over, as a lap need not be a whole number
            // of steps.
            lap -= 1;
            // Reading the mark clears it, so a call leads to one stop at most. Who does not obey
            // just refuses to leave his wets; back to them he would go when told.
            if (!std::exchange(is_called_in, false) || (on_wets && !obeys)) continue;
            on_wets = !on_wets;
            lost_s += 50;
        }
    }
};

TEST(WeatherStrategy, whoever_changes_to_slicks_when_told_gains_by_it) {
    for (const double lap_s : {60, 100, 150})
        for (const double dry : {5, 12, 15, 20, 25, 30, 40, 60}) {
            SCOPED_TRACE(fmt::format("{} minutes dry, laps of {} s", dry, lap_s));
            double lost[2];
            for (const bool obeys : {false, true}) {
                Showers race;
                race.lap_s = lap_s;
                // Times are in minutes. The second shower ends after 110 at the latest, within the
                // race of 120.
                race.showers = {{0, 20, 3}, {20 + dry, 50 + dry, 3}};
                race.drive(120, obeys);
                // The flag is the index: 0 is the driver who stays on wets, 1 the one who obeys.
                lost[obeys] = race.lost_s;
            }
            constexpr double unforeseen_s = 20;  // rain in more than half an hour
            EXPECT_LE(lost[1], lost[0] + unforeseen_s);
        }
}

}
