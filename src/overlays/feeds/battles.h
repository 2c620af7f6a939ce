#pragma once
#include "overlays/feeds/moment.h"
#include "overlays/feeds/race_watch.h"

// The car in the picture, and who fights with whom.
namespace overlays {

struct FocusDriverData {
    std::int32_t position = 0, id = 0;
    std::string name;
    std::optional<std::string> car_number, team_name, car_model, manufacturer, last_lap, best_lap;
};
constexpr auto description(Of<FocusDriverData>) {
    using R = FocusDriverData;
    return record("FocusDriverData", field<&R::position>(), field<&R::id>(), field<&R::name>(),
                  field<&R::car_number>(), field<&R::team_name>(), field<&R::car_model>(),
                  field<&R::manufacturer>(), field<&R::last_lap>(), field<&R::best_lap>());
}

struct BattleEntry {
    std::int32_t position = 0;
    std::string name;
    std::optional<std::string> car_number;
    float gap = 0;          // s
    std::string gap_trend;  // empty outside races: nobody fights
    bool is_fight = false;
};
constexpr auto description(Of<BattleEntry>) {
    using R = BattleEntry;
    return record("BattleEntry", field<&R::position>(), field<&R::name>(), field<&R::car_number>(),
                  field<&R::gap>(), field<&R::gap_trend>(), field<&R::is_fight>());
}

struct BattleBoxData {
    FocusDriverData focused_driver;
    std::optional<BattleEntry> ahead, behind;
};
constexpr auto description(Of<BattleBoxData>) {
    using R = BattleBoxData;
    return record("BattleBoxData", field<&R::focused_driver>(), field<&R::ahead>(), field<&R::behind>());
}

struct ComparedDriver {
    std::int32_t position = 0;
    std::string name;
    std::optional<std::string> car_number, manufacturer;
    std::optional<std::int32_t> last_lap_ms, best_lap_ms;
};
constexpr auto description(Of<ComparedDriver>) {
    using R = ComparedDriver;
    return record("ComparedDriver", field<&R::position>(), field<&R::name>(), field<&R::car_number>(),
                  field<&R::manufacturer>(), field<&R::last_lap_ms>(), field<&R::best_lap_ms>());
}

struct DriverComparisonData {
    ComparedDriver front, back;
    std::optional<std::int32_t> gap_ms, gain_ms;  // the gain is the chaser's, on the last lap
    bool is_fight = false;
};
constexpr auto description(Of<DriverComparisonData>) {
    using R = DriverComparisonData;
    return record("DriverComparisonData", field<&R::front>(), field<&R::back>(), field<&R::gap_ms>(),
                  field<&R::gain_ms>(), field<&R::is_fight>());
}

struct DriverBarData {
    std::int32_t position = 0;
    telemetry::Told<std::int32_t> total_cars;
    std::int32_t lap_number = 0;
    std::optional<float> gap_ahead, gap_behind;
    std::optional<std::int32_t> last_lap_ms, best_lap_ms;
    std::int32_t delta_ms = 0;
    bool on_best_laps = false;                   // the gaps are, and not those on the road
    std::optional<std::int32_t> class_position;  // with several classes
    std::optional<std::string> car_class;
};
constexpr auto description(Of<DriverBarData>) {
    using R = DriverBarData;
    return record("DriverBarData", field<&R::position>(), field<&R::total_cars>(), field<&R::lap_number>(),
                  field<&R::gap_ahead>(), field<&R::gap_behind>(), field<&R::last_lap_ms>(),
                  field<&R::best_lap_ms>(), field<&R::delta_ms>(), field<&R::on_best_laps>(),
                  field<&R::class_position>(), field<&R::car_class>());
}

// The two whose fight matters most: near the front before all others, as long as there is a fight at all.
class MainFight {
public:
    [[nodiscard]] std::optional<DriverComparisonData> driver_comparison(const Moment& now);  // on every tick

private:
    std::pair<std::int32_t, std::int32_t> shown_{};  // their ids, the lower one first
    Instant since_{};
};

[[nodiscard]] std::optional<FocusDriverData> focus_driver(const Moment& now);
// On every tick, for the trends.
[[nodiscard]] std::optional<BattleBoxData> battle_box(const Moment& now, GapTrendWindows& trends);
[[nodiscard]] std::optional<DriverBarData> driver_bar(const Moment& now,
                                                      std::optional<std::int32_t> delta_ms);

}
