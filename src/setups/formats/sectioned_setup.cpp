/*
 * Turns the text of a setup into a map of sections and back. Both parsers cut the text into lines
 * and pass them to the same reader; the LMU one also refuses some section names and keeps the
 * header before the first section. Lookups answer with nothing for a section or key that is
 * missing, and the setters create both as needed. `sections_text` writes the sections only, so a
 * caller that wants the header has to put `raw_header` in front itself.
 */
#include "setups/formats/sectioned_setup.h"

#include "base/byte_order_mark.h"
#include "base/record/json.h"
#include "base/text.h"
#include "setups/log_target.h"

#include <span>

namespace setups {
namespace {

using Lines = std::span<const std::string_view>;

// The lines are views into `text`, which has to outlive them; `read_sections` copies what it
// keeps. Cutting at the line feed and dropping one carriage return reads Windows and Unix line
// ends alike.
Result<std::vector<std::string_view>> lines_of(std::string_view text) {
    if (!is_utf8(text)) return fail("stream did not contain valid UTF-8");
    auto lines = split(without_byte_order_mark(text), '\n');
    for (std::string_view& line : lines)
        if (line.ends_with('\r')) line.remove_suffix(1);
    return lines;
}

// Only the outside is trimmed: "[ A ]" names " A ", and "[]" names an empty section.
std::optional<std::string_view> section_name(std::string_view line) {
    line = trim(line);
    if (!line.starts_with('[') || !line.ends_with(']')) return std::nullopt;
    return line.substr(1, line.size() - 2);
}

// The first equals sign divides, so "a=b=c" gives "a" and "b=c". A comment behind a value stays
// part of the value; `click` cuts it off.
std::optional<std::pair<std::string_view, std::string_view>> pair_in(std::string_view line) {
    line = trim(line);
    const std::size_t equals = line.find('=');
    if (equals == std::string_view::npos || line.starts_with(';') || line.starts_with("//"))
        return std::nullopt;
    return std::pair(trim(line.substr(0, equals)), trim(line.substr(equals + 1)));
}

SectionedSetup read_sections(Lines lines, bool (*accepts)(std::string_view name)) {
    SectionedSetup setup;
    // A std::map does not move its elements when others are added, so this pointer stays good
    // while sections are created. It is null before the first section and after a refused name,
    // which drops the pairs there instead of adding them to the section before. A section that
    // comes twice is filled further.
    SectionedSetup::Section* current = nullptr;
    for (const std::string_view line : lines) {
        if (const auto name = section_name(line))
            current = accepts(*name) ? &setup.sections[std::string(*name)] : nullptr;
        else if (const auto pair = pair_in(line); pair && current)
            (*current)[std::string(pair->first)] = pair->second;
    }
    return setup;
}

// The last test refuses a name that `for_one_line` would shorten, which is one with control
// characters.
bool is_valid_lmu_section_name(std::string_view name) {
    return !name.empty() && name.size() <= 64 && name.find("..") == std::string_view::npos
           && name.find_first_of("/\\") == std::string_view::npos && for_one_line(name) == name;
}

bool lmu_accepts(std::string_view name) {
    if (is_valid_lmu_section_name(name)) return true;
    lmu_parser_log.info("[LMU_PARSER] Rejected invalid section name: {}", json_quoted(name));
    return false;
}

std::optional<std::string> vehicle_in(Lines header) {
    for (const std::string_view line : header) {
        const auto pair = pair_in(line);
        // A line without a pair gets an empty key, which matches none of the three, so `pair`
        // holds a value wherever it is read below. The first line that matches decides.
        const std::string key = pair ? lower(pair->first) : "";
        if (key != "vehicle" && key != "car" && key != "vehicleclasssetting") continue;
        std::string_view value = pair->second;
        while (value.starts_with('"')) value.remove_prefix(1);
        while (value.ends_with('"')) value.remove_suffix(1);
        return std::string(value);
    }
    return std::nullopt;
}

// Empty lines at the end go, while those at the start and in between stay. A header of nothing but
// blank lines counts as none.
std::optional<std::string> joined(Lines header) {
    while (!header.empty() && trim(header.back()).empty()) header = header.first(header.size() - 1);
    if (header.empty()) return std::nullopt;
    std::string text(header.front());
    for (const std::string_view line : header.subspan(1)) text.append("\n").append(line);
    return text;
}

}

std::optional<std::string_view> SectionedSetup::text(std::string_view section, std::string_view key) const {
    const auto keys = sections.find(section);
    if (keys == sections.end()) return std::nullopt;
    const auto value = keys->second.find(key);
    return value == keys->second.end() ? std::nullopt : std::optional<std::string_view>(value->second);
}

std::optional<std::int32_t> SectionedSetup::whole(std::string_view section, std::string_view key) const {
    return number_from<std::int32_t>(text(section, key).value_or(""));
}

std::optional<std::int32_t> SectionedSetup::click(std::string_view section, std::string_view key) const {
    const std::string_view value = text(section, key).value_or("");
    // Without a comment `find` gives npos, and `substr` then keeps the whole text. "12//56.0:44.0"
    // is cut to "12".
    return number_from<std::int32_t>(trim(value.substr(0, value.find("//"))));
}

void SectionedSetup::set(std::string_view section, std::string_view key, std::string text) {
    sections[std::string(section)][std::string(key)] = std::move(text);
}

void SectionedSetup::set(std::string_view section, std::string_view key, std::int32_t value) {
    set(section, key, std::to_string(value));
}

void SectionedSetup::set_click(std::string_view section, std::string_view key, std::int32_t value) {
    // A missing or unreadable click compares unequal to every number and so is written. With
    // "12//56.0:44.0" in place, 12 changes nothing, while 13 replaces the whole text by "13".
    if (click(section, key) != value) set(section, key, value);
}

std::string SectionedSetup::sections_text() const {
    std::string text;
    for (const auto& [name, keys] : sections) {
        text.append("[").append(name).append("]\n");
        for (const auto& [key, value] : keys) text.append(key).append("=").append(value).append("\n");
        text += '\n';
    }
    return text;
}

Result<SectionedSetup> parse_setup_sections(std::string_view text) {
    const auto lines = TRY(lines_of(text));
    return read_sections(lines, [](std::string_view) { return true; });
}

Result<SectionedSetup> parse_lmu_setup_sections(std::string_view text) {
    const auto lines = TRY(lines_of(text));
    // The first line in section form ends the header, even if its name is refused afterwards.
    // Without such a line the whole text is header.
    const Lines header(lines.begin(),
                       std::ranges::find_if(lines, [](auto line) { return section_name(line).has_value(); }));
    SectionedSetup setup = read_sections(lines, lmu_accepts);
    setup.raw_header = joined(header);
    setup.vehicle = vehicle_in(header);
    return setup;
}

std::string for_one_line(std::string_view name) {
    std::string kept;
    for (std::size_t i = 0; i < name.size(); ++i) {
        // A plain char may be signed; bytes from 0x80 up would then be negative, and the test for
        // 0x20 below would drop every letter beyond ASCII.
        const auto byte = [&](std::size_t at) { return static_cast<unsigned char>(name[at]); };
        // In UTF-8 these control characters take two bytes, and both have to go: C2 85 is dropped,
        // while C2 A9 fails this test and is kept byte by byte.
        if (byte(i) == 0xC2 && i + 1 < name.size() && byte(i + 1) >= 0x80 && byte(i + 1) <= 0x9F)
            ++i;  // U+0080 to U+009F
        else if (byte(i) >= 0x20 && byte(i) != 0x7F)
            kept += name[i];
    }
    return kept;
}

}
