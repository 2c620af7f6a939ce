#include "driving/analyses/laps/wet_pace.h"
#include "driving/analyses/laps/wet_patience.h"
#include "driving/tick_maker.h"

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

struct WetLaps : testing::Test, TickMaker {
    LapResult lap{.session = 1};
    WetPace pace;
    WetPatience patience;

    WetLaps() {
        tick.lap = &lap;
        tick.surface = coaching::TrackSurface::wet;
    }
    void finish(double time, bool is_clean = true) {
        lap.driven.lap_time = time;
        lap.is_clean = is_clean;
    }
    Keys laps(std::initializer_list<double> times) {
        Keys heard;
        for (const double time : times) {
            finish(time);
            for (std::string& key : ask(pace)) heard.push_back(std::move(key));
        }
        return heard;
    }
};

TEST_F(WetLaps, get_faster) {
    EXPECT_EQ(laps({100, 99.5, 99.8, 98.6, 98.4}), Keys{});
    EXPECT_EQ(laps({98.5}), Keys{"wetpace.progress"});
    EXPECT_EQ(text().substr(0, 18), "You've found 1.27s");
    EXPECT_EQ(laps({96, 95, 98}), Keys{"wetpace.progress"}) << "half a second more, three laps later";
}

TEST_F(WetLaps, are_alike) {
    EXPECT_EQ(laps({100, 100.2, 100.8, 100.1, 100}), Keys{"wetpace.consistent"});
    EXPECT_EQ(laps({100, 100, 100, 100}), Keys{});
    EXPECT_EQ(laps({100}), Keys{"wetpace.consistent"});
    tick.surface = coaching::TrackSurface::dry;
    laps({95});
    tick.surface = coaching::TrackSurface::damp;
    EXPECT_EQ(laps({100, 100, 100, 100}), Keys{}) << "a new series";
    EXPECT_EQ(laps({100}), Keys{"wetpace.consistent"});
}

TEST_F(WetLaps, of_a_race_want_patience) {
    tick.race = true;
    tick.standings.player_position = 4;
    std::vector<int> clean, patient;
    for (int i = 1; i <= 20; ++i) {
        finish(100, i != 7);
        for (const std::string& key : ask(patience))
            (key == "wetrace.patience" ? patient : clean).push_back(i);
    }
    EXPECT_EQ(clean, (std::vector{3, 5, 10, 12, 17}));
    EXPECT_EQ(patient, (std::vector{5, 10, 15, 20}));
}

TEST_F(WetLaps, on_slicks_are_not_praised) {
    tick.race = true;
    tick.standings.player_position = 4;
    frame.session.wetness = 0.8F;
    const auto drive_on = [&](const char* tyres, int laps) {
        frame.tyre_compound_name = tyres;
        Keys heard;
        for (finish(100); laps > 0; --laps)
            for (std::string& key : ask(patience)) heard.push_back(std::move(key));
        return heard;
    };
    EXPECT_EQ(drive_on("Dry", 10), Keys{});
    EXPECT_EQ(drive_on("Wet", 3), Keys{"wetpace.clean_streak"}) << "since he has changed them";
}

}
