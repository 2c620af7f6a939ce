#include "voice/persona_names.h"

#include "base/assets.h"
#include "base/log.h"
#include "base/record/json.h"

#include <algorithm>
#include <cstdint>
#include <map>

namespace voice {
namespace {

using NamesByLanguage = std::map<std::string, PersonaNames>;

// Any other voice has a name by chance, but always the same one.
std::size_t place_by_hash(std::string_view voice_id) {
    std::uint64_t hash = 14'695'981'039'346'656'037U;  // FNV-1a
    for (const char c : voice_id) hash = (hash ^ static_cast<unsigned char>(c)) * 1'099'511'628'211U;
    return hash % std::tuple_size_v<decltype(PersonaNames::male)>;
}

std::size_t place_of(std::string_view voice_id) {
    constexpr std::array<std::string_view, 15> places{"1",  "2",  "3",  "4",  "5",  "12", "13", "14",
                                                      "15", "23", "24", "25", "34", "35", "45"};
    std::string digits;
    std::ranges::copy_if(voice_id.substr(std::min<std::size_t>(1, voice_id.size())),
                         std::back_inserter(digits), [](char c) { return c >= '0' && c <= '9'; });
    const auto place = std::ranges::find(places, digits);
    return place == places.end() ? place_by_hash(voice_id) : static_cast<std::size_t>(place - places.begin());
}

}

const PersonaNames* persona_names_for_language(std::string_view language) {
    static const NamesByLanguage all = [] {
        auto read = asset("voices/first_names.json").and_then(from_json<NamesByLanguage>);
        if (!read) log_error("Failed to read the first names of the voices: {}", read.error().text);
        return read.value_or(NamesByLanguage());
    }();
    const auto names = all.find(std::string(language));
    return names == all.end() ? nullptr : &names->second;
}

std::optional<std::string> voice_persona_name(std::string_view voice_id, std::string_view language) {
    const PersonaNames* names = persona_names_for_language(language);
    if (!names) return std::nullopt;
    const bool female = voice_id.find_first_of("Ff") != std::string_view::npos;
    return (female ? names->female : names->male)[place_of(voice_id)];
}

}
