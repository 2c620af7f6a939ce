#pragma once
#include "loop/coached_drive.h"
#include "simulator/player.h"
#include "telemetry/stand_in/lock_step.h"
#include "tracks/corner_position.h"
#include "tracks/track_data.h"

// The program beside a stand-in whose driver makes mistakes that are known. It gets the frames alone, so what
// is heard can be held against what was done.
struct Cockpit : CoachedDrive {
    struct Line : Heard {
        int driven_lap = 0;                // as the stand-in counts them
        double at = 0;                     // s since its start
        std::optional<std::size_t> about;  // of its braking corners
    };

    double closes_at = HUGE_VAL;  // s on the game's clock: the program, in the middle of the drive
    std::function<void(LockStep&)> before_tick = [](LockStep&) {};
    std::function<void(const Line&)> on_line = [](const Line&) {};

    // A new user has the first level on, which speaks only of the brakes.
    explicit Cockpit(int levels, MoreSteps more = {}, const std::filesystem::path& left_behind = {})
        : CoachedDrive(tracks::built_in_section_data(), std::move(more), left_behind) {
        for (int level = 1; level <= levels; ++level)
            config->coaching.levels[std::to_string(level)].enabled = true;
    }

    std::optional<std::size_t> braking_corner_of(const std::string& label) const {
        constexpr double reach_m = 80;
        for (const names::CornerDefinition& corner : coaching_state.live_track.get()->corners->corners) {
            if (tracks::corner_label(texts, corner, config->coaching.corner_naming) != label) continue;
            const std::size_t index = simulator::braking_corner_near(corner.distance_apex);
            const simulator::BrakingCorner& near = simulator::braking_corners()[index];
            if (corner.distance_apex > near.first_apex_m - reach_m
                && corner.distance_apex < near.last_apex_m + reach_m)
                return index;
        }
        return std::nullopt;
    }

    std::vector<Line> replay(LockStep& game) {
        constexpr double start_s = 2.5;  // however long connecting took
        if (!game.connect()) throw std::runtime_error("no connection to the stand-in");
        game.go_on(std::max(start_s - game.time, 0.0));
        heard.clear();
        connect(std::move(*game.active));
        std::vector<Line> lines;
        while (game.time < std::min(game.drive.end(), closes_at)) {
            before_tick(game);
            game.go_on(tick_s);
            // What is sent as packets has to arrive.
            if (game.kind == names::GameKind::F1 || game.kind == names::GameKind::Forza)
                std::this_thread::sleep_for(std::chrono::microseconds(300));
            tick();
            if (heard.empty()) continue;
            const simulator::Moment moment = game.drive.at(game.time);
            const int lap = moment.cars[static_cast<std::size_t>(moment.player)].completed_laps + 1;
            for (const Heard& line : std::exchange(heard, {})) {
                lines.push_back({line, lap, game.time, braking_corner_of(line.corner)});
                on_line(lines.back());
            }
        }
        disconnect();
        return lines;
    }
};

inline simulator::Plan practice(int laps, std::uint32_t seed, simulator::Habits habits) {
    return {.kind = simulator::Kind::practice,
            .cars = 1,
            .laps = laps,
            .seed = seed,
            .habits = std::move(habits)};
}
