#pragma once
#include "names/edition.h"
#include "names/games.h"
#include "settings/sections/overlays.h"

#include <array>
#include <span>
#include <string>
#include <string_view>

namespace overlays {

// What an overlay is, beside where it stands (settings::overlay_rows).
struct Overlay {
    using Capability = bool names::GameCapabilities::*;

    std::string_view key, title;
    names::Edition edition;
    std::array<std::string_view, 4> feeds;  // that its page reads; the rest is empty
    Capability needs = nullptr;             // of the game; null: nothing

    [[nodiscard]] std::string label() const;  // of its window
    [[nodiscard]] bool is_offered_by(names::GameKind game) const;
};

[[nodiscard]] std::span<const Overlay> catalogue();
// By its key or another name that it goes by. Null: there is none.
[[nodiscard]] const Overlay* find_overlay(std::string_view name);
[[nodiscard]] const Overlay* overlay_in_window(std::string_view label);

}
