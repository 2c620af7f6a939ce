/*
 * Tells three kinds of session apart and names each.
 */
#pragma once
#include "base/record/describe.h"

#include <cstdint>

namespace telemetry {

enum class SessionKind : std::uint8_t { practice, qualifying, race };
constexpr auto description(Of<SessionKind>) {
    /* Keep the enumerators' order: only position links name to value. */
    return enumeration("SessionKind", "practice", "qualifying", "race");
}

}
