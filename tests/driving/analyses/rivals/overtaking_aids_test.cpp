/*
 * The calls about DRS, battery and push-to-pass are checked by changing the frame and the tick and
 * then calling later, which lets time pass before it asks. One OvertakingAids object lives through
 * a whole test and remembers what it has told, so the rows of a table are a sequence and can't be
 * reordered. An empty list of keys is as much a result as a call: it shows that a repeat or a
 * useless hint is held back.
 */
#include "driving/analyses/rivals/overtaking_aids.h"

#include "driving/in_a_race.h"

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

struct Aids : testing::Test, InARace {
    OvertakingAids aids;

    Aids() { tick.game = names::GameKind::F1; }
    // The default of 130 seconds is long enough for the calls here to follow one another, so
    // silence comes from the state of the car. A test about repeats passes a shorter time.
    Keys later(double seconds = 130) {
        wait(seconds);
        return drive(aids, OvertakingAids::matter(tick));
    }
};

TEST_F(Aids, drs_is_called_once_for_each_zone) {
    tick.place.ahead = Neighbour{1, 1};
    frame.drs_activation_distance = 100.6F;
    EXPECT_EQ(later(), Keys{"drs.approach_near"});
    frame.drs_activation_distance = 0;
    // The first opening is silent because the approach to that zone was already called. The second
    // had no such warning and gets the attack call. Closing the flap in between is what makes it a
    // new zone.
    for (const Keys& keys : {Keys{}, Keys{"drs.attack"}}) {
        frame.drs_available = true;
        EXPECT_EQ(later(), keys);
        frame.drs_available = false;
        EXPECT_EQ(later(), Keys{});
        EXPECT_EQ(later(), Keys{});
    }
    // The car behind is out of reach at 1.2 and within it at 0.9.
    tick.place = {.behind = Neighbour{2, 1.2F}};
    EXPECT_EQ(later(), Keys{});
    tick.place.behind->gap = 0.9F;
    tick.wet = true;
    EXPECT_EQ(later(), Keys{}) << "nobody may open it";
    tick.wet = false;
    EXPECT_EQ(later(), Keys{"drs.defending"});
    EXPECT_EQ(later(), Keys{});
    // The lap goes up together with the safety car, so the silence covers a new lap too and not
    // just a repeat on the old one.
    ++frame.lap_number;
    frame.session.safety_car_status = telemetry::safety_car::full;
    EXPECT_EQ(later(), Keys{});
}

TEST_F(Aids, the_battery_is_low_and_full_in_turn) {
    frame.hybrid_mode = telemetry::HybridMode::on;
    // Exactly 15 percent is not low yet, 14.9 is. The next 10 is no news, but after the battery
    // has been full the same 10 is told again.
    for (const auto& [percent, keys] : std::vector<std::pair<float, Keys>>{{15, {}},
                                                                           {14.9F, {"drs.ers_low"}},
                                                                           {10, {}},
                                                                           {95, {"drs.ers_full_clear"}},
                                                                           {10, {"drs.ers_low"}}}) {
        frame.ers_store_energy = percent / 100;
        EXPECT_EQ(later(), keys) << percent;
    }
    frame.ers_store_energy = 0.75F;
    frame.hybrid_mode = telemetry::HybridMode::off;
    EXPECT_EQ(later(), Keys{"drs.ers_mode_off"});
    // A new object has not told the mode yet, so the silence below is due to the missing mode and
    // not to the call just made.
    aids = {};
    frame.hybrid_mode = {};
    EXPECT_EQ(later(), Keys{}) << "a game that does not tell it";
}

TEST_F(Aids, what_comes_back_on_every_lap_is_told_once_in_a_while) {
    frame.hybrid_mode = telemetry::HybridMode::on;
    tick.place = {.ahead = Neighbour{1, 0.8F}, .behind = Neighbour{2, 0.8F}};
    Keys heard;
    // Each round takes 6 times 17, or 102 seconds, so the zone opens six times and the battery
    // runs low three times in 306 seconds. The third low comes 204 seconds after the first and is
    // still too early for a repeat.
    for (int lap = 0; lap < 3; ++lap)
        for (const float charge : {0.1F, 0.95F}) {
            frame.ers_store_energy = charge;
            for (const bool in_zone : {false, true, true}) {
                frame.drs_available = in_zone;
                for (const std::string& key : later(17)) heard.push_back(key);
            }
        }
    EXPECT_EQ(std::ranges::count(heard, "drs.sandwich"), 2);
    EXPECT_EQ(std::ranges::count(heard, "drs.ers_low"), 1);
}

TEST_F(Aids, push_to_pass_goes_by_what_is_left) {
    frame.lap_number = 3;
    // None left at the start means nothing to talk about. After that the count falls, and a call
    // comes where a new stage begins: 7 still belongs to the stage of 10, and 1 to that of 2.
    for (const auto& [left, keys] : std::vector<std::pair<int, Keys>>{{0, {}},
                                                                      {10, {"drs.p2p_early"}},
                                                                      {7, {}},
                                                                      {4, {"drs.p2p_save"}},
                                                                      {2, {"drs.p2p_critical"}},
                                                                      {1, {}}}) {
        frame.p2p_activations_remaining = left;
        EXPECT_EQ(later(), keys) << left;
    }
}

}
