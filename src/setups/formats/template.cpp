#include "setups/formats/template.h"

#include "base/text.h"
#include "names/lmu_cars.h"
#include "platform/read_file.h"
#include "setups/cars/acc_catalogue.h"
#include "setups/formats/acc_file.h"
#include "setups/formats/lmu_file.h"
#include "setups/log_target.h"

namespace setups {
namespace {

namespace fs = std::filesystem;
using names::GameKind;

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
std::vector<fs::path> drivers_files(GameKind game, const std::vector<fs::path>& folders) {
    const std::string ending = fmt::format(".{}", game_export_context(game)->extension);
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

bool is_of_car(const SectionedSetup& file, const LmuCar& car) {
    if (!file.vehicle) return false;
    return names::lmu_car_model(*file.vehicle) == car.model
           || (car.loaded && car.loaded->garage_classes == file.vehicle);
}

// An error for a file that does not read.
Result<bool> is_of_car(const fs::path& file, const ExportPlace& place, const LmuCar& lmu) {
    switch (place.game) {
        case GameKind::ACC: {
            const std::string named = TRY(read_acc_template(file)).car_name;
            const AccCar *theirs = acc_car_catalogue(named), *ours = acc_car_catalogue(place.car);
            return named == place.car || (ours && ours == theirs);  // one car has two ids
        }
        case GameKind::AC: {
            const SectionedSetup setup = TRY(read_sectioned_template(file));
            return equal_ignoring_ascii_case(setup.text("CAR", "MODEL").value_or(place.car), place.car);
        }
        case GameKind::RaceRoom:
            if (!lower(file.filename().string()).starts_with(lower(raceroom_file_prefix(place.car))))
                return false;
            return read_sectioned_template(file).map([](const auto&) { return true; });
        case GameKind::LMU: {
            const SectionedSetup setup = TRY(read_lmu_template(file));
            if (!lmu_setup_has_vehicle_header(setup))
                return fail("{} has no header that names its car", file.string());
            return is_of_car(setup, lmu);
        }
        default: return false;
    }
}

std::optional<fs::path> newest_of_car(const std::vector<fs::path>& folders, const ExportPlace& place,
                                      const LmuCar& lmu) {
    for (const fs::path& file : drivers_files(place.game, folders)) {
        const Result<bool> fits = is_of_car(file, place, lmu);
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

std::optional<fs::path> find_export_template(const ExportPlace& place, const LmuCar& lmu) {
    const auto folder = export_folder(place);
    if (!folder) return std::nullopt;
    auto found = newest_of_car({*folder}, place, lmu);
    if (found || place.game != GameKind::LMU) return found;
    auto other_tracks = folders_in(place.setups_dir);
    std::erase(other_tracks, *folder);
    return newest_of_car(other_tracks, place, lmu);
}

void LmuClassSetups::add_bias_points(LmuCar& car, const fs::path& setups_dir) {
    const auto [points, is_new] = by_model_.try_emplace(car.model);
    if (is_new)
        for (const fs::path& file : drivers_files(GameKind::LMU, folders_in(setups_dir)))
            if (const auto setup = read_lmu_template(file); setup && is_of_car(*setup, car))
                if (const auto point = lmu_bias_point(*setup)) points->second.push_back(*point);
    car.bias_points.insert(car.bias_points.begin(), points->second.begin(), points->second.end());
}

}
