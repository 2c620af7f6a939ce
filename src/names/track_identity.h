#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace names {

// Which circuit a simulator means, whatever it calls it.
//
// Keep the identity beside its key: a key resolved again may come back as unknown ("le_mans") or with another
// variant's length ("nurburgring_24h").
struct TrackIdentity {
    std::string key;           // "red_bull_ring"; of an unknown track its name in lower case
    std::string display_name;  // "Red Bull Ring"
    float length_m = 5000;     // of a lap in its layout; 5000 stands in for an unknown one
    bool is_known = false;

    [[nodiscard]] std::optional<float> known_length() const {
        return is_known ? std::optional(length_m) : std::nullopt;
    }
};

// `layout` is what some simulators name beside the track.
[[nodiscard]] TrackIdentity resolve_track_alias(std::string_view name,
                                                std::optional<std::string_view> layout = {});

// Of a track whose name is not at hand any more, only the key and the layout that its rows are stored under.
[[nodiscard]] std::optional<float> lap_length_of_key(std::string_view key,
                                                     std::optional<std::string_view> layout);

// How each known key is written for people: "cota" is the "Circuit of the Americas".
[[nodiscard]] std::map<std::string_view, std::string_view> track_display_names();

}
