/*
 * Times three pieces of work on tracks with made-up input: resolving a track's name, reading a
 * line file and finding its corners, and building a geometry from laps and the places of other
 * cars. The input is prepared before each timed loop, except for the places of other cars, which
 * are made while the geometry asks for them and so count in its time. DoNotOptimize keeps the
 * compiler from dropping results that nobody uses.
 */
#include "names/track_identity.h"
#include "tracks/ac_ai_line.h"
#include "tracks/ac_line_file.h"
#include "tracks/track_geometry.h"

#include <benchmark/benchmark.h>

#include <cmath>

// Asked several times in every tick of the loop.
static void resolve_track(benchmark::State& state, const char* name, const char* layout) {
    for (auto _ : state) benchmark::DoNotOptimize(names::resolve_track_alias(name, layout));
}
BENCHMARK_CAPTURE(resolve_track, known, "Autodromo Enzo e Dino Ferrari", "");
BENCHMARK_CAPTURE(resolve_track, variant, "Nürburgring", "24h");
BENCHMARK_CAPTURE(resolve_track, unknown, "my_custom-track 2024", "full");
BENCHMARK_CAPTURE(resolve_track, empty, "", "");

// Read by the loop when the track changes: 10,000 points, about 1 MB.
static void read_ac_line(benchmark::State& state) {
    // A closed curve with nine waves: its radius swings between 740 and 860, so there are bends
    // for corners_of_ai_line to find.
    std::vector<LinePoint> points;
    for (int i = 0; i < 10'000; ++i) {
        const float angle = static_cast<float>(i) * 2 * std::numbers::pi_v<float> / 10'000;
        const float radius = 800 + 60 * std::sin(9 * angle);
        points.push_back({radius * std::cos(angle), radius * std::sin(angle), 50});
    }
    const std::string file = line_file(points);
    for (auto _ : state) {
        const auto line = tracks::read_ai_line(file);
        benchmark::DoNotOptimize(tracks::corners_of_ai_line(*line, tracks::RunDirection::clockwise));
    }
}
BENCHMARK(read_ac_line)->Unit(benchmark::kMillisecond);

// 100 laps of 1,000 samples on 5 km, and a million places of other cars.
static void build_geometry(benchmark::State& state) {
    constexpr float radius = 800;
    // At a radius of 800 m a full turn is 5,027 m, so the last sample, at 4,995 m, ends just short
    // of the start. The laps lie 0 to 6 m further out, by lap % 7.
    std::vector<std::vector<database::DistancePosition>> laps(100);
    for (std::size_t lap = 0; lap < laps.size(); ++lap)
        for (int i = 0; i < 1000; ++i) {
            const float distance = 5 * static_cast<float>(i), r = radius + static_cast<float>(lap % 7);
            laps[lap].push_back(
                {distance, r * std::cos(distance / radius), 0, r * std::sin(distance / radius)});
        }
    for (auto _ : state) {
        // Counted anew in each iteration; otherwise the second one would get no opponents.
        int pieces = 0;
        const auto next_opponents = [&] {
            std::vector<database::WorldPoint> points;
            // Calls 1 to 100 bring 10,000 points each, a million together. Call 101 returns an
            // empty vector, which is how the supply ends.
            if (++pieces <= 100)
                for (int i = 0; i < 10'000; ++i) {
                    // 9,999 / 1600 is 6.25, nearly a full turn in radians, and the cars are spread
                    // up to 5 m to either side of the radius.
                    const float angle = static_cast<float>(i) / 1600,
                                r = radius + static_cast<float>(i % 11 - 5);
                    points.push_back({r * std::cos(angle), 0, r * std::sin(angle)});
                }
            return points;
        };
        benchmark::DoNotOptimize(
            tracks::build_track_geometry({.laps = laps, .next_opponents = next_opponents}));
    }
}
BENCHMARK(build_geometry)->Unit(benchmark::kMillisecond);
