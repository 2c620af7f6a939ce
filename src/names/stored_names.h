#pragma once
#include <string>
#include <string_view>

namespace names {

// Track and car travel side by side through every store, both as texts and in no fixed order. A type for each
// keeps them from being swapped. Each store brings a name into the form that its table holds, so any form
// that a simulator, a session or a page gives will do, unless the function says otherwise.
struct TrackName {
    std::string text;

    operator std::string_view() const { return text; }  // NOLINT(google-explicit-constructor): it is a text
    auto operator<=>(const TrackName&) const = default;
};
struct CarName {
    std::string text;

    operator std::string_view() const { return text; }  // NOLINT(google-explicit-constructor): it is a text
    auto operator<=>(const CarName&) const = default;
};

}
