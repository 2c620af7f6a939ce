#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

// The game names its tracks only by numbers. What we take them for stands in
// assets/forza/track_ordinals.json, and is believed only once a lap was as long as it should be.
namespace telemetry::forza {

struct TrackName {
    std::string key;
    std::optional<std::string> layout;
    std::optional<std::string> former;  // until a lap had confirmed which track it is
};
// "forza_530" for a track that no lap has confirmed.
[[nodiscard]] TrackName name_of_track(std::int32_t ordinal);
[[nodiscard]] bool is_rejected(std::int32_t ordinal);

// Verdicts last as long as the program, and none of a rejected track is withdrawn.
void judge_track(std::int32_t ordinal, float measured_lap);

// The confirmed tracks are known from the first lap on when the program starts again, so that one track's
// laps are not stored under two names every evening. Both wait for the disk.
void keep_confirmed_tracks(const std::filesystem::path& file);
void save_confirmed_tracks();  // when there is something new

}
