#include "telemetry/acc/reader.h"

#include "telemetry/acc/connect.h"
#include "telemetry/acc/frame.h"
#include "telemetry/acc/log_target.h"
#include "telemetry/acc/session.h"
#include "telemetry/shared/liveness.h"

namespace telemetry::acc {
namespace {

using Kind = TelemetryError::Kind;

class Reader final : public TelemetryReader {
public:
    Reader(const ReaderOptions& options, const Clock& clock)
        : options_(options), clock_(&clock), pages_(options.shared_memory_folder) {}

    tl::expected<void, TelemetryError> connect() override {
        if (auto connected = connect_to_pages(pages_); !connected) return connected;
        target.info("Connected to Assetto Corsa Competizione");
        return {};
    }

    tl::expected<TelemetryData, TelemetryError> read_frame() override {
        if (auto fresh = take_new_pages(clock_->now()); !fresh) return tl::unexpected(fresh.error());
        TelemetryData frame = car_frame(pages_, track_length(), heading_);
        heading_ = *frame.player_heading;
        frame.cold_tyre_pressure = cold_pressures_.update(pages_.graphics, frame.speed);
        frame.game_session_status = game_session_status(pages_.graphics[graphics::status]);
        frame.session = session_.context(pages_);
        return frame;
    }

    void disconnect() override {
        *this = Reader(options_, *clock_);
        target.info("[DISCONNECTED] Disconnected from ACC");
    }

    [[nodiscard]] std::string_view game_name() const override { return "Assetto Corsa Competizione"; }
    [[nodiscard]] FeatureFlags feature_flags() const override { return {.grip_feedback = true}; }
    [[nodiscard]] bool is_in_menus() const override { return stale_status_ == status_off; }

private:
    tl::expected<void, TelemetryError> take_new_pages(Instant now) {
        if (!pages_.graphics.copy_frame()) return tl::unexpected(TelemetryError{Kind::NotConnected});
        const std::int32_t packet = pages_.graphics[graphics::packet];
        const bool changed = last_packet_ != packet;
        last_packet_ = packet;
        if (stale_timer_.check(changed, now, std::chrono::seconds(3))) {
            stale_status_ = pages_.graphics[graphics::status];
            if (!std::exchange(stale_reason_logged_, true)) log_why_stale(pages_.graphics);
            return tl::unexpected(TelemetryError{Kind::ConnectionStale});
        }
        if (!changed) return tl::unexpected(TelemetryError{Kind::NoNewData});
        stale_status_.reset();
        pages_.physics.copy_frame();
        pages_.statics.copy();
        return {};
    }

    [[nodiscard]] float track_length() const {
        constexpr float usual_length = 5793;
        const float length = pages_.statics[statics::track_length];
        return length > 100 ? length : usual_length;
    }

    ReaderOptions options_;
    const Clock* clock_;
    Pages pages_;
    StaleTimer stale_timer_;
    std::optional<std::int32_t> last_packet_;
    std::optional<std::int32_t> stale_status_;
    bool stale_reason_logged_ = false;
    float heading_ = 0;
    ColdPressures cold_pressures_;
    SessionMemory session_;
};

}

std::unique_ptr<TelemetryReader> make_reader(const ReaderOptions& options, const Clock& clock) {
    return std::make_unique<Reader>(options, clock);
}

}
