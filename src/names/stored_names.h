#pragma once
#include "names/car_keys.h"
#include "names/track_keys.h"

#include <compare>
#include <string>

namespace names {

// Track and car travel side by side through every store, both as texts and in no fixed order. A type for each
// keeps them from being swapped. Callers pass any form that a simulator, a session or a page gives; the store
// says which one its table holds, since a wrong form would find no rows and nobody would notice:
//
//     db.rows<Goal>("SELECT ... WHERE track_name = ?1 AND car_name = ?2", track.folded(), car.key())
struct TrackName {
    std::string text;  // as it was given

    [[nodiscard]] std::string folded() const { return fold_name_accents(text); }
    auto operator<=>(const TrackName&) const = default;  // NOLINT(modernize-use-nullptr): there is none
};
struct CarName {
    std::string text;  // as it was given

    [[nodiscard]] std::string display_name() const { return normalize_car_display_name(text); }
    [[nodiscard]] std::string key() const { return canonical_content_key(display_name()); }
    // The other way round, as the setup history was always stored
    [[nodiscard]] std::string display_name_of_key() const {
        return normalize_car_display_name(canonical_content_key(text));
    }
    auto operator<=>(const CarName&) const = default;  // NOLINT(modernize-use-nullptr): there is none
};

}
