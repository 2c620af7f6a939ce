#pragma once
#include "setups/variant_key.h"

namespace telemetry {
struct SessionContext;
struct TelemetryData;
enum class Tyre : std::uint8_t;
}

// What a frame says about session, weather and tyres.
namespace setups {

// Under which the history is kept. An intermediate is wet.
enum class TyreCondition : std::uint8_t { dry, wet, soft, medium, hard, unknown };
[[nodiscard]] std::string_view tyre_condition_as_str(TyreCondition tyres);
[[nodiscard]] TyreCondition tyre_condition(const telemetry::TelemetryData& frame);

// For the rules. `dry`: a slick, or any name that is none of the others.
enum class CompoundClass : std::uint8_t { dry, wet, intermediate, soft, medium, hard, unknown };
[[nodiscard]] CompoundClass compound_class(const telemetry::TelemetryData& frame);
[[nodiscard]] constexpr bool is_rain_tyre(CompoundClass compound) {
    return compound == CompoundClass::wet || compound == CompoundClass::intermediate;
}

// Whose weather the levels belong to that the driver has dialled in. Without a name that says it, nobody is
// on wets in the dry.
[[nodiscard]] telemetry::Tyre fitted_tyre_kind(const telemetry::TelemetryData& frame);
[[nodiscard]] bool tyres_suit(telemetry::Tyre tyres, bool wet);  // unknown ones suit both

[[nodiscard]] SessionKind session_kind(const telemetry::SessionContext& session);
// Also on a damp track, once the driver has fitted wets.
[[nodiscard]] bool setup_conditions_wet(const telemetry::TelemetryData& frame);
[[nodiscard]] VariantKey variant_of(const telemetry::TelemetryData& frame);

// "practice_dry_dry"
[[nodiscard]] std::string condition_key(VariantKey variant, TyreCondition tyres);
// "_dry_dry": that of every kind of session.
[[nodiscard]] std::string condition_suffix(bool wet, TyreCondition tyres);

}
