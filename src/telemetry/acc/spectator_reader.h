#pragma once
#include "telemetry/acc/base_reader.h"
#include "telemetry/acc/session.h"
#include "telemetry/acc/spectator_events.h"
#include "telemetry/acc/standings.h"

namespace telemetry::acc {

// A place in the order of the road, which changes only when it has lasted: cars side by side swap it many
// times.
class HeldPosition {
public:
    std::int32_t update(std::uint16_t car, std::int32_t position, std::size_t cars);

private:
    std::uint16_t car_ = 0;
    std::int32_t held_ = 0, candidate_ = 0;
    int seen_ = 0, missed_ = 0;
};

// Watches a session through the broadcasting connection alone, with the car that the game's camera follows in
// the driver's place.
class SpectatorReader final : public BaseReader {
public:
    SpectatorReader(const ReaderOptions& options, const Clock& clock)
        : BaseReader(options, clock),
          graphics_("acpmf_graphics", options.block_source(), graphics::size),
          memory_(options.frames_per_second) {}

    tl::expected<void, TelemetryError> connect() override;
    tl::expected<TelemetryData, TelemetryError> read_frame() override;
    void disconnect() override;

private:
    tl::expected<void, TelemetryError> follow_broadcasting(Instant now);
    const SessionCar* find_focused_car(Instant now);
    void fill_standings(TelemetryData& frame, const SessionCar& focused, Instant now);
    [[nodiscard]] SessionContext session();

    struct Memory {
        explicit Memory(float frames_per_second) : events(frames_per_second) {}

        SessionCars cars;
        GapMeter gaps;
        HeldPosition position;
        SpectatorEvents events;
        bool has_seen_race = false;
        NowAndThen says_it_waits{std::chrono::seconds(10)}, sums_up{std::chrono::seconds(10)},
            misses_focus{std::chrono::seconds(5)};
    };

    Page graphics_;
    Memory memory_;
};

}
