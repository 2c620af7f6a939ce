#pragma once
#include "input/haptics/haptic_telemetry.h"

#include <optional>
#include <span>
#include <utility>
#include <variant>

// How each effect sounds. `render` adds its next block to what is there; it neither waits nor allocates.
namespace input {

inline constexpr int haptic_rate = 48'000;  // samples a second
inline constexpr float silence = 0.001F;    // gains and levels below this count as none

// An oscillator. Each call answers one sample and moves on.
struct Phase {
    float cycles = 0;

    float sine(float hz);
    float noise(float values_a_second);
};

// Follows its target within about 5 ms when that rises, and 70 ms when it falls.
struct Loudness {
    float level = 0;

    [[nodiscard]] bool stays_silent(float target) const { return target < silence && level < silence; }
    float towards(float target) { return level += (target - level) * (target > level ? 0.004F : 0.0003F); }
};

// A thump of 150 ms.
struct Burst {
    static constexpr int length = 7200;
    int remaining = 0;
    Phase phase;
};

struct EngineRpm {
    Phase phase;
    float hz = 20;
    Loudness loudness;
    void render(const HapticTelemetry& frame, std::span<float> block, float gain);
};

struct AbsPulse {
    Phase carrier, pulse;
    Loudness loudness;
    void render(const HapticTelemetry& frame, std::span<float> block, float gain);
};

struct WheelLock {
    Phase phase;
    float hz = 35;
    Loudness loudness;
    void render(const HapticTelemetry& frame, std::span<float> block, float gain);
};

struct WheelSpin {
    Phase tone, noise, wobble;
    Loudness loudness;
    void render(const HapticTelemetry& frame, std::span<float> block, float gain);
};

struct GearShift {
    Burst burst;
    std::int32_t last_gear = 0;
    float neutral_for = 0;  // s
    void render(const HapticTelemetry& frame, std::span<float> block, float gain);
};

// A kerb lifts one wheel, which twists the chassis; braking and cornering load two alike, and do not.
struct CurbRumble {
    std::optional<float> usual_twist;
    Phase noise;
    Loudness loudness;
    void render(const HapticTelemetry& frame, std::span<float> block, float gain);
};

struct RoadTexture {
    Phase noise;
    Loudness loudness;
    void render(const HapticTelemetry& frame, std::span<float> block, float gain);
};

// The games keep telling of the last impact, so the first report may be an old one and is only remembered.
struct Collision {
    std::optional<std::pair<double, float>> last_impact;  // time and magnitude
    Burst burst;
    int cooldown = 0;  // samples
    void render(const HapticTelemetry& frame, std::span<float> block, float gain);
};

struct GForce {
    Phase phase;
    float lateral = 0, longitudinal = 0;
    Loudness loudness;
    void render(const HapticTelemetry& frame, std::span<float> block, float gain);
};

// In the order of HapticEffect
using HapticSynth = std::variant<EngineRpm, AbsPulse, WheelLock, WheelSpin, GearShift, CurbRumble,
                                 RoadTexture, Collision, GForce>;

}
