// What the commentary takes of the loop's 33 ms, and of the seconds between two calls.
#include "broadcast/commentary/colour_line/checks.h"
#include "broadcast/commentary/colour_line/prompt.h"
#include "broadcast/commentary/made_up_field.h"
#include "broadcast/commentary/quiet_spells.h"
#include "broadcast/commentary/race_facts.h"

#include <benchmark/benchmark.h>

#include <numeric>

namespace commentary {
namespace {

overlays::Field sixty_cars() {
    std::vector<std::int32_t> cars(60);
    std::iota(cars.begin(), cars.end(), 0);
    return cars_in_order(cars);
}

// ---- the second voice -------------------------------------------------------------------------------------

// Goal: 0.5 ms. The patterns are compiled once, before.
void check_a_colour_line(benchmark::State& state) {
    const ColourLineChecks checks = *ColourLineChecks::read();
    const overlays::Field field = sixty_cars();
    FieldLooks looks;
    looks.record_field_look(0, field);
    const std::string facts = colour_line_facts(std::span(looks.latest()->cars).first(5));
    const KnownToTheBooth known{car_list(field)};
    for (auto _ : state) {
        auto line = checks.check_colour_line(
            "Commentator: \"DriverB is 5.0 seconds behind DriverA, and chases him with patience and skill.\"",
            facts, known);
        if (!line) state.SkipWithError(line.error().text.c_str());
        benchmark::DoNotOptimize(line);
    }
}
BENCHMARK(check_a_colour_line)->Unit(benchmark::kMicrosecond);

// Goal: 50 us, with all looks of the last 90 s and nothing to tell of any car.
void pick_for_a_quiet_spell(benchmark::State& state) {
    const overlays::Field field = sixty_cars();
    FieldLooks looks;
    for (EventTime at = 0; at <= 90'000; at += 5000) looks.record_field_look(at, field);
    const telemetry::TelemetryData frame;
    const overlays::Memory memory;
    RaceFacts facts{.frame = frame, .field = field, .memory = memory, .at = {}};
    facts.session = SessionKind::race;
    facts.phase = 5;
    QuietSpells quiet(1);
    for (auto _ : state) {
        quiet.reset();
        auto found = quiet.pick(90'000, facts, looks);
        if (!found) state.SkipWithError("nothing found");
        benchmark::DoNotOptimize(found);
    }
}
BENCHMARK(pick_for_a_quiet_spell)->Unit(benchmark::kMicrosecond);

}
}
