#pragma once
#include "base/clock.h"
#include "base/guarded.h"
#include "input/haptics/output_spec.h"

namespace input {

inline constexpr std::size_t haptic_block = 800;  // frames: 16.7 ms

// What the engine tells all mixers.
struct HapticShared {
    HapticTelemetry snapshot;
    std::optional<Instant> last_telemetry;
    std::optional<Instant> test_ends;  // until then only the tested outputs play, on made-up telemetry
    float global_intensity = 0;
    bool enabled = false;
};

// The endless sound of one device.
class HapticMixer {
public:
    HapticMixer(Guarded<HapticShared>& shared, const Clock& clock) : shared_(shared), clock_(clock) {}

    // On the stream's thread: the next interleaved stereo samples. Allocates nothing, logs nothing.
    void fill(std::span<std::int16_t> samples);

    // The rest is for the engine's thread.
    void rebuild(std::vector<HapticOutputSpec> specs);
    void adjust(std::vector<HapticOutputSpec> specs);  // wired like the present ones: the sound goes on
    void choose_for_test(std::string_view id);
    // "Seat=0.84 Brake Pedal=0.96", once after every 30 s of driving.
    [[nodiscard]] std::optional<std::string> take_peaks();

private:
    using Block = std::array<float, haptic_block>;

    struct Output {
        HapticOutputSpec spec;
        std::vector<EffectRow> effects;
        float duck = 1, limit = 1;  // of the continuous effects
        float peak = 0, last_peak = 0;
        bool tested = false;
    };
    struct Outputs {
        std::vector<Output> all;
        int blocks_driven = 0;
        bool has_peaks = false;
    };

    void refill();
    void mix(const HapticTelemetry& frame, float global_intensity, bool testing);
    void render(Output& output, const HapticTelemetry& frame, float intensity);
    void route(HapticChannel channel);

    Guarded<HapticShared>& shared_;
    const Clock& clock_;
    Guarded<Outputs> outputs_;

    // The stream's own
    Block signal_{}, continuous_{}, left_{}, right_{};
    std::size_t next_sample_ = 2 * haptic_block;
};

}
