#include "tracks/ac_track_folder.h"

#include "base/byte_order_mark.h"
#include "base/log.h"
#include "base/record/json.h"
#include "base/text.h"
#include "platform/find_path.h"
#include "platform/read_file.h"

namespace tracks {
namespace {

using platform::find_path;
using Path = std::filesystem::path;

struct UiTrackInfo {
    std::optional<std::string> name;
    std::optional<std::string> run;
};
constexpr auto description(Of<UiTrackInfo>) {
    return record("UiTrackInfo", field<&UiTrackInfo::name>(), field<&UiTrackInfo::run>());
}

bool is_safe_path_component(std::string_view name) {
    constexpr std::string_view refused("/\\\0", 3);
    return !name.empty() && name != "." && name.find_first_of(refused) == std::string_view::npos
           && name.find("..") == std::string_view::npos;
}

Result<std::string> read_file(const std::optional<Path>& found) {
    return found ? platform::read_file(*found) : fail("not found");
}

std::optional<Path> track_folder(std::span<const Path> install_folders, std::string_view track) {
    for (const Path& install : install_folders) {
        auto folder = find_path(install, {"content", "tracks", track});
        if (std::error_code ignored; folder && std::filesystem::is_directory(*folder, ignored)) return folder;
    }
    return std::nullopt;
}

// The layout's own file, or else the track's.
std::optional<Path> fast_lane_file(const Path& track, std::optional<std::string_view> layout) {
    auto file = layout ? find_path(track, {*layout, "ai", "fast_lane.ai"}) : std::nullopt;
    return file ? file : find_path(track, {"ai", "fast_lane.ai"});
}
std::optional<Path> description_file(const Path& track, std::optional<std::string_view> layout) {
    auto file = layout ? find_path(track, {"ui", *layout, "ui_track.json"}) : std::nullopt;
    return file ? file : find_path(track, {"ui", "ui_track.json"});
}

UiTrackInfo read_description(const Path& track, std::optional<std::string_view> layout) {
    const auto file = description_file(track, layout);
    const auto text = read_file(file);
    if (!text) return {};
    const auto info = from_json<UiTrackInfo>(without_byte_order_mark(*text));
    if (!info) log_info("[AC_SPLINE] {} unreadable: {}", file->string(), info.error().text);
    return info.value_or(UiTrackInfo{});
}

RunDirection direction_of(const UiTrackInfo& info) {
    const std::string run = lower(trim(info.run.value_or("")));
    if (run.starts_with("anti")) return RunDirection::anticlockwise;
    return run.starts_with("clock") ? RunDirection::clockwise : RunDirection::unknown;
}

std::optional<AcPitLane> read_pit_lane(const Path& ai_folder, const AiLine& fast_lane) {
    const auto line = read_file(find_path(ai_folder, {"pit_lane.ai"})).and_then(read_ai_line);
    if (!line) return std::nullopt;
    const AiLinePoint &first = line->points.front(), &last = line->points.back();
    const auto entry = project_onto_ai_line(fast_lane, first.x, first.z);
    const auto exit = project_onto_ai_line(fast_lane, last.x, last.z);
    if (!entry || !exit) return std::nullopt;
    log_info("[AC_SPLINE] pit lane entry={:.1f} exit={:.1f} length={:.1f} m", *entry, *exit, last.distance);
    return AcPitLane{.entry_m = *entry, .exit_m = *exit, .length_m = last.distance};
}

}

std::optional<AcTrack> read_ac_track(std::span<const Path> install_folders, std::string_view track,
                                     std::optional<std::string_view> layout) {
    if (!is_safe_path_component(track)) return std::nullopt;
    if (layout && !is_safe_path_component(*layout)) layout.reset();
    const auto folder = track_folder(install_folders, track);
    const auto path = folder ? fast_lane_file(*folder, layout) : std::nullopt;
    const auto file = read_file(path);
    if (!file) return std::nullopt;
    const auto line = read_ai_line(*file);
    if (!line) {
        log_warning("[AC_SPLINE] {}: {}", path->string(), line.error().text);
        return std::nullopt;
    }
    const auto pit_lane = read_pit_lane(path->parent_path(), *line);
    const UiTrackInfo info = read_description(*folder, layout);
    AcTrack read{.corners = corners_of_ai_line(*line, direction_of(info)), .pit_lane = pit_lane};
    if (info.name && !trim(*info.name).empty()) read.display_name = trim(*info.name);
    return read.corners.empty() ? std::nullopt : std::optional(std::move(read));
}

}
