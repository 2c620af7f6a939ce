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

}
