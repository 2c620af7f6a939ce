#pragma once
#include "base/record/describe.h"
#include "base/result.h"

#include <string_view>

namespace telemetry::iracing {

namespace yaml_detail {
[[nodiscard]] Result<> read(const records::Type& type, void* value, std::string_view text);
}

// A described record from a YAML text. Keys that it does not list are skipped; a listed one that stands there
// twice, or holds something else, refuses the whole text.
template <class T>
[[nodiscard]] Result<T> from_yaml(std::string_view text) {
    T value{};
    TRY(yaml_detail::read(records::type_of<T>, &value, text));
    return value;
}

}
