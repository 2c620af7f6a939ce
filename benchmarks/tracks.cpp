#include "names/track_identity.h"

#include <benchmark/benchmark.h>

// Asked several times in every tick of the loop.
static void resolve_track(benchmark::State& state, const char* name, const char* layout) {
    for (auto _ : state) benchmark::DoNotOptimize(resolve_track_alias(name, layout));
}
BENCHMARK_CAPTURE(resolve_track, known, "Autodromo Enzo e Dino Ferrari", "");
BENCHMARK_CAPTURE(resolve_track, variant, "Nürburgring", "24h");
BENCHMARK_CAPTURE(resolve_track, unknown, "my_custom-track 2024", "full");
BENCHMARK_CAPTURE(resolve_track, empty, "", "");
