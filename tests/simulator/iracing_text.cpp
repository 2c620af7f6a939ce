/*
 * Writes a moment of the simulated drive as the YAML session text that iRacing offers beside its
 * telemetry. iracing_text() holds the frame and the fixed values, and the helpers return whole
 * blocks for track, sessions, grid and drivers. Each block brings its own indentation and line
 * ends, so it fits only at its place in the frame. CarIdx ties the blocks together: it is the
 * index in moment.cars, and one more for who only watches.
 */
#include "iracing_text.h"

#include "circuit.h"

#include <fmt/format.h>

#include <array>

namespace simulator {
namespace {

// The enumerator's value is the index, so this list and the order of Kind must change together.
std::string_view type_of(Kind kind) {
    constexpr std::array<std::string_view, 3> types{"Practice", "Lone Qualify", "Race"};
    return types[static_cast<std::size_t>(kind)];
}

std::string results_text(const Moment& moment, const std::vector<int>& places) {
    std::string text;
    for (int place = 1; place <= static_cast<int>(places.size()); ++place) {
        // places goes from car to place, the text from place to car. With {2, 0, 1} the first
        // place finds car 2, the second car 0, and the third nobody, so it is left out. A car with
        // 0 is never looked for and gets no entry.
        const auto index = static_cast<std::size_t>(std::ranges::find(places, place) - places.begin());
        if (index == places.size()) continue;
        const CarState& car = moment.cars[index];
        // Position counts from 1 but ClassPosition from 0. A car before its first lap has a
        // negative count, which is written as 0, and a time it does not have yet becomes -1.
        text += fmt::format(
            "   - Position: {0}\n     ClassPosition: {1}\n     CarIdx: {2}\n     Lap: {3}\n     Time: "
            "{4:.4f}\n"
            "     FastestLap: 1\n     FastestTime: {4:.4f}\n     LastTime: {5:.4f}\n     LapsLed: 0\n"
            "     LapsComplete: {3}\n     LapsDriven: {3}\n     Incidents: 0\n     ReasonOutId: 0\n"
            "     ReasonOutStr: Running\n",
            place, place - 1, index, std::max(car.completed_laps, 0), car.best_lap.value_or(-1),
            car.last_lap.value_or(-1));
    }
    return text;
}

std::string sessions_text(const Moment& moment, const IracingWeekend& weekend) {
    std::string text;
    for (std::size_t number = 0; number < weekend.sessions.size(); ++number) {
        const Kind kind = weekend.sessions[number];
        // Only the last session has results, and only a race there has a number of laps; all
        // others are unlimited with an empty list.
        const bool runs = number + 1 == weekend.sessions.size();
        text += fmt::format(
            " - SessionNum: {}\n   SessionLaps: {}\n   SessionTime: unlimited\n   SessionType: {}\n"
            "   SessionTrackRubberState: carry over\n   ResultsPositions:\n{}",
            number, runs && kind == Kind::race ? std::to_string(moment.laps) : "unlimited", type_of(kind),
            runs ? results_text(moment, weekend.places) : "");
    }
    return text;
}

std::string grid_text(const std::vector<int>& grid) {
    if (grid.empty()) return {};
    std::string text = "QualifyResultsInfo:\n Results:\n";
    // Here Position counts from 0, unlike in the results. The times are made up to fit the order:
    // 138.0 s for the first, 138.1 s for the second.
    for (std::size_t place = 0; place < grid.size(); ++place)
        text += fmt::format(
            " - Position: {0}\n   ClassPosition: {0}\n   CarIdx: {1}\n   FastestLap: 1\n"
            "   FastestTime: {2:.4f}\n",
            place, grid[place], 138 + 0.1 * static_cast<double>(place));
    return text + "\n";
}

std::string drivers_text(const Moment& moment) {
    std::string text;
    // is_watched adds one to the count: with 20 cars the watcher becomes entry 20, the index
    // iracing_own_entry() gives, and the only one with IsSpectator 1.
    for (int i = 0; i < static_cast<int>(moment.cars.size()) + moment.is_watched; ++i) {
        const Driver driver = driver_in(moment, i);
        text += fmt::format(
            " - CarIdx: {0}\n   UserName: {1} {2}\n   AbbrevName: {2}, {1:.1}\n   UserID: {3}\n   TeamID: 0\n"
            "   TeamName: {2} Racing\n   CarNumber: \"{4}\"\n   CarNumberRaw: {4}\n   CarPath: "
            "porsche992rgt3\n"
            "   CarClassID: 2708\n   CarIsPaceCar: 0\n   CarScreenName: Porsche 911 GT3 R (992)\n"
            "   CarScreenNameShort: Porsche 992 GT3 R\n   CarClassShortName: GT3 Class\n"
            "   CarClassColor: 0xff5888\n   IRating: 2345\n   LicString: B 3.45\n   IsSpectator: {5}\n"
            "   CarDesignStr: 4,ff0000,00ff00,0000ff\n   HelmetDesignStr: 2,ff0000,00ff00,0000ff\n"
            "   SuitDesignStr: 2,ff0000,00ff00,0000ff\n   ClubName: Ardennes\n   CurDriverIncidentCount: 0\n",
            i, driver.first_name, driver.last_name, 100'000 + i, driver.number,
            int{moment.is_watched && i == iracing_own_entry(moment)});
    }
    return text;
}

std::string_view track_text() {
    if (driven_track() == Track::oval)
        return " TrackName: lakeside short\n TrackID: 901\n TrackLength: 0.85 km\n"
               " TrackDisplayName: Lakeside Short Track\n TrackConfigName:\n";
    if (driven_track() == Track::imola)  // it serves as another layout
        return " TrackName: spa club\n TrackID: 164\n TrackLength: 4.91 km\n"
               " TrackDisplayName: Circuit de Spa-Francorchamps\n TrackConfigName: Club\n";
    return " TrackName: spa up\n TrackID: 163\n TrackLength: 7.00 km\n"
           " TrackDisplayName: Circuit de Spa-Francorchamps\n TrackConfigName: Grand Prix Pits\n";
}

}

std::string iracing_text(const Moment& moment, const IracingWeekend& weekend) {
    // The arguments fill the braces in order, so a new field needs its value at the same position.
    // The flag goes through int to be written as 0 or 1 instead of false or true. Without a grid
    // its block is empty, and the blank line behind the sessions still parts them from DriverInfo.
    return fmt::format(
        "---\nWeekendInfo:\n Encoding: UTF8\n{}"
        " WeekendOptions:\n  NumStarters: {}\n  StandingStart: {}\n  TimeOfDay: 2:10 pm\n\n"
        "SessionInfo:\n Sessions:\n{}\n{}"
        "DriverInfo:\n DriverCarIdx: {}\n DriverCarFuelMaxLtr: {:.4f}\n DriverCarMaxFuelPct: {:.4f}\n"
        " DriverCarRedLine: {:.4f}\n DriverCarSLShiftRPM: 8600.0000\n"
        " DriverTires:\n - TireIndex: 0\n   TireCompoundType: Hard\n - TireIndex: 1\n"
        "   TireCompoundType: Wet\n Drivers:\n{}\n"
        "SplitTimeInfo:\n Sectors:\n - SectorNum: 0\n   SectorStartPct: 0.000000\n"
        " - SectorNum: 1\n   SectorStartPct: 0.333333\n - SectorNum: 2\n   SectorStartPct: 0.666667\n\n"
        "CarSetup:\n UpdateCount: 1\n\n...\n",
        track_text(), moment.cars.size(), int{moment.standing_start}, sessions_text(moment, weekend),
        grid_text(weekend.grid), iracing_own_entry(moment), iracing_tank, iracing_tank_allowed,
        iracing_red_line, drivers_text(moment));
}

}
