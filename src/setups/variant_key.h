#pragma once
#include "telemetry/frame/session_kind.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace setups {

using telemetry::SessionKind;

// Which of the six variants of a setup.
struct VariantKey {
    SessionKind session = SessionKind::practice;
    bool wet = false;

    [[nodiscard]] std::string text() const;  // "race_wet"
    [[nodiscard]] constexpr std::string_view weather() const { return wet ? "wet" : "dry"; }
    [[nodiscard]] constexpr std::size_t index() const {
        return static_cast<std::size_t>(session) + (wet ? 3 : 0);
    }
    bool operator==(const VariantKey&) const = default;
};

inline constexpr VariantKey practice_dry{SessionKind::practice, false},
    qualifying_dry{SessionKind::qualifying, false}, race_dry{SessionKind::race, false},
    practice_wet{SessionKind::practice, true}, qualifying_wet{SessionKind::qualifying, true},
    race_wet{SessionKind::race, true};
inline constexpr std::array variant_keys{practice_dry, qualifying_dry, race_dry,
                                         practice_wet, qualifying_wet, race_wet};

}
