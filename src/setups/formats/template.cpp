/*
 * Finds the driver's setup that an export builds on, and reads such files. A search lists the
 * files of the garage's extension from new to old, moves those named for another session or
 * weather back, and takes the first that the garage accepts as one of this car.
 * `find_template_to_go_on` runs that search for his files and for ours, then once more for one of
 * his that resembles ours. The LMU class reads all the driver's files of a car model once and
 * keeps the brake bias points they give.
 */
#include "setups/formats/template.h"

#include "base/text.h"
#include "names/letters.h"
#include "platform/read_file.h"
#include "setups/formats/acc_file.h"
#include "setups/formats/lmu_file.h"
#include "setups/garages/garage.h"
#include "setups/log_target.h"

#include <functional>
#include <span>

namespace setups {
namespace {

namespace fs = std::filesystem;

// The function returned holds `file` by reference, so it is meant for use at once, within the same
// expression, and not to be kept.
auto about(const fs::path& file, std::string_view what) {
    return [&file, what](const Error& error) {
        return Error{fmt::format("{} {}: {}", what, file.string(), error.text)};
    };
}

Result<std::string> text_of(const fs::path& file) {
    constexpr std::uintmax_t largest = 52'428'800;
    std::error_code error;
    // The size is asked first so that a huge file is not loaded into memory. If it cannot be had,
    // the read below goes ahead and reports its own error.
    if (const std::uintmax_t size = fs::file_size(file, error); !error && size > largest)
        return fail("Setup file {} is {} bytes; limit is {} bytes", file.string(), size, largest);
    return platform::read_file(file).map_error(about(file, "IO error for"));
}

using IsWanted = std::function<bool(const fs::path&)>;

// The newest first
std::vector<fs::path> setup_files(const Garage& garage, const std::vector<fs::path>& folders,
                                  const IsWanted& is_wanted) {
    const std::string ending = fmt::format(".{}", garage.extension);
    std::vector<std::pair<fs::file_time_type, fs::path>> dated;
    // A file whose time cannot be read gets the earliest time there is and so sorts last.
    std::error_code ignored;
    for (const fs::path& folder : folders)
        for (const fs::path& file : regular_files_in(folder, ignored))
            if (equal_ignoring_ascii_case(file.extension().string(), ending) && is_wanted(file))
                dated.emplace_back(fs::last_write_time(file, ignored), file);
    // Pairs compare by time and then by path, so files of the same time still come in a fixed
    // order.
    std::ranges::sort(dated, std::greater());
    std::vector<fs::path> files;
    for (auto& [time, file] : dated) files.push_back(std::move(file));
    return files;
}
std::vector<fs::path> drivers_files(const Garage& garage, const std::vector<fs::path>& folders) {
    return setup_files(garage, folders, std::not_fn(is_own_setup_file));
}

using Names = std::span<const std::string_view>;

// Cuts the name into lower-case words of a to z. A word of `alone` has to match a whole word,
// since short ones turn up inside others; one of `also_in_compounds` may also begin or end a
// longer word.
bool is_named(const fs::path& file, Names alone, Names also_in_compounds) {
    std::string name;
    for (const char each : file.stem().string()) {
        // Only a capital after a small letter begins a word: "SpaQualy" becomes "Spa Qualy", while
        // "RAIN" stays whole. This has to happen before `lower`, which wipes out the difference.
        const bool begins_word =
            each >= 'A' && each <= 'Z' && !name.empty() && name.back() >= 'a' && name.back() <= 'z';
        if (begins_word) name += ' ';
        name += each;
    }
    name = names::fold_letters(lower(name), names::car_letters);
    // Digits and signs become gaps, which is how "Q2" yields the word "q".
    std::ranges::replace_if(
        name, [](char each) { return each < 'a' || each > 'z'; }, ' ');
    return std::ranges::any_of(words(name), [&](std::string_view word) {
        return std::ranges::count(alone, word) > 0
               || std::ranges::any_of(also_in_compounds, [&](std::string_view part) {
                      return word.starts_with(part) || word.ends_with(part);
                  });
    });
}

// "my RAIN", "spa_wet2", "SpaWet", "Regensetup", but not "Bahrain" or "Wetter": no game's files say it alike.
bool is_named_for_rain(const fs::path& file) {
    constexpr std::array<std::string_view, 4> alone{"rain", "rainy", "wet", "wets"};
    constexpr std::array<std::string_view, 10> also_in_compounds{
        "regen", "nass", "pluie", "mouill", "lluvia", "mojad", "pioggia", "bagnat", "chuva", "molhad"};
    return is_named(file, alone, also_in_compounds);
}

// "my quali", "Q2", "SpaQualy"
bool is_named_for_qualifying(const fs::path& file) {
    constexpr std::array<std::string_view, 3> alone{"q", "qual", "clasi"};
    constexpr std::array<std::string_view, 5> also_in_compounds{"quali", "qualy", "clasific", "classific",
                                                                "hotlap"};
    return is_named(file, alone, also_in_compounds);
}

// `is_wanted`: none: any will do.
std::optional<fs::path> newest_of_car(std::vector<fs::path> files, const Garage& garage,
                                      const ExportPlace& place, const LmuCar& lmu, VariantKey variant,
                                      const IsWanted& is_wanted = {}) {
    const bool qualifies = variant.session == SessionKind::qualifying;
    // The later of two stable partitions weighs more, so weather goes before session. For a dry
    // race the order is: dry race, dry qualifying, rain race, rain qualifying, each from new to
    // old. Swapping the two calls would put a rain file of the right session before a dry one of
    // the other.
    std::ranges::stable_partition(
        files, [&](const fs::path& file) { return is_named_for_qualifying(file) == qualifies; });
    std::ranges::stable_partition(
        files, [&](const fs::path& file) { return is_named_for_rain(file) == variant.wet; });
    for (const fs::path& file : files) {
        // A file that cannot be read is logged and passed over, so one broken file does not end
        // the search. One of another car is passed over without a word.
        const Result<bool> fits = garage.is_of_car(file, place, lmu);
        if (fits.value_or(false) && (!is_wanted || is_wanted(file))) return file;
        if (!fits) setup_log.info("[SETUP] Passing over a template: {}", fits.error().text);
    }
    return std::nullopt;
}

std::optional<fs::path> find_template(const ExportPlace& place, const LmuCar& lmu, VariantKey variant,
                                      const IsWanted& is_wanted = {}) {
    const Garage* garage = garage_of(place.game);
    const auto folder = export_folder(place);
    if (!folder || !garage->is_of_car) return std::nullopt;
    const auto newest_in = [&](const std::vector<fs::path>& folders) {
        return newest_of_car(drivers_files(*garage, folders), *garage, place, lmu, variant, is_wanted);
    };
    auto found = newest_in({*folder});
    if (found || !garage->uses_files_of_other_tracks) return found;
    auto other_tracks = folders_in(place.setups_dir);
    // This folder has just been searched without success.
    std::erase(other_tracks, *folder);
    return newest_in(other_tracks);
}

// He turns a few settings and saves them; a friend's or a shop's setup has them elsewhere. Pressures and fuel
// follow the day.
bool are_different_setups(const SectionedSetup& one, const SectionedSetup& other) {
    // Looks for the word anywhere in the name and in any case, so "PRESSURE_LF" and "FuelSetting"
    // both count.
    const auto follows_the_day = [](std::string_view name) {
        const std::string text = lower_ascii(name);
        return text.find("pressure") != std::string::npos || text.find("fuel") != std::string::npos;
    };
    std::size_t shared = 0, different = 0;
    for (const auto& [section, lines] : one.sections)
        for (const auto& [key, text] : lines) {
            // Only a setting that is a whole number in both files is compared; one that a single
            // file has says nothing about a difference.
            const auto click = one.click(section, key), others = other.click(section, key);
            if (!click || !others || follows_the_day(section) || follows_the_day(key)) continue;
            ++shared;
            if (*click != *others) ++different;
        }
    // More than a third has to differ: of 30 shared settings 10 still make the same setup, 11
    // another one. Two files that share nothing count as the same.
    return 3 * different > shared;
}

}

Result<AccSetup> read_acc_template(const fs::path& file) {
    // `TRY` hands on an error of `text_of` as it is. Only an error of the parser gets the file's
    // name here, so no message names it twice.
    return acc_setup_from_json(TRY(text_of(file))).map_error(about(file, "Failed to parse"));
}

Result<SectionedSetup> read_sectioned_template(const fs::path& file) {
    return parse_setup_sections(TRY(text_of(file))).map_error(about(file, "IO error for"));
}

Result<SectionedSetup> read_lmu_template(const fs::path& file) {
    return parse_lmu_setup_sections(TRY(text_of(file))).map_error(about(file, "IO error for"));
}

std::optional<fs::path> find_export_template(const ExportPlace& place, const LmuCar& lmu,
                                             VariantKey variant) {
    return find_template(place, lmu, variant);
}

std::optional<fs::path> find_template_to_go_on(const ExportPlace& place, const ExportFiles& files,
                                               const LmuCar& lmu, VariantKey variant) {
    auto newest = find_export_template(place, lmu, variant);
    const Garage* garage = garage_of(place.game);
    // Without a reader for the game's files there is nothing to compare by, and the newest of his
    // stands.
    if (!newest || !garage->read_own_file) return newest;
    // A name like ours is not enough: the file also has to be one that `files` knows to have
    // written.
    auto ours = newest_of_car(
        setup_files(*garage, {*export_folder(place)},
                    [&](const fs::path& file) { return is_own_setup_file(file) && files.has_written(file); }),
        *garage, place, lmu, variant);
    // Without a file of ours that can be read, the plain search decides.
    const auto last = ours ? garage->read_own_file(*ours) : fail("none is left");
    if (!last) return newest;
    // The search runs anew with the comparison as a further condition, so the order of weather,
    // session and age holds here, too. It may well end at `newest` again.
    auto same = find_template(place, lmu, variant, [&](const fs::path& file) {
        const auto his = garage->read_own_file(file);
        return his && !are_different_setups(*his, *last);
    });
    return same ? same : ours;
}

void LmuClassSetups::add_bias_points(LmuCar& car, const fs::path& setups_dir) {
    // The entry is made before the files are read, so a model without a single point is remembered
    // as well, and the folders are not read again for it.
    const auto [points, is_new] = by_model_.try_emplace(car.model);
    if (is_new)
        for (const fs::path& file : drivers_files(lmu::garage, folders_in(setups_dir)))
            if (const auto setup = read_lmu_template(file); setup && lmu_setup_is_of_car(*setup, car))
                if (const auto point = lmu_bias_point(*setup)) points->second.push_back(*point);
    // The points of the files go before those that the car already has.
    car.bias_points.insert(car.bias_points.begin(), points->second.begin(), points->second.end());
}

}
