#pragma once
#include <fmt/core.h>

#include <optional>
#include <string>

namespace coaching {

// As the logs write what may be absent: "Some(7)", "None"
template <class T>
[[nodiscard]] std::string optional_text(const std::optional<T>& value) {
    return value ? fmt::format("Some({})", *value) : "None";
}

}
