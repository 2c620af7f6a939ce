#include "setups/variant_key.h"

#include "base/text.h"

namespace setups {

std::string_view session_kind_as_str(SessionKind kind) {
    constexpr std::array<std::string_view, 3> words{"practice", "qualifying", "race"};
    return words[static_cast<std::size_t>(kind)];
}

std::string VariantKey::text() const {
    return std::string(session_kind_as_str(session)) + (wet ? "_wet" : "_dry");
}

std::optional<VariantKey> parse_setup_variant_key(std::string_view key) {
    const std::string lowered = lower_ascii(key);
    const auto parts = split(lowered, '_');
    if (parts.size() != 2) return std::nullopt;
    VariantKey parsed{.wet = parts[1] == "wet"};
    if (parts[0] == "race") parsed.session = SessionKind::race;
    if (parts[0] == "qualifying" || parts[0] == "qualy" || parts[0] == "quali")
        parsed.session = SessionKind::qualifying;
    return parsed;
}

}
