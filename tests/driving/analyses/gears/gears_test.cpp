/*
 * Checks how a car's gearing is learned and what the driver hears about his gears. Made-up samples
 * of four gears at full throttle take the place of stored laps; a Gearbox is built from them and
 * asked for shift points, gears and revs. GearLearning works through a pool and fills in the gears
 * of the corners. GearChoice is fed tick by tick through hold, and the tests read its faults after
 * the revs or the gear have changed.
 */
#include "database/corners/corner_performance.h"
#include "database/driving/gear_samples.h"
#include "database/store_folder.h"
#include "driving/analyses/gears/gear_choice.h"
#include "driving/analyses/gears/gear_learning.h"
#include "driving/tick_maker.h"

#include <cmath>

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

const Circuit spa{"spa", ""};
// The index is the gear, so the first entry stands for none: at 100 km/h third gear turns 50 * 100
// = 5000 rpm.
constexpr std::array<float, 5> rpm_per_kmh{0, 100, 70, 50, 40};

// The engine is at its best from 5,000 to 6,500 rpm, and has half of it left at 8,000.
std::vector<database::GearSampleRow> full_throttle_in_every_gear() {
    std::vector<database::GearSampleRow> rows;
    for (std::int32_t gear = 1; gear <= 4; ++gear)
        for (double rpm = 3000; rpm <= 8000; rpm += 10) {
            const double ratio = rpm_per_kmh[static_cast<std::size_t>(gear)];
            // Below 5000 rpm the torque is 0.7, then 1 up to 6500, and from there it falls by a
            // third per 1000 rpm: 1 - 1500 / 3000 = 0.5 at 8000.
            const double torque = rpm < 5000 ? 0.7 : std::min(1 - (rpm - 6500) / 3000, 1.0);
            rows.push_back({1, 0.033 * static_cast<double>(rows.size()), rpm / ratio, rpm, gear, 1, 0,
                            torque * ratio / 100, 0, "spa"});
        }
    return rows;
}

TEST(Gearbox, is_learned_from_stored_laps_around_their_bad_rows) {
    auto rows = full_throttle_in_every_gear();
    // Each gear has 501 rows, so these four belong to second gear at about 5000 rpm, and its ratio
    // must still come out as 70.
    rows[700].rpms = NAN;
    rows[701].g_lon = NAN;
    rows[702].speed = 0;
    rows[703].throttle.reset();
    const Gearbox gearbox = Gearbox::from(rows);
    EXPECT_EQ(gearbox.top_gear(), 4);
    EXPECT_NEAR(*gearbox.rpm_per_kmh(2), 70, 0.01);
    EXPECT_EQ(gearbox.pulls_from_rpm(), 5000);
    // At 7100 rpm third gives 0.8 * 50 = 40, and fourth, at 7100 * 40 / 50 = 5680 rpm, gives 1 *
    // 40, so beyond this point the higher gear pulls harder.
    EXPECT_NEAR(*gearbox.optimal_upshift_rpm(3, spa), 7100, 150) << "where a fifth of the torque is gone";
    EXPECT_EQ(gearbox.optimal_upshift_rpm(4, spa), std::nullopt);
    EXPECT_EQ(gearbox.optimal_upshift_rpm(3, {"monza", ""}), std::nullopt);

    EXPECT_EQ(gearbox.gear_for_speed(100, std::nullopt), 2);
    // At 30 km/h second gear turns 2100 rpm and first 3000; first is the answer once 3000 is
    // passed along. At 300 km/h even fourth would need 12,000, far above the samples.
    EXPECT_EQ(gearbox.gear_for_speed(30, std::nullopt), 2);
    EXPECT_EQ(gearbox.gear_for_speed(30, 3000), 1);
    EXPECT_EQ(gearbox.gear_for_speed(300, std::nullopt), std::nullopt);
    // The revs at the apexes are given from the fiftieth apex on: 100 km/h in third is 5000 rpm.
    std::vector<database::ApexGear> apexes(49, {100, 3});
    EXPECT_EQ(gearbox.apex_rpm(apexes), std::nullopt);
    apexes.push_back({100, 3});
    EXPECT_NEAR(*gearbox.apex_rpm(apexes), 5000, 1);

    EXPECT_EQ(low_rpm_threshold(gearbox, "car", 11'000), std::nullopt) << "too low to be believed";
    EXPECT_EQ(low_rpm_threshold({}, "porsche_992_gt3_r", 9000), std::nullopt);
    EXPECT_EQ(low_rpm_threshold({}, "car", 5000), 4000);
    EXPECT_EQ(low_rpm_threshold({}, "car", 0), 6000);
}

TEST(GearLearning, shows_at_an_apex_what_this_car_does_there) {
    StoreFolder folder;
    Guarded<database::Database> store{database::Database::open(folder.files, folder.program).value()};
    // The pool is declared after the folder and the store, so it is destroyed before them when the
    // test ends.
    BlockingPool pool;
    TickMaker maker;
    maker.tick.reads = {.pool = &pool, .store = &store};
    maker.tick.corners = std::make_shared<const CornerList>(CornerList{"spa",
                                                                       {{.corner_number = 1,
                                                                         .distance_entry = 1000,
                                                                         .distance_exit = 1100,
                                                                         .typical_apex_speed = 150,
                                                                         .gear_at_apex = 5}},
                                                                       true});
    GearLearning learning;
    // The reads run on the pool, so the test waits for it before it collects the corners; without
    // the wait the list might not be ready.
    const auto shown = [&] {
        learning.observe(maker.tick);
        pool.wait_until_idle();
        if (auto list = learning.take_corners(maker.tick))
            maker.tick.corners = std::make_shared<const CornerList>(std::move(*list));
        const names::CornerDefinition& corner = maker.tick.corners->corners[0];
        return std::pair(corner.typical_apex_speed, corner.gear_at_apex);
    };
    EXPECT_EQ(shown(), std::pair(0.0F, std::uint8_t{0})) << "another one has learned the corner";
    // Both samples lie in the corner, and the slower one, 90 in second gear, decides what is
    // shown.
    const std::array<telemetry::TelemetryData, 2> lap{
        {{.distance = 1020, .speed = 110, .gear = 3}, {.distance = 1060, .speed = 90, .gear = 2}}};
    maker.references.gears = std::make_shared<const LapGears>(lap);
    EXPECT_EQ(shown(), std::pair(90.0F, std::uint8_t{2}));
}

struct Gears : testing::Test, TickMaker {
    GearChoice choice;
    names::CornerDefinition corner{.corner_number = 4, .distance_entry = 100, .distance_exit = 200};

    Gears() {
        frame.car = "car";
        frame.max_rpms = 9000;
        frame.throttle = 0.8F;
        const std::array<telemetry::TelemetryData, 2> best_lap{
            {{.distance = 120, .speed = 120, .gear = 3}, {.distance = 150, .speed = 90, .gear = 2}}};
        references.gears = std::make_shared<LapGears>(best_lap);
    }
    Keys hold(std::int32_t gear, float rpm, double seconds) {
        frame.gear = gear;
        frame.rpms = rpm;
        for (double time = 0; time < seconds; time += 0.033, wait(0.033)) ask(choice);
        return faults();
    }
};

TEST_F(Gears, lug_when_they_are_higher_than_on_the_best_lap) {
    struct Case {
        std::int32_t gear;
        float rpm;
        double seconds;
        Keys keys;
    };
    tick.in_corner = &corner;
    // The best lap has second gear at its slowest point in this corner, so third is one too high.
    // Lower revs or a longer time make the fault severe, and 0.9 s is too short to count.
    for (const Case& c : std::vector<Case>{{3, 5500, 2.5, {"gear_lower mild"}},
                                           {3, 4800, 2.5, {"gear_lower severe"}},
                                           {3, 5500, 3.5, {"gear_lower severe"}},
                                           {3, 5500, 0.9, {}},
                                           {2, 5500, 2.5, {}}}) {
        wait(30);
        hold(c.gear, c.rpm, c.seconds);
        EXPECT_EQ(hold(c.gear, 7000, 0.1), c.keys) << c.rpm << " " << c.seconds;
    }
    hold(3, 5000, 2);
    wait(2);
    EXPECT_EQ(hold(3, 7000, 0.1), Keys{}) << "nobody saw how it went on";
}

TEST_F(Gears, are_shifted_late_past_where_the_next_one_pulls_harder) {
    Gearbox& gearbox = analyses.get<GearLearning>().gearbox(tick);
    gearbox = Gearbox::from(full_throttle_in_every_gear());
    // The point is near 7100, so the cases shift at about 7350, 7600 and 8000 rpm.
    const float optimal = *gearbox.optimal_upshift_rpm(3, spa);
    for (const auto& [over, keys] : std::vector<std::pair<float, Keys>>{
             {250, {}}, {500, {"upshift_sooner mild"}}, {900, {"upshift_sooner severe"}}}) {
        wait(30);
        hold(3, optimal + over, 0.1);
        hold(0, 6000, 0.05);  // the gearbox is between two gears
        EXPECT_EQ(hold(4, 6000, 0.1), keys) << over;
    }
}

TEST_F(Gears, meet_the_limiter_that_the_game_tells_and_only_below_the_top_one) {
    // Shows the car's sixth gear first, so that fourth is known to have gears above it.
    hold(6, 7000, 0.1);
    // 8500 rpm stays clear of the limit of 9000 however long it lasts, and 8950 has to last longer
    // than 0.2 s.
    for (const auto& [gear, rpm, seconds, keys] :
         std::vector<std::tuple<int, float, double, Keys>>{{6, 9000, 2, {}},
                                                           {4, 8500, 2, {}},
                                                           {4, 8950, 0.2, {}},
                                                           {4, 8950, 0.5, {"upshift_sooner mild"}}}) {
        hold(gear, rpm, seconds);
        EXPECT_EQ(hold(gear, 7000, 0.1), keys) << gear << " " << rpm;
    }
}

}
