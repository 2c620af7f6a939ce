/*
 * Turns the published session text into records and answers questions about them. Parsing cuts the
 * bytes at the first zero, brings them to UTF-8, puts names into quotes line by line and hands the
 * result to the YAML reader, which fills a SessionText. The lookups then search its lists by
 * number or car index and return pointers into them, null where a section or entry is absent.
 * Sector splits are folded to three on their own.
 */
#include "telemetry/iracing/session_text.h"

#include "base/numbers.h"
#include "base/text.h"
#include "base/utf16.h"
#include "telemetry/iracing/log_target.h"
#include "telemetry/iracing/yaml.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>

namespace telemetry::iracing {
namespace {

// The code page that the simulator writes names in which have no UTF-8.
std::string from_windows_1252(std::string_view text) {
    constexpr std::u16string_view from_0x80 =
        u"\u20AC\uFFFD\u201A\u0192\u201E\u2026\u2020\u2021\u02C6\u2030\u0160\u2039\u0152\uFFFD\u017D\uFFFD"
        u"\uFFFD\u2018\u2019\u201C\u201D\u2022\u2013\u2014\u02DC\u2122\u0161\u203A\u0153\uFFFD\u017E\u0178";
    std::u16string letters;
    for (const char c : text) {
        const auto code = static_cast<unsigned char>(c);
        // Outside 0x80 to 0x9F a byte is its own code point: 0xE9 stays U+00E9, while 0x80 goes
        // through the table and becomes U+20AC.
        letters += code >= 0x80 && code < 0xA0 ? from_0x80[code - 0x80U] : static_cast<char16_t>(code);
    }
    return utf8_from_utf16(letters);
}

// The simulator writes what people call themselves without quotes, and "? ?" or "*Ace" is no YAML.
void append_line(std::string& yaml, std::string_view line) {
    constexpr std::array<std::string_view, 7> keys{"UserName", "TeamName",        "AbbrevName",   "Initials",
                                                   "ClubName", "DriverSetupName", "FrequencyName"};
    // A line with ": " holds something other than spaces and dashes, namely that colon, so the key
    // begins at or before it and both substr calls stay in range.
    const std::size_t key = line.find_first_not_of(" -"), colon = line.find(": ");
    const bool is_name = colon != std::string_view::npos
                         && std::ranges::find(keys, line.substr(key, colon - key)) != keys.end();
    const std::string_view name = is_name ? trim(line.substr(colon + 2)) : "";
    // Quoted already: one pair of double quotes around the whole, with no backslash that YAML
    // would take for an escape. Other names go into single quotes, where the apostrophe alone
    // needs doubling: O'Neil becomes 'O''Neil'.
    const bool is_quoted = name.size() >= 2 && name.front() == '"' && name.find('"', 1) == name.size() - 1
                           && name.find('\\') == std::string_view::npos;
    if (name.empty() || is_quoted)
        yaml.append(line);
    else
        yaml.append(line.substr(0, colon)).append(": '").append(replace_all(name, "'", "''")).append("'");
    yaml += '\n';
}

std::string with_quoted_names(std::string_view text) {
    std::string yaml;
    yaml.reserve(text.size() + text.size() / 8);
    for (const std::string_view line : split(text, '\n')) append_line(yaml, line);
    return yaml;
}

// The first match, or null. The pointer leads into `list`, which must therefore outlive it.
template <class List, class Member, class Value>
auto find_in(const List& list, Member member, const Value& value) {
    const auto found = std::ranges::find(list, value, member);
    return found == list.end() ? nullptr : &*found;
}

}

Result<SessionText> parse_session_text(std::span<const std::byte> published) {
    const auto end = std::ranges::find(published, std::byte{0});
    const std::string_view text(reinterpret_cast<const char*>(published.data()),
                                static_cast<std::size_t>(end - published.begin()));
    // The encoding is settled for the text as a whole and before the quoting: one invalid sequence
    // makes the entire text count as Windows-1252.
    return from_yaml<SessionText>(is_utf8(text) ? with_quoted_names(text)
                                                : with_quoted_names(from_windows_1252(text)));
}

SectorStarts three_sectors(const SplitTimeInfo& info) {
    std::vector<float> starts;
    for (const SectorEntry& sector : info.sectors)
        if (sector.start >= 0 && sector.start <= 1) starts.push_back(sector.start);
    std::ranges::sort(starts);
    const std::vector<float> splits(std::ranges::upper_bound(starts, 0.0F), starts.end());

    const auto nearest = [](auto from, auto to, float place) {
        return std::min_element(
            from, to, [&](float a, float b) { return std::fabs(a - place) < std::fabs(b - place); });
    };
    constexpr float third = 1.0F / 3, two_thirds = 2.0F / 3;
    SectorStarts three{0, third, two_thirds};
    if (splits.size() >= 2) {
        // The last split is held back from the first choice, so that the second has one left to
        // choose and stands behind it. From 0.2, 0.35, 0.5 and 0.7 come 0.35 and then 0.7. With
        // fewer than two splits the even thirds remain.
        const auto first = nearest(splits.begin(), splits.end() - 1, third);
        three = {0, *first, *nearest(first + 1, splits.end(), two_thirds)};
    }
    target.info("[IRACING] Sector boundaries: {} (folded from {} splits {})", three, starts.size(), starts);
    return three;
}

std::string SessionText::track() const {
    if (!weekend) return "Unknown";
    return weekend->track_display_name.value_or(weekend->track_name.value_or("Unknown"));
}

std::optional<float> SessionText::track_length() const {
    if (!weekend || !weekend->track_length) return std::nullopt;
    const auto parts = words(*weekend->track_length);
    const auto kilometres = parts.empty() ? std::nullopt : number_from<float>(parts[0]);
    // "7.00 km" gives 7000. A missing number compares as less than 0, so it ends as null just like
    // a length of zero.
    return kilometres > 0.0F ? std::optional(*kilometres * 1000) : std::nullopt;
}

std::optional<RaceStart> SessionText::race_start() const {
    if (!weekend || !weekend->options || !weekend->options->standing_start) return std::nullopt;
    return RaceStart{.is_rolling = *weekend->options->standing_start == 0};
}

bool SessionText::has_fixed_setup() const {
    return weekend && weekend->options && weekend->options->fixed_setup == 1;
}

const SessionEntry* SessionText::session(std::int32_t number) const {
    return session_info ? find_in(session_info->sessions, &SessionEntry::number, number) : nullptr;
}

const DriverEntry* SessionText::driver(std::int32_t car_index) const {
    return driver_info ? find_in(driver_info->drivers, &DriverEntry::car_index, car_index) : nullptr;
}

const ResultsEntry* SessionText::results(std::int32_t session_number, std::int32_t car_index) const {
    const SessionEntry* entry = session(session_number);
    // The last session stands in for an unknown number, not for a known session that has no
    // results yet: that one gives null.
    if (!entry && session_info && !session_info->sessions.empty()) entry = &session_info->sessions.back();
    return entry && entry->results ? find_in(*entry->results, &ResultsEntry::car_index, car_index) : nullptr;
}

const GridEntry* SessionText::on_grid(std::int32_t session_number, std::int32_t car_index) const {
    // A heat's own grid decides alone: a car missing from it is not looked up in qualifying.
    if (const SessionEntry* heat = session(session_number); heat && heat->grid)
        return find_in(*heat->grid, &GridEntry::car_index, car_index);
    return qualifying && qualifying->results ? find_in(*qualifying->results, &GridEntry::car_index, car_index)
                                             : nullptr;
}

// Races against the computer leave the names of the classes empty: one that drives a single model is called
// like it.
std::optional<std::string> SessionText::class_of(const DriverEntry& driver) const {
    const std::string_view name = trim(driver.car_class ? std::string_view(*driver.car_class) : "");
    if (!name.empty()) return std::string(name);
    if (!driver.class_id || !driver_info) return std::nullopt;
    // Two models within the class, or no model given for this driver, lead to a name such as
    // "Class 12".
    const bool one_model = std::ranges::all_of(driver_info->drivers, [&](const DriverEntry& other) {
        return other.class_id != driver.class_id || other.short_car == driver.short_car;
    });
    return one_model && driver.short_car ? driver.short_car : fmt::format("Class {}", *driver.class_id);
}

}
