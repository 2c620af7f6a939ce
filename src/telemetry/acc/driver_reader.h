#pragma once
#include "telemetry/acc/base_reader.h"
#include "telemetry/acc/diagnostics.h"
#include "telemetry/acc/frame.h"
#include "telemetry/acc/session.h"
#include "telemetry/acc/standings.h"
#include "telemetry/acc/track_length.h"
#include "telemetry/shared/driving_clock.h"
#include "telemetry/shared/lap_watch.h"
#include "telemetry/shared/liveness.h"
#include "telemetry/shared/session_count.h"

namespace telemetry::acc {

// Follows the driver's own car through the game's pages, and the other cars through its broadcasting
// connection.
class DriverReader final : public BaseReader {
public:
    DriverReader(const ReaderOptions& options, const Clock& clock)
        : BaseReader(options, clock), pages_(options.block_source()) {}

    tl::expected<void, TelemetryError> connect() override;
    tl::expected<TelemetryData, TelemetryError> read_frame() override;
    void disconnect() override;
    [[nodiscard]] bool is_in_menus() const override { return memory_.stale_status == status_off; }
    // Behind a replay the driver goes on where he was.
    [[nodiscard]] bool is_paused() const override {
        const std::int32_t status = pages_.graphics[graphics::status];
        return (status == status_pause || status == status_replay) && !memory_.session_ends;
    }

private:
    tl::expected<void, TelemetryError> take_new_pages(Instant now);
    void open_broadcasting();
    void follow_broadcasting();
    void fill_standings(TelemetryData& frame, Instant now);

    // What one connection to the game remembers from frame to frame
    struct Memory {
        std::optional<std::int32_t> last_packet;
        StaleTimer stale_timer;
        std::optional<std::int32_t> stale_status;  // the game's, when it stopped writing
        bool stale_reason_logged = false;
        float heading = 0;
        DrivingClock clock;
        TrackLength track_length;
        ColdPressures cold_pressures;
        SectorTimes sectors;
        SessionMemory session;
        bool session_ends = false;
        SessionCount<std::pair<std::int32_t, std::int32_t>> sessions;  // kind, index
        LapWatch laps{LapWatch::GoesBack::never};
        SessionCars cars;
        DriverStandings standings;
        Diagnostics diagnostics;
        NowAndThen counts_cars{std::chrono::seconds(60)};
    };

    Pages pages_;
    Memory memory_;
};

}
