#include "setups/formats/template.h"

#include "base/text.h"
#include "platform/read_file.h"
#include "setups/formats/acc_file.h"
#include "setups/formats/lmu_file.h"
#include "setups/garages/garage.h"
#include "setups/log_target.h"

namespace setups {
namespace {

namespace fs = std::filesystem;

auto about(const fs::path& file, std::string_view what) {
    return [&file, what](const Error& error) {
        return Error{fmt::format("{} {}: {}", what, file.string(), error.text)};
    };
}

Result<std::string> text_of(const fs::path& file) {
    constexpr std::uintmax_t largest = 52'428'800;
    std::error_code error;
    if (const std::uintmax_t size = fs::file_size(file, error); !error && size > largest)
        return fail("Setup file {} is {} bytes; limit is {} bytes", file.string(), size, largest);
    return platform::read_file(file).map_error(about(file, "IO error for"));
}

// The newest first
std::vector<fs::path> drivers_files(const Garage& garage, const std::vector<fs::path>& folders) {
    const std::string ending = fmt::format(".{}", garage.extension);
    std::vector<std::pair<fs::file_time_type, fs::path>> dated;
    std::error_code ignored;
    for (const fs::path& folder : folders)
        for (const fs::path& file : regular_files_in(folder, ignored))
            if (equal_ignoring_ascii_case(file.extension().string(), ending) && !is_own_setup_file(file))
                dated.emplace_back(fs::last_write_time(file, ignored), file);
    std::ranges::sort(dated, std::greater());
    std::vector<fs::path> files;
    for (auto& [time, file] : dated) files.push_back(std::move(file));
    return files;
}

// "my RAIN", "spa_wet2", but not "Bahrain": no game's files say it alike.
bool is_named_for_rain(const fs::path& file) {
    constexpr std::array rain{"rain",   "wet",     "regen",   "nass",  "pluie",  "lluvia",
                              "mojado", "pioggia", "bagnato", "chuva", "molhado"};
    std::string name = lower_ascii(file.stem().string());
    std::ranges::replace_if(
        name, [](char each) { return each < 'a' || each > 'z'; }, ' ');
    return std::ranges::any_of(words(name),
                               [&](std::string_view word) { return std::ranges::count(rain, word) > 0; });
}

std::optional<fs::path> newest_of_car(const Garage& garage, const std::vector<fs::path>& folders,
                                      const ExportPlace& place, const LmuCar& lmu, bool wet) {
    std::vector<fs::path> files = drivers_files(garage, folders);
    std::ranges::stable_partition(files,
                                  [&](const fs::path& file) { return is_named_for_rain(file) == wet; });
    for (const fs::path& file : files) {
        const Result<bool> fits = garage.is_of_car(file, place, lmu);
        if (fits.value_or(false)) return file;
        if (!fits) setup_log.info("[SETUP] Passing over a template: {}", fits.error().text);
    }
    return std::nullopt;
}

}

Result<AccSetup> read_acc_template(const fs::path& file) {
    return acc_setup_from_json(TRY(text_of(file))).map_error(about(file, "Failed to parse"));
}

Result<SectionedSetup> read_sectioned_template(const fs::path& file) {
    return parse_setup_sections(TRY(text_of(file))).map_error(about(file, "IO error for"));
}

Result<SectionedSetup> read_lmu_template(const fs::path& file) {
    return parse_lmu_setup_sections(TRY(text_of(file))).map_error(about(file, "IO error for"));
}

std::optional<fs::path> find_export_template(const ExportPlace& place, const LmuCar& lmu, bool wet) {
    const Garage* garage = garage_of(place.game);
    const auto folder = export_folder(place);
    if (!folder || !garage->is_of_car) return std::nullopt;
    auto found = newest_of_car(*garage, {*folder}, place, lmu, wet);
    if (found || !garage->uses_files_of_other_tracks) return found;
    auto other_tracks = folders_in(place.setups_dir);
    std::erase(other_tracks, *folder);
    return newest_of_car(*garage, other_tracks, place, lmu, wet);
}

void LmuClassSetups::add_bias_points(LmuCar& car, const fs::path& setups_dir) {
    const auto [points, is_new] = by_model_.try_emplace(car.model);
    if (is_new)
        for (const fs::path& file : drivers_files(lmu::garage, folders_in(setups_dir)))
            if (const auto setup = read_lmu_template(file); setup && lmu_setup_is_of_car(*setup, car))
                if (const auto point = lmu_bias_point(*setup)) points->second.push_back(*point);
    car.bias_points.insert(car.bias_points.begin(), points->second.begin(), points->second.end());
}

}
