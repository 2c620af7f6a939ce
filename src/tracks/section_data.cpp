/*
 * Parses the circuits' JSON documents and the table of names that leads to them, and gathers both
 * in one SectionData. Failures stay local: a bad document is left out while the others are kept,
 * and an unusable table leaves the names empty.
 */
#include "tracks/section_data.h"

#include "base/assets.h"
#include "base/log.h"
#include "base/record/json.h"

namespace tracks {
namespace {

using AllNames = std::map<std::string, SectionData::Names>;

AllNames read_names(const Result<std::string>& text) {
    // An error from getting the text passes through unchanged; only a parse error gets the prefix.
    auto names = text.and_then([](const std::string& json) {
        return from_json<AllNames>(json).map_error(
            [](const Error& error) { return Error{"Failed to parse track map: " + error.text}; });
    });
    if (!names) {
        log_info("[CREWCHIEF] Failed to load track name mapping: {}", names.error().text);
        return {};
    }
    for (const auto& [game, keys] : *names)
        log_info("[CREWCHIEF] {} track mappings for {}", keys.size(), game);
    // Without the move, returning through the reference would copy the whole map.
    return std::move(*names);
}

}

SectionData read_section_data(const Result<std::string>& names,
                              const std::map<std::string, std::string>& documents) {
    SectionData data;
    for (const auto& [name, text] : documents) {
        // The names are not checked against the documents, so a name may lead to one that was
        // dropped here.
        auto sections = from_json<TrackSections>(text);
        if (sections)
            data.tracks.emplace(name, std::move(*sections));
        else
            log_info("[CREWCHIEF] Failed to parse {}: {}", name, sections.error().text);
    }
    log_info("[CREWCHIEF] Parsed {} tracks from embedded data", data.tracks.size());
    data.names = read_names(names);
    if (data.tracks.empty())
        log_info("[CREWCHIEF] No CrewChief track data available");
    else
        log_info("[CREWCHIEF] Loaded section data for {} tracks across {} games", data.tracks.size(),
                 data.names.size());
    return data;
}

SectionData built_in_section_data() {
    const auto documents = asset_table("tracks/sections");
    if (!documents)
        log_info("[CREWCHIEF] Failed to load embedded CrewChief section data: {}", documents.error().text);
    return read_section_data(asset("tracks/section_names.json"), documents.value_or(StringTable{}));
}

}
