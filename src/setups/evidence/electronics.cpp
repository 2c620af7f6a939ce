#include "setups/evidence/electronics.h"

#include "setups/exporter/car_records.h"
#include "setups/log_target.h"

namespace setups::evidence {

std::optional<DialledIn> dialled_in(const telemetry::TelemetryData& frame) {
    const LiveCar live = live_car(frame);
    const VariantKey variant = variant_of(frame);
    return live.shows_preference(variant.wet) ? std::optional(DialledIn{live.levels, variant}) : std::nullopt;
}

std::optional<DialledIn> ElectronicsCapture::step(const telemetry::TelemetryData& frame, double now) {
    const auto live = dialled_in(frame);
    if (!live) return std::nullopt;
    if (std::exchange(candidate_, live) != live || now < candidate_since_) candidate_since_ = now;
    if (live == saved_ || now - candidate_since_ < 2) return std::nullopt;
    return saved_ = live;
}

std::optional<float> BiasCapture::step(const telemetry::TelemetryData& frame, double now) {
    constexpr double meant_after_s = 5 * 60, longest_tick_s = 1;
    const LiveCar live = live_car(frame);
    const bool wet = variant_of(frame).wet;
    const double passed = now - std::exchange(last_seen_at_, now).value_or(now);
    if (!live.is_driving || !tyres_suit(live.tyres, wet) || !is_brake_bias(live.brake_bias))
        return std::nullopt;
    const Chosen shown{rounded(live.brake_bias * 10), wet};
    if (std::exchange(candidate_, shown) != shown) driven_s_ = 0;
    if (passed > 0 && passed < longest_tick_s) driven_s_ += passed;
    if (shown == saved_ || driven_s_ < meant_after_s || shown != before_relief_.value_or(shown))
        return std::nullopt;
    saved_ = shown;
    return static_cast<float>(shown.permille) / 10;
}

void save_chosen_bias(database::Database& db, const Seat& seat, VariantKey variant, float bias) {
    const database::ElectronicsKey key = electronics_key(seat, variant);
    if (const auto saved = database::save_brake_bias_preference(db, key, bias); !saved)
        setup_log.warning("[SETUP] Failed to save the brake bias: {}", saved.error().text);
    else
        setup_log.info("[SETUP] The driver's brake bias for {}/{} ({}) is {:.1f}%", key.car, key.track,
                       key.weather, bias);
}

void save_dialled_in(database::Database& db, const Seat& seat, const DialledIn& dialled) {
    const database::ElectronicsKey key = electronics_key(seat, dialled.variant);
    const AidLevels& levels = dialled.aids;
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

void settle_requests(database::Database& db, const Seat& seat, const AidLevels& before,
                     const DialledIn& now) {
    const auto settle = [&](SetupParameter aid, std::int32_t from, std::int32_t to) {
        if (from == to) return;
        const std::string_view direction =
            name_of(to > from ? SetupDirection::Increase : SetupDirection::Decrease);
        const auto settled = database::settle_driver_requests(db, seat.stored_car(), seat.stored_track(),
                                                              now.variant.wet, name_of(aid), direction);
        if (!settled)
            setup_log.warning("[SETUP] Could not settle requests for {}: {}", name_of(aid),
                              settled.error().text);
        else if (*settled > 0)
            setup_log.info("[SETUP] The driver has turned {} from {} to {} himself: {} request(s) settled",
                           name_of(aid), from, to, *settled);
    };
    settle(SetupParameter::TcLevel, before.tc, now.aids.tc);
    settle(SetupParameter::AbsLevel, before.abs, now.aids.abs);
}

}
