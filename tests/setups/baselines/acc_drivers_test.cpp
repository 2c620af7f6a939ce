/*
 * Compares the baseline setups with a sheet of what drivers use, for five tracks.
 * what_drivers_use() turns the sheet into one row for each car and setting, start_of() picks the
 * matching pair of front and rear numbers out of a setup, and the test holds the two against each
 * other axle by axle. The names of settings in the sheet and in start_of() must therefore agree.
 */
#include "base/text.h"
#include "platform/read_file.h"
#include "setups/baselines/baseline_setup.h"
#include "setups/cars/brake_bias.h"

#include <gtest/gtest.h>

// Where the cars of Assetto Corsa Competizione start, beside what drivers use.
namespace setups {
namespace {

// "3", or "3/5" of the axles
std::array<std::int32_t, 2> axles(std::string_view cell) {
    // Without a slash the first and last part are the same, so "3" gives {3, 3} and "3/5" gives
    // {3, 5}.
    const auto parts = split(cell, '/');
    return {number_from<std::int32_t>(parts.front()).value(),
            number_from<std::int32_t>(parts.back()).value()};
}

// One row of the sheet. Index 0 is the front axle and 1 the rear.
struct Used {
    std::string car, setting;
    std::array<std::int32_t, 2> low, high, most;
};

std::vector<Used> what_drivers_use() {
    const std::string sheet =
        platform::read_file(SOURCE_FOLDER "/assets/setups/sheets/acc_drivers.txt").value();
    std::vector<Used> all;
    std::string car;
    for (const std::string_view line : split(sheet, '\n')) {
        const auto cells = words(line);
        if (cells.empty() || cells[0] == "#" || cells[0] == "setting" || cells[0].find('@') != cells[0].npos)
            continue;
        // A line such as "[some_car]" sets the car for the rows after it. Rows need exactly six
        // cells, of which the second and fourth are not used; lines of another length are dropped
        // without a word.
        if (cells[0].starts_with('['))
            car = cells[0].substr(1, cells[0].size() - 2);
        else if (cells.size() == 6)
            all.push_back({car, std::string(cells[0]), axles(cells[2]), axles(cells[4]), axles(cells[5])});
    }
    return all;
}

std::array<std::int32_t, 2> start_of(const ManagedSetup& setup, std::string_view setting) {
    const SetupValues& v = setup.values;
    // Wheels are ordered front pair, then rear pair, so 0 and 2 are one wheel of each axle; the
    // other two are not looked at.
    const auto wheels = [](const Clicks& clicks) { return std::array{clicks[0], clicks[2]}; };
    // A setting without axles is doubled, just as axles() doubles a cell without a slash.
    const auto one = [](std::int32_t click) { return std::array{click, click}; };
    // The sheet counts in clicks. The brake bias is not kept as one, so it is converted for the
    // car at hand.
    const std::map<std::string_view, std::array<std::int32_t, 2>> starts{
        {"camber", wheels(v.camber)},
        {"toe", wheels(v.toe)},
        {"caster", one(v.caster_lf)},
        {"steering", one(v.steer_ratio)},
        {"bars", {v.front_arb, v.rear_arb}},
        {"springs", wheels(v.wheel_rate)},
        {"stop_rate", wheels(v.bump_stop_rate)},
        {"stop_window", wheels(v.bump_stop_range_mm)},
        {"slow_bump", wheels(v.slow_bump)},
        {"fast_bump", wheels(v.fast_bump)},
        {"slow_rebound", wheels(v.slow_rebound)},
        {"fast_rebound", wheels(v.fast_rebound)},
        {"bias", one(acc_bias_click(setup.car, v.brake_bias))},
        {"height", wheels(v.ride_height_wheel)},
        {"splitter", one(v.front_wing)},
        {"wing", one(v.rear_wing)},
        {"ducts", {v.brake_duct_front, v.brake_duct_rear}},
        {"preload", one(v.diff_preload)},
        {"tc", one(v.tc)},
        {"tc2", one(v.tc2)},
        {"abs", one(v.abs)},
        {"ecu", one(v.engine_map)}};
    // Throws for a name that is not in the map, so a new kind of row in the sheet needs an entry
    // above.
    return starts.at(setting);
}

TEST(AccDrivers, hardly_anybody_has_to_leave_our_start_for_the_usual) {
    const Baselines baselines = load_baselines(names::GameKind::ACC);
    const std::vector<Used> all = what_drivers_use();
    // More than 280 rows must be read; with an empty sheet the loops below would pass without
    // comparing anything.
    ASSERT_GT(all.size(), 14 * 20);
    for (const char* track : {"spa", "monza", "brands_hatch", "nurburgring_24h", "paul_ricard"}) {
        std::map<std::string, ManagedSetup> setups;
        for (const Used& used : all) {
            // A car has many rows, so its setup is built at the first one and reused for the rest.
            // The map starts empty for each track, because the setup depends on it.
            const auto [setup, is_new] = setups.try_emplace(used.car);
            if (is_new)
                setup->second =
                    baseline_setup_for({baselines, known_car(names::GameKind::ACC, used.car), track}, {})
                        .value();
            const auto start = start_of(setup->second, used.setting);
            // Every dry start has two clicks less at the rear: a car that understeers a little is the better
            // one.
            const std::int32_t on_purpose = used.setting == "height" ? 2 : 0;
            for (const std::size_t axle : {0U, 1U}) {
                EXPECT_LE(start[axle], used.most[axle]) << used.car << ' ' << used.setting << ' ' << track;
                EXPECT_TRUE(start[axle] >= used.low[axle] - on_purpose && start[axle] <= used.high[axle])
                    << used.car << ' ' << used.setting << ' ' << track << ": " << start[axle];
            }
        }
    }
}

}
}
