/*
 * Sorts what a frame says about tyres, weather and session into the classes that rules and history
 * use. compound_class() asks the typed tyre first and the compound's name second; tyre_condition()
 * builds on it and falls back to the numeric compound. Session kind and weather form the variant,
 * which condition_key() joins with the tyres into text.
 */
#include "setups/conditions.h"

#include "base/row_for.h"
#include "base/text.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/frame/telemetry_data.h"

#include <fmt/core.h>

namespace setups {

using telemetry::TelemetryData;
using telemetry::Tyre;

std::string_view tyre_condition_as_str(TyreCondition tyres) {
    // In the order of TyreCondition, whose value selects the name.
    constexpr std::array names{"dry", "wet", "soft", "medium", "hard", "unknown"};
    return row_for(names, tyres);
}

CompoundClass compound_class(const TelemetryData& frame) {
    using enum CompoundClass;
    const Tyre tyre = frame.tyre();
    if (tyre == Tyre::wet) return wet;
    if (tyre == Tyre::intermediate) return intermediate;
    const std::string name = lower_ascii(trim(frame.tyre_compound_name));
    // The word may stand anywhere in the lower-cased name, and the first one found wins: a name
    // with both "soft" and "medium" is soft.
    for (const auto& [word, compound] : {std::pair{"soft", soft}, {"medium", medium}, {"hard", hard}})
        if (name.find(word) != name.npos) return compound;
    return name.empty() ? unknown : dry;
}

TyreCondition tyre_condition(const TelemetryData& frame) {
    using enum TyreCondition;
    const CompoundClass named = compound_class(frame);
    if (is_rain_tyre(named)) return wet;
    if (named == CompoundClass::soft) return soft;
    if (named == CompoundClass::medium) return medium;
    if (named == CompoundClass::hard) return hard;
    // compound_class() also answers dry for a name it does not recognise, so its answer is no
    // proof. Only the word itself settles it before the number is asked.
    if (lower_ascii(frame.tyre_compound_name).find("dry") != std::string::npos) return dry;
    switch (frame.tyre_compound) {
        case 0: return dry;
        case 1: return named == CompoundClass::unknown ? wet : unknown;  // beside a name: a place in a list
        case 7:
        case 8: return wet;
        case 16: return soft;
        case 17: return medium;
        case 18: return hard;
        default: return unknown;
    }
}

Tyre fitted_tyre_kind(const TelemetryData& frame) {
    const Tyre named = frame.tyre();
    // In the wet an unknown tyre stays unknown, which tyres_suit() accepts for either weather.
    return named == Tyre::unknown && !frame.session.is_wet() ? Tyre::dry : named;
}

// Whatever is neither unknown nor dry counts as a wet tyre here, an intermediate included.
bool tyres_suit(Tyre tyres, bool wet) { return tyres == Tyre::unknown || (tyres != Tyre::dry) == wet; }

SessionKind session_kind(const telemetry::SessionContext& session) {
    return session.kind().value_or(SessionKind::practice);  // it has to be prepared for something
}

bool setup_conditions_wet(const TelemetryData& frame) {
    const auto& session = frame.session;
    return session.is_wet()
           || (session.track_grip_is_surface && session.track_grip == telemetry::damp_track_grip
               && frame.on_wet_compound());
}

VariantKey variant_of(const TelemetryData& frame) {
    return {session_kind(frame.session), setup_conditions_wet(frame)};
}

std::string condition_suffix(bool wet, TyreCondition tyres) {
    return fmt::format("_{}_{}", wet ? "wet" : "dry", tyre_condition_as_str(tyres));
}

std::string condition_key(VariantKey variant, TyreCondition tyres) {
    return std::string(name_of(variant.session)) + condition_suffix(variant.wet, tyres);
}

}
