#include "setups/evidence/electronics.h"

#include "setups/evidence/moment.h"

namespace setups::evidence {

bool tells_levels(const telemetry::TelemetryData& frame) {
    return Moment{frame}.is_driving() && is_valid_level(frame.tc_level) && is_valid_level(frame.abs_level);
}

std::optional<DialledIn> dialled_in(const telemetry::TelemetryData& frame) {
    if (!tells_levels(frame)) return std::nullopt;
    const VariantKey variant = variant_of(frame);
    if (!tyres_suit(fitted_tyre_kind(frame), variant.wet)) return std::nullopt;
    return DialledIn{frame.tc_level, frame.tc2_level, frame.abs_level, frame.engine_map, variant};
}

std::optional<DialledIn> ElectronicsCapture::step(const telemetry::TelemetryData& frame, double now) {
    const auto live = dialled_in(frame);
    if (!live) return std::nullopt;
    if (std::exchange(candidate_, live) != live || now < candidate_since_) candidate_since_ = now;
    if (live == saved_ || now - candidate_since_ < 2) return std::nullopt;
    return saved_ = live;
}

void save_dialled_in(database::Database& db, const Seat& seat, const DialledIn& levels) {
    const database::ElectronicsKey key{seat.track_key, seat.car, levels.variant.wet ? "wet" : "dry",
                                       std::string(session_kind_as_str(levels.variant.session))};
    const auto saved = database::save_electronics_preference(
        db, key, {levels.tc, levels.tc2, levels.abs, levels.engine_map});
    if (!saved)
        setup_log.warning("[SETUP] CVX-3949: Failed to save electronics preference: {}", saved.error().text);
    else if (*saved)
        setup_log.info(
            "[SETUP] CVX-3949: Captured live electronics on track TC:{} TC2:{} ABS:{} ECU:{} for {}/{} "
            "({}_{})",
            levels.tc, levels.tc2, levels.abs, levels.engine_map, key.car, key.track, key.session_type,
            key.weather);
}

}
