#pragma once
#include "base/log.h"
#include "driving/step_in_store.h"
#include "simulator/frames.h"
#include "telemetry/frame/session_codes.h"

#include <gtest/gtest.h>

// A test writes the frames of a drive, one each 33 ms; they may be fewer than a game would send, as the time
// of a lap comes from the game.
struct DrivenStep : testing::Test, StepInStore {
    LogCapture log;
    telemetry::TelemetryData frame = flying_lap();

    std::function<void()> after_tick = [] {};

    explicit DrivenStep(std::span<const driving::Analysis> table = driving::analysis_table())
        : StepInStore({}, table) {
        game = names::GameKind::RaceRoom;
    }

    static telemetry::TelemetryData flying_lap() {
        telemetry::TelemetryData frame{.distance = 100, .lap_number = 2, .is_valid_lap = true};
        frame.normalized_position = 0.02F;
        frame.track = "Spa";
        frame.car = "porsche_992_gt3_r";
        frame.speed = 180;
        frame.gear = 4;
        frame.rpms = 6000;
        frame.fuel = 50;
        frame.fuel_capacity = 120;
        frame.session.session_type = telemetry::session_type::practice;
        frame.session.session_phase = telemetry::session_phase::running;
        frame.game_session_status = telemetry::GameSessionStatus::Active;
        return frame;
    }

    void tick() {
        run(next_tick(frame));
        after_tick();
        clock.advance(std::chrono::milliseconds(33));
        frame.timestamp += 0.033;
    }
    void drive(double seconds) {
        for (const Instant end =
                 clock.now() + std::chrono::duration_cast<std::chrono::nanoseconds>(Seconds(seconds));
             clock.now() < end;)
            tick();
    }

    // A practice of Assetto Corsa Competizione, from the first moment in the car to behind the last line.
    void drive(
        const simulator::Drive& practice, const std::function<void()>& change_frame = [] {}) {
        game = names::GameKind::ACC;
        phase.reset();
        step.connected(clock.now());
        for (double time = 0; time < practice.end(); time += 0.033) {
            frame = simulator::frame_of(practice.at(time));
            change_frame();
            tick();
        }
    }

    // The game's own time of the lap goes on, whatever the number of frames.
    void drive_sector(std::int32_t index, std::int32_t ms) {
        frame.sector_index = index;
        frame.normalized_position = 0.05F + 0.3F * static_cast<float>(index);
        tick();
        frame.current_lap_time_ms += ms;
        clock.advance(std::chrono::milliseconds(ms - 66));
        tick();
    }
    void cross_finish_line() {
        frame.sector_index = 0;
        frame.last_lap_time_ms = std::exchange(frame.current_lap_time_ms, 0);
        ++frame.lap_number;
    }
    void drive_lap(std::array<std::int32_t, 3> sectors_ms) {
        for (std::size_t i = 0; i < 3; ++i) drive_sector(static_cast<std::int32_t>(i), sectors_ms[i]);
        cross_finish_line();
    }

    template <class... Columns>
    auto all(const database::Sql& sql) {
        return store.lock()->rows<Columns...>(sql).value();
    }
};
