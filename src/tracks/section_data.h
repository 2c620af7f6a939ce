/*
 * Holds circuits as plain records and states beside each record how its fields are read from JSON.
 * A description gives the JSON key where it differs from the C++ name and marks what must be
 * present; the other fields are optionals. SectionData joins two maps: a game's name for a track
 * leads to the name of a document, and that to its TrackSections.
 */
#pragma once
#include "base/record/describe.h"
#include "base/result.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

// Circuits cut into named sections, one JSON document for each (assets/tracks/sections/). Positions are
// fractions of the lap, speeds km/h.
namespace tracks {

struct ClassSpeeds {
    // A place on the lap, not a distance before the corner: corner_definition_from_section
    // multiplies it by the track's length.
    float brake_at = 0;
    float peak_speed = 0;
    float entry_speed = 0;
    float apex_speed = 0;
    float section_time = 0;  // seconds
};
constexpr auto description(Of<ClassSpeeds>) {
    using S = ClassSpeeds;
    // All five are required, so a document cannot leave a class half described.
    return record(
        "ClassSpeeds", field<&S::brake_at>("brakeAt", required), field<&S::peak_speed>("peakSpeed", required),
        field<&S::entry_speed>("entrySpeed", required), field<&S::apex_speed>("apexSpeed", required),
        field<&S::section_time>("sectionTime", required));
}

struct RawSection {
    std::string name;
    float in = 0;
    float out = 0;
    // The corner's type does not come from here but from the name and the apex speed.
    std::string type;
    // Empty means that the document says nothing, which is not the same as false.
    std::optional<bool> cuttable;
    // The key is required but the map may be empty; speeds_of then falls back to fixed values.
    std::map<std::string, ClassSpeeds> speeds;  // by class of cars
    std::optional<bool> overtaking_zone;
    std::optional<bool> no_strict_when_wet;
};
constexpr auto description(Of<RawSection>) {
    using S = RawSection;
    return record("RawSection", field<&S::name>(required), field<&S::in>(required), field<&S::out>(required),
                  field<&S::type>(required), field<&S::cuttable>(), field<&S::speeds>(required),
                  field<&S::overtaking_zone>("overtakingZone"),
                  field<&S::no_strict_when_wet>("noStrictWhenWet"));
}

struct RawCorner {
    std::uint32_t turn = 0;
    std::string name;
    float in = 0;
    float out = 0;
    std::string type;
    float brake_at = 0;
    std::optional<std::string> brake;
};
constexpr auto description(Of<RawCorner>) {
    using C = RawCorner;
    return record("RawCorner", field<&C::turn>(required), field<&C::name>(required), field<&C::in>(required),
                  field<&C::out>(required), field<&C::type>(required),
                  field<&C::brake_at>("brakeAt", required), field<&C::brake>());
}

struct TrackSections {
    std::string source;
    std::string display_name;
    std::string display_name_short;
    std::string nationality;
    // Scales the fractions: on 5000 m, a section with in = 0.1 starts at 500 m.
    float length = 0;  // metres
    std::uint32_t pit_boxes = 0;
    bool clockwise = true;
    bool pitlane_fixed = false;
    bool polesitter_on_left = false;
    // Their order decides the numbers of the corners.
    std::vector<RawSection> sections;
    std::optional<std::string> dlc;
    std::optional<std::vector<RawCorner>> corners;
};
constexpr auto description(Of<TrackSections>) {
    using T = TrackSections;
    return record(
        "TrackSections", field<&T::source>(required), field<&T::display_name>("displayName", required),
        field<&T::display_name_short>("displayNameShort", required), field<&T::nationality>(required),
        field<&T::length>(required), field<&T::pit_boxes>("pitBoxes", required),
        field<&T::clockwise>(required), field<&T::pitlane_fixed>("pitlaneFixed", required),
        field<&T::polesitter_on_left>("polesitterOnLeft", required), field<&T::sections>(required),
        field<&T::dlc>(), field<&T::corners>());
}

// Lookups hand out pointers into tracks, so this must outlive them and must not lose entries
// meanwhile.
struct SectionData {
    using Names = std::map<std::string, std::string>;

    std::map<std::string, Names> names;           // by game id: what the game calls a track, and its document
    std::map<std::string, TrackSections> tracks;  // by the name of the document
};

// What the program carries; made once at start and then only read. Whatever does not parse is logged and left
// out.
[[nodiscard]] SectionData built_in_section_data();
[[nodiscard]] SectionData read_section_data(const Result<std::string>& names,
                                            const std::map<std::string, std::string>& documents);

}
