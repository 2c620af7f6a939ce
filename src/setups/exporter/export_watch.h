#pragma once
#include "setups/exporter/last_export.h"

namespace telemetry {
struct TelemetryData;
}

namespace setups {

class Exporter;

// The loop's side of the export book: it reads the published copy, and posts what only the frames show.
class ExportWatch {
public:
    explicit ExportWatch(const Exporter& exporter) : exporter_(exporter) {}

    // Every few seconds, in the pits too.
    void follow(const Seat& seat, const telemetry::TelemetryData& frame,
                std::optional<std::int64_t> session_id);
    // Rows that were applied to a file on which no lap was driven are pending again.
    void end_session();

    // Whether the last file has had its ten minutes and five laps, and was no slower than the best. The first
    // time on each lap the exporter has to look at the lap times: ask again.
    [[nodiscard]] bool may_reexport(const Seat& seat, std::optional<std::int64_t> session_id,
                                    std::int32_t lap, Instant now);

    // The session is frozen, and the driver has not been told.
    [[nodiscard]] bool owes_frozen_line() const;
    void frozen_line_was_accepted();

private:
    enum class Drives : std::uint8_t { unknown, our_file, perhaps_another, another };
    [[nodiscard]] Drives recognize(const LastExport& last, const telemetry::TelemetryData& frame);
    [[nodiscard]] Drives by_cold_pressures() const;
    void see_pressures(const LastExport& last, const telemetry::TelemetryData& frame);

    const Exporter& exporter_;
    bool session_has_pits_ = false;
    std::int32_t compared_on_lap_ = 0;
    // Since the last file was written
    struct {
        std::uint64_t number = 0;
        PerWheel<float> first{}, now{};  // 0: not told
        bool were_those_of_the_file = false, came_at_once = false;
    } cold_psi_;
    // The numbers of the exports for which ...
    std::uint64_t could_load_ = 0, waiting_logged_ = 0, frozen_told_ = 0, ignored_ = 0;
};

// A tyre cannot be hot and below its cold pressure: then AC runs another file. False without all four
// readings.
[[nodiscard]] bool hot_pressures_below_exported(const PerWheel<float>& hot_psi,
                                                const PerWheel<float>& cold_psi);

}
