/*
 * Turns brake balance texts into points and keeps them by car model and click, in memory and, if a
 * path was given, in a JSON file. The first record or of call loads the file, and both work under
 * the lock of known_, file access included. Only a new or clearly different point causes a save,
 * which writes the whole map again.
 */
#include "telemetry/lmu/garage/brake_bias_points.h"

#include "base/numbers.h"
#include "base/record/json.h"
#include "base/text.h"
#include "platform/replace_file.h"
#include "telemetry/lmu/rest/log_target.h"

#include <cmath>
#include <fstream>

namespace telemetry::lmu {
namespace {

namespace fs = std::filesystem;
using Stored = std::map<std::string, std::map<std::string, float>>;  // model, click, share

// "56.0%", "56.0 %" and "56.0" all give 56. Not-a-number fails both comparisons and is refused
// like a value outside 0 to 100.
std::optional<float> parse_percent_text(std::string_view text) {
    text = trim(text);
    while (text.ends_with('%')) text.remove_suffix(1);
    const auto percent = number_from<float>(trim(text));
    return percent && *percent >= 0 && *percent <= 100 ? percent : std::nullopt;
}

// JSON keys are strings, so clicks are stored as "14" and turned back here. One key that is no
// number refuses the whole file, not just its own entry.
Result<std::map<std::string, std::map<std::int32_t, float>>> read_points(std::string_view text) {
    std::map<std::string, std::map<std::int32_t, float>> cars;
    for (const auto& [model, shares] : TRY(from_json<Stored>(text)))
        for (const auto& [click, front] : shares) {
            const auto number = number_from<std::int32_t>(click);
            if (!number) return fail("\"{}\" is no click", click);
            cars[model][*number] = front;
        }
    return cars;
}

// Asks for exactly the file's size, so a file that has become shorter in between fails instead of
// giving half a text. An empty file is read as an empty text.
Result<std::string> read_text(const fs::path& path) {
    std::error_code error;
    const bool is_file = fs::is_regular_file(path, error);
    std::string text(is_file ? fs::file_size(path, error) : 0, '\0');
    std::ifstream file(path, std::ios::binary);
    if (!is_file || error || !file.read(text.data(), static_cast<std::streamsize>(text.size())))
        return fail("could not read {}", path.string());
    return text;
}

// "points.json" becomes "points.json.bad". may_write stays true after this, so the next save
// starts a new file under the old name.
void move_aside(const fs::path& file, const std::string& reason) {
    const fs::path aside = fs::path(file).replace_extension("json.bad");
    std::error_code error;
    fs::rename(file, aside, error);
    rest_target.info("[LMU_API] {} is not valid ({}), moved aside to {}: {}", file.string(), reason,
                     aside.string(), error ? error.message() : "done");
}

}

std::optional<BrakeBiasPoint> parse_lmu_bias_value(std::string_view text) {
    constexpr float rounding = 0.5;
    const std::size_t slashes = text.find("//"), colon = text.find(':');
    // With the colon behind the slashes it is at least two places further on, so the length taken
    // for the front share cannot go below zero. In "14//56.0:44.0" they stand at 2 and 8, which
    // leaves 4 characters, "56.0".
    if (slashes == std::string_view::npos || colon == std::string_view::npos || colon < slashes)
        return std::nullopt;
    const auto click = number_from<std::int32_t>(trim(text.substr(0, slashes)));
    const auto front = parse_percent_text(text.substr(slashes + 2, colon - slashes - 2));
    const auto rear = parse_percent_text(text.substr(colon + 1));
    // The shares are rounded, so their sum may be off by half a percent: 56.0 and 44.4 pass, 56
    // and 45 do not.
    if (!click || !front || !rear || std::fabs(*front + *rear - 100) > rounding) return std::nullopt;
    return BrakeBiasPoint{*click, *front};
}

// A file that is there but cannot be read is not empty: nothing is written over it in this run.
void BrakeBiasPoints::load(Known& known) const {
    // Marked as loaded before anything is tried, so there is one attempt per run, even if it
    // fails. A second load would replace points recorded since.
    if (std::exchange(known.is_loaded, true) || !file_) return;
    std::error_code ignored;
    if (fs::status(*file_, ignored).type() == fs::file_type::not_found) return;
    const auto text = read_text(*file_);
    if (!text) {
        known.may_write = false;
        rest_target.info("[LMU_API] {}: brake balance points are not saved in this run", text.error().text);
        return;
    }
    if (auto points = read_points(*text))
        known.cars = std::move(*points);
    else
        move_aside(*file_, points.error().text);
}

void BrakeBiasPoints::save(const Known& known) const {
    if (!file_ || !known.may_write) return;
    Stored stored;
    for (const auto& [model, scale] : known.cars)
        for (const auto& [click, front] : scale) stored[model][std::to_string(click)] = front;
    const fs::path temporary = fs::path(*file_).replace_extension("json.tmp");
    // A failed save is only logged. The points stay in memory, and the next change writes all of
    // them again.
    if (const auto saved = platform::replace_file(*file_, to_json(stored), temporary); !saved)
        rest_target.info("[LMU_API] could not save {}: {}", file_->string(), saved.error().text);
}

void BrakeBiasPoints::record(const std::string& car_model, const std::vector<BrakeBiasPoint>& points) {
    constexpr float same = 0.05F;
    known_.with([&](Known& known) {
        load(known);
        bool changed = false;
        for (const auto& [click, front] : points) {
            const auto [point, is_new] = known.cars[car_model].try_emplace(click, front);
            // Compared with the stored share, which is kept: with 56.0 stored, 56.04 changes
            // nothing and 56.1 replaces it. This keeps rounding from rewriting the file each time.
            if (!is_new && std::fabs(point->second - front) < same) continue;
            point->second = front;
            changed = true;
            rest_target.info("[LMU_API] brake balance point for {}: click {} = {:.1f}% front", car_model,
                             click, front);
        }
        if (changed) save(known);
    });
}

// The points come in ascending order of click, as the map holds them. An unknown model gives an
// empty list.
std::vector<BrakeBiasPoint> BrakeBiasPoints::of(const std::string& car_model) {
    return known_.with([&](Known& known) {
        load(known);
        std::vector<BrakeBiasPoint> points;
        if (const auto car = known.cars.find(car_model); car != known.cars.end())
            for (const auto& [click, front] : car->second) points.push_back({click, front});
        return points;
    });
}

}
