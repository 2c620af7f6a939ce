#pragma once
#include "base/result.h"
#include "setups/clicks.h"

#include <map>
#include <optional>
#include <string>
#include <string_view>

// The setups of Assetto Corsa, RaceRoom and Le Mans Ultimate: "[SECTION]", then lines of "key=value".
namespace setups {

struct SectionedSetup {
    using Section = std::map<std::string, std::string, std::less<>>;

    std::map<std::string, Section, std::less<>> sections;
    std::optional<std::string> raw_header;  // LMU: the lines before the first section, as they stood
    std::optional<std::string> vehicle;     // LMU: what the header names

    [[nodiscard]] std::optional<std::string_view> text(std::string_view section, std::string_view key) const;
    [[nodiscard]] std::optional<std::int32_t> whole(std::string_view section, std::string_view key) const;
    // LMU writes what a click means behind it: "12//56.0:44.0"
    [[nodiscard]] std::optional<std::int32_t> click(std::string_view section, std::string_view key) const;

    void set(std::string_view section, std::string_view key, std::string text);
    void set(std::string_view section, std::string_view key, std::int32_t value);
    // Such a comment stays for as long as its number does.
    void set_click(std::string_view section, std::string_view key, std::int32_t value);

    // Sorted, so that the same setup always gives the same bytes.
    [[nodiscard]] std::string sections_text() const;

    bool operator==(const SectionedSetup&) const = default;
};

// Of a doubled key the last holds; comments and lines that are neither section nor pair are dropped. Both
// refuse only a text that is not UTF-8.
[[nodiscard]] Result<SectionedSetup> parse_setup_sections(std::string_view text);
[[nodiscard]] Result<SectionedSetup> parse_lmu_setup_sections(std::string_view text);

// A name from a game or a mod, so that it cannot end the line of a file that it is written into.
[[nodiscard]] std::string for_one_line(std::string_view name);

}
