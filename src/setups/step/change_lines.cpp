#include "setups/step/change_lines.h"

#include "coaching/trigger.h"
#include "setups/cars/acc_catalogue.h"

#include <fmt/ranges.h>

namespace setups {
namespace {

using enum SetupParameter;

// Levers from `first` on, one for each of the places.
struct Part {
    SetupParameter first;
    std::string_view word;
    std::array<std::string_view, 7> places = {};
};
constexpr std::array<std::string_view, 7> axles{"front", "rear"},
    wheels{"fl", "fr", "rl", "rr", "front", "rear"};
constexpr std::array parts{Part{TcLevel, "tc"},
                           Part{AbsLevel, "abs"},
                           Part{BrakeBias, "brake_bias"},
                           Part{TirePressureFL, "pressure", wheels},
                           Part{FuelLoad, "fuel"},
                           Part{FrontRideHeight, "ride_height", axles},
                           Part{FrontArb, "arb", axles},
                           Part{WheelRateFront, "springs", axles},
                           Part{FrontBumpStopRate, "bump_stop_rate", axles},
                           Part{FrontBumpStopWindow, "bump_stop_range", axles},
                           Part{FrontBumpDamper, "bump", axles},
                           Part{FrontBumpFastDamper, "fast_bump", axles},
                           Part{RearWing, "rear_wing"},
                           Part{Splitter, "splitter"},
                           Part{DiffPreload, "preload"},
                           Part{BrakeDuctFront, "ducts", axles},
                           Part{CamberFL, "camber", wheels},
                           Part{ToeFL, "toe", {"front", "front", "rear", "rear"}}};

std::pair<SetupParameter, std::int32_t> target_of(const AppliedChange& change) {
    return {change.parameter, rounded(change.after * 10)};
}

}

std::vector<AppliedChange> AnnouncedTargets::news_of(std::span<const AppliedChange> changes,
                                                     VariantKey variant) {
    std::vector<AppliedChange> merged;
    for (const AppliedChange& change : changes) {
        const auto earlier = std::ranges::find(merged, change.label(), &AppliedChange::label);
        if (earlier == merged.end())
            merged.push_back(change);
        else
            earlier->after = change.after;
    }
    std::erase_if(merged, [&](AppliedChange& change) {
        if (change.is_for_the_driver()) {
            const auto asked = asked_.find(target_of(change));
            return asked != asked_.end() && asked->second >= 2;
        }
        if (!is_garage_lever(change.parameter)) return false;
        const std::int32_t target = rounded(change.after);
        std::int32_t& told =
            told_.try_emplace({variant.index(), change.label()}, rounded(change.before)).first->second;
        change.before = static_cast<float>(told);
        change.after = static_cast<float>(target);
        return std::exchange(told, target) == target;
    });
    return merged;
}

void AnnouncedTargets::has_asked_for(std::span<const AppliedChange> targets) {
    for (const AppliedChange& target : targets) ++asked_[target_of(target)];
}

std::string spoken_lever(const Texts& texts, SetupParameter parameter) {
    const Part& part = *(std::ranges::upper_bound(parts, parameter, {}, &Part::first) - 1);
    const std::string_view place =
        part.places[static_cast<std::size_t>(parameter) - static_cast<std::size_t>(part.first)];
    const std::string word = texts.translate(fmt::format("setup.lever.{}", part.word));
    return place.empty() ? word : texts.translate(fmt::format("setup.lever_at.{}", place), {{"lever", word}});
}

std::string spoken_change(const AppliedChange& change, const Seat& seat, const Texts& texts) {
    const NamedValue name{"lever", spoken_lever(texts, change.parameter)};
    const auto by_step = [&](const std::string& step) {
        return texts.translate(change.after > change.before ? "setup.change.plus" : "setup.change.minus",
                               {name, {"n", step}});
    };
    const auto to = [&](const std::string& target) {
        return texts.translate("setup.change.to", {name, {"n", target}});
    };
    if (is_garage_lever(change.parameter))
        return by_step(fmt::format("{:.0f}", std::fabs(change.after - change.before)));
    if (change.parameter == BrakeBias) {
        // Of a car whose display is not known only the step is right.
        const auto shown = catalogue_value_delta(seat.game, seat.car, change.after);
        return shown ? to(fmt::format("{:.1f}", *shown))
                     : by_step(fmt::format("{:.1f}", std::fabs(change.after - change.before)));
    }
    return to(fmt::format("{:.{}f}", change.after, is_pressure_lever(change.parameter) ? 1 : 0));
}

// Nobody keeps more than three in mind at the wheel; the page Setup has them all.
std::string listed_changes(std::vector<std::string> changes, const Texts& texts) {
    constexpr std::size_t most = 3;
    if (changes.size() > most) {
        changes.resize(most);
        changes.push_back(texts.translate("setup.change.and_more"));
    }
    return fmt::format("{}", fmt::join(changes, ", "));
}

std::string spoken_steps(std::span<const SetupAction> actions, const Texts& texts) {
    std::vector<std::string> phrases;
    bool has_pressures = false;
    for (const SetupAction& action : actions) {
        const float step = max_step_for_parameter(
            action.parameter, action.amount * static_cast<float>(sign_of(action.direction)));
        if (is_garage_lever(action.parameter))
            phrases.push_back(spoken_change({.parameter = action.parameter, .after = step}, {}, texts));
        has_pressures |= is_pressure_lever(action.parameter);
    }
    if (has_pressures) phrases.push_back(texts.translate("setup.change.pressures"));
    return listed_changes(std::move(phrases), texts);
}

std::optional<coaching::CoachingMessage> describe_setup_change(std::span<const AppliedChange> changes,
                                                               const Seat& seat, bool is_race,
                                                               const Texts& texts) {
    if (changes.empty()) return std::nullopt;
    const auto is_pressure = [](const AppliedChange& change) { return is_pressure_lever(change.parameter); };
    const bool tells_each_pressure = std::ranges::count_if(changes, is_pressure) < 2;
    std::vector<std::string> in_car, in_file;
    for (const AppliedChange& change : changes)
        if (tells_each_pressure || !is_pressure(change))
            (change.is_for_the_driver() ? in_car : in_file).push_back(spoken_change(change, seat, texts));
    if (!tells_each_pressure) in_file.push_back(texts.translate("setup.change.pressures"));
    const std::string file_key = is_race ? "setup.updated_for_later" : "setup.updated_file";
    coaching::CoachingMessage line{
        .key = in_car.empty() ? file_key : "setup.updated_in_car",
        .values = {{"changes", listed_changes(in_car.empty() ? in_file : in_car, texts)}},
        .priority = coaching::Priority::high,
        .expiry_s = 8,
        .trigger = coaching::Trigger::setup_auto_apply,
        .category = "setup_auto_apply_notification"};
    if (!in_car.empty() && !in_file.empty())
        line.suffix = texts.translate(file_key, {{"changes", listed_changes(in_file, texts)}});
    line.fingerprint = coaching::fingerprint(fmt::format("{} {}", in_car, in_file));
    return line;
}

}
