#pragma once
#include "names/games.h"
#include "tracks/section_data.h"

#include <optional>
#include <string_view>

// The sections of the track that a game means. Null: there are none for it.
namespace tracks {

// Takes the game's own name of the track, not a key.
[[nodiscard]] const TrackSections* lookup_track_sections(const SectionData& data, names::GameKind game,
                                                         std::string_view track_name,
                                                         std::optional<std::string_view> layout);

// Only by a name that stands in the table of names.
[[nodiscard]] const TrackSections* find_sections_exact(const SectionData& data, std::string_view game_id,
                                                       std::string_view track_name,
                                                       std::optional<std::string_view> layout);
// Also by words that a name of the table has in common with the track's.
[[nodiscard]] const TrackSections* find_sections_by_name(const SectionData& data, std::string_view game_id,
                                                         std::string_view track_name,
                                                         std::optional<std::string_view> layout);
// Whether the table tells the layouts of the track apart, so that a looser match would take the wrong one.
[[nodiscard]] bool has_layout_specific_keys(const SectionData& data, std::string_view game_id,
                                            std::string_view track_name);

}
