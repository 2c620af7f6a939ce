#include "performance/graphics/ac_evo_log.h"

#include "base/text.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>
#include <fstream>

namespace performance {
namespace {

constexpr auto nowhere = std::string_view::npos;
constexpr std::string_view marker = "[rendering] [info] Video Settings";
// A real block has a few hundred lines. These limits are for one whose end is missing.
constexpr std::size_t longest_block = 1 << 20, longest_key = 500;

// "[12:00:01] [rendering] [info] message"
std::optional<std::string_view> strip_ac_evo_log_prefix(std::string_view line) {
    for (int field = 0; field < 3; ++field) {
        if (field > 0) line = trim(line);
        const std::size_t end = line.find(']');
        if (!line.starts_with('[') || end == nowhere) return std::nullopt;
        line.remove_prefix(end + 1);
    }
    return line.substr(line.starts_with(' ') ? 1 : 0);
}

bool ends_block(std::string_view message) {
    constexpr std::array ends{"Video Settings - Upscaling", "Video Settings - Display", "Video Settings$",
                              "QueryVideoMemoryInfo"};
    return std::ranges::any_of(ends, [&](std::string_view end) { return message.starts_with(end); });
}

// Behind the colon: ` "High",`
std::string_view value_in(std::string_view text) {
    text = trim(text.substr(0, text.find(',')));
    while (text.starts_with('"')) text.remove_prefix(1);
    while (text.ends_with('"')) text.remove_suffix(1);
    return text;
}

class Block {
public:
    VideoSettings settings;

    void take(std::string_view message) {
        if (message.starts_with('}')) return close_section();
        const std::size_t from = message.find('"'), to = message.find('"', from + 1);
        if (to == nowhere) return;
        const std::string_view name = message.substr(from + 1, to - from - 1);
        if (message.ends_with('{')) {
            outer_lengths_.push_back(sections_.size());
            sections_.append(name).append(".");
        } else if (const std::size_t colon = message.find(':', to);
                   colon != nowhere && sections_.size() < longest_key) {
            settings[sections_ + std::string(name)] = value_in(message.substr(colon + 1));
        }
    }

private:
    void close_section() {
        if (outer_lengths_.empty()) return;
        sections_.resize(outer_lengths_.back());
        outer_lengths_.pop_back();
    }

    std::string sections_;  // that are open: "graphics.upscaling."
    std::vector<std::size_t> outer_lengths_;
};

VideoSettings parse_video_settings_block(std::string_view lines) {
    Block block;
    for (const std::string_view line : split(lines, '\n')) {
        const auto message = strip_ac_evo_log_prefix(line);
        if (message && ends_block(*message)) break;
        if (message) block.take(trim(*message));
    }
    return std::move(block.settings);
}

// Where the marker ends that has the rest of its line to itself
std::size_t find_block(std::string_view text) {
    for (std::size_t at = text.find(marker); at != nowhere; at = text.find(marker, at + 1)) {
        const std::string_view rest = text.substr(at + marker.size());
        if (rest.starts_with('\n') || rest.starts_with("\r\n")) return at + marker.size();
    }
    return nowhere;
}

bool read_more(std::istream& file, std::string& text, std::size_t most) {
    const std::size_t before = text.size();
    text.resize(before + most);
    file.read(text.data() + before, static_cast<std::streamsize>(most));
    text.resize(before + static_cast<std::size_t>(file.gcount()));
    return text.size() > before;
}

}

Result<std::optional<VideoSettings>> read_video_settings(const std::filesystem::path& log) {
    constexpr std::size_t piece = 65'536;
    std::ifstream file(log, std::ios::binary);
    std::string text;
    while (read_more(file, text, piece)) {
        if (const std::size_t start = find_block(text); start != nowhere) {
            text.erase(0, start);
            read_more(file, text, longest_block);
            return parse_video_settings_block(repair_utf8(text));
        }
        text.erase(0,
                   text.size() - std::min(text.size(), marker.size() + 1));  // it may lie across two pieces
    }
    if (!file.eof()) return fail("{}", std::strerror(errno));
    return std::nullopt;
}

}
