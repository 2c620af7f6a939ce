#pragma once
#include <fmt/format.h>

#include <optional>
#include <string>

namespace telemetry {

// "Some(12)" or "None", as the log has always had them.
template <class T>
std::string option_text(const std::optional<T>& value) {
    return value ? fmt::format("Some({})", *value) : "None";
}

}
