/*
 * Answers web requests with JSON pages made from the latest moment shown. `show` stores the
 * moment, and `respond`, called by the server, first looks for an answer set in `changed_` and
 * otherwise has `page` build one from the stored state. Both states are reached through their
 * guards, as requests come independently of `show`. An empty page means an unknown name and
 * becomes a 404. Some pages follow the moment, while others are fixed samples.
 */
#include "lmu_rest.h"

#include "base/record/json_tree.h"
#include "base/text.h"
#include "lmu_blocks.h"

#include <fmt/core.h>

namespace simulator {
namespace {

constexpr std::string_view root = "/rest/";
// A share of the whole: a full load of 1 lasts about 18 laps.
constexpr double energy_per_lap = 0.055;

// A stop fills it up again.
double energy_left(const Moment& moment, const CarState& car) {
    // With energy 1 and 4.5 laps driven, 1 - 0.055 * 4.5 = 0.7525 is left. After a stop only the
    // laps of the stint count, and the result never falls below 0.01.
    const double driven = car.completed_laps + car.lap_fraction;
    return std::max(
        0.01, moment.choices.energy - energy_per_lap * (car.pit_stops > 0 ? car.laps_in_stint : driven));
}

Json standings(const Moment& moment) {
    // Unlike the memory blocks, this also lists cars that have left, so `slotID` is both the row
    // and the id used there.
    Json rows = Json::array();
    for (std::size_t i = 0; i < moment.cars.size(); ++i) {
        const LmuCar about = lmu_car(i);
        rows.push_back({{"slotID", i},
                        {"player", static_cast<int>(i) == moment.player},
                        {"driverName", driver_in(moment, static_cast<int>(i)).name()},
                        {"carNumber", std::to_string(driver_of(static_cast<int>(i)).number)},
                        {"carClass", about.car_class},
                        {"fullTeamName", about.team},
                        {"position", moment.cars[i].position},
                        {"veFraction", energy_left(moment, moment.cars[i])}});
    }
    return rows;
}

Json condition(const CarState& car) {
    // Wear is kept once per car, so its four tyres share one value.
    const double tyre = 1 - car.tyre_wear;
    return {{"tireCondition", {tyre, tyre, tyre, tyre}},
            {"brakeCondition", {0.99, 0.99, 0.98, 0.98}},
            {"suspensionDamage", {{"frontLeft", 0}, {"frontRight", 0}, {"rearLeft", 0}, {"rearRight", 0}}}};
}

Json usage(const Moment& moment) {
    const CarState& car = moment.cars[static_cast<std::size_t>(moment.player)];
    Json laps = Json::array();
    // Only completed laps are listed, so the list is empty on the first one. Lap 2 shows 0.98 -
    // 0.11 = 0.87, whatever energy the car was given.
    for (int lap = 1; lap <= car.completed_laps; ++lap)
        laps.push_back({{"lap", lap}, {"stint", 1}, {"pit", false}, {"ve", 0.98 - energy_per_lap * lap}});
    return {{driver_of(moment.player).name(), laps}};
}

// Rain comes in the second half.
Json weather() {
    constexpr std::array nodes{"START", "NODE_25", "NODE_50", "NODE_75", "FINISH"};
    Json session;
    // The chance climbs from 0 to 80 in steps of 20, and the sky turns at the fourth node,
    // `NODE_75`.
    for (std::size_t i = 0; i < nodes.size(); ++i)
        session[nodes[i]] = {{"WNV_RAIN_CHANCE", {{"currentValue", 20 * i}}},
                             {"WNV_SKY", {{"stringValue", i < 3 ? "Clear" : "Light Rain"}}},
                             {"WNV_TEMPERATURE", {{"currentValue", 22}}}};
    return {{"PRACTICE", session}, {"QUALIFY", session}, {"RACE", session}};
}

// `end` is the highest value that can be chosen, not one past it.
Json setting(int min, int end, int value, const std::string& text) {
    return {
        {"minValue", min}, {"maxValue", end}, {"value", value}, {"stringValue", text}, {"available", true}};
}

// What the game's own setup has. Each car counts on scales of its own.
constexpr std::array<std::tuple<const char*, int, int>, 5> chassis{{{"VM_FRONT_ANTISWAY", 20, 9},
                                                                    {"VM_REAR_ANTISWAY", 20, 7},
                                                                    {"VM_FRONT_TOEIN", 40, 22},
                                                                    {"VM_REAR_TOEIN", 40, 26},
                                                                    {"VM_DIFF_PRELOAD", 30, 3}}};
// Name, highest click and the click that is set; the scales begin at 0.
constexpr std::array<std::tuple<const char*, int, int>, 7> of_each_wheel{{{"WM_RIDEHEIGHT", 10, 3},
                                                                          {"WM_CAMBER", 30, 17},
                                                                          {"WM_SPRING", 30, 13},
                                                                          {"WM_SLOWBUMP", 40, 19},
                                                                          {"WM_FASTBUMP", 40, 24},
                                                                          {"WM_SLOWREBOUND", 40, 30},
                                                                          {"WM_FASTREBOUND", 40, 36}}};

Json garage() {
    Json values{{"VM_BRAKE_BALANCE", setting(0, 41, 14, "57.0:43.0")},
                {"VM_FUEL_LEVEL", setting(0, 100, 60, "60L (20.1 laps)")},
                {"VM_REAR_WING", setting(0, 9, 5, "6 deg")},
                {"VM_FRONT_WING", setting(0, 1, 0, "Fixed")},
                {"VM_ANTILOCK_BRAKES", setting(0, 2, 1, "Available")}};
    // Each wheel gets keys of its own, such as `WM_CAMBER-W_FL`. With nine for each wheel, five
    // from `chassis` and the five above, there are 46 values.
    for (const char* wheel : {"FL", "FR", "RL", "RR"}) {
        values[fmt::format("WM_PRESSURE-W_{}", wheel)] = setting(0, 60, 20, "165 kPa");
        values[fmt::format("WM_BRAKEDISC-W_{}", wheel)] = setting(0, 5, 4, "3.2 cm");
        for (const auto& [name, last, click] : of_each_wheel)
            values[fmt::format("{}-W_{}", name, wheel)] = setting(0, last, click, std::to_string(click));
    }
    for (const auto& [name, last, click] : chassis)
        values[name] = setting(0, last, click, std::to_string(click));
    return {{"carSetup", {{"garageValues", values}}}};
}

// Only the display name depends on the car; the file and the class path are the same for every
// one.
Json summary(std::size_t car) {
    return {{"fixedSetupRace", false},
            {"car",
             {{"vehFile", "C:\\Game\\Installed\\Vehicles\\Porsche_963_2023\\1.0\\car.veh"},
              {"fullPathTree", "WEC 2025, Hypercar"},
              {"displayProperties", {{"displayName", lmu_car(car).vehicle}}}}}};
}

}

// The handler keeps `this`, so the object must stay where it is for as long as the server may
// call.
LmuRest::LmuRest(std::uint16_t port)
    : server_(port, [this](const std::string& path) { return respond(path); }) {}

void LmuRest::show(const Moment& moment, Screen screen, int session) {
    // All three are replaced together, so a page cannot mix the moment of one call with the screen
    // of another.
    shown_.with([&](Shown& shown) { shown = {moment, screen, session}; });
}

std::vector<std::string> LmuRest::asked() {
    std::vector<std::string> pages;
    const auto requests = server_.requests.lock();
    for (const std::string& request : *requests) {
        // The second word of a request such as `GET /rest/watch/standings HTTP/1.1` is its path.
        const std::string_view path = words(request).at(1);
        // Cuts as many characters as `root` has. The bound matters for a path shorter than that,
        // such as `/`, which gives an empty name instead of an exception.
        pages.emplace_back(path.substr(std::min(root.size(), path.size())));
    }
    return pages;
}

HttpServer::Answer LmuRest::respond(const std::string& path) {
    const std::string name = path.starts_with(root) ? path.substr(root.size()) : path;
    {
        // An answer for the exact name goes before the one for `*`, which stands for all pages.
        // The lock ends with this block, before a page is built.
        const auto changed = changed_.lock();
        for (const std::string& key : {name, std::string("*")})
            if (const auto found = changed->find(key); found != changed->end()) return found->second;
    }
    std::string body = shown_.with([&](const Shown& shown) { return page(name, shown); });
    return body.empty() ? HttpServer::Answer{.status = 404} : HttpServer::Answer{std::move(body)};
}

std::string LmuRest::page(std::string_view name, const Shown& shown) {
    const Moment& moment = shown.moment;
    const bool is_loaded = !moment.cars.empty();
    const auto player = static_cast<std::size_t>(moment.player);
    // Asked before the check for cars, because this page has to tell that none is loaded yet.
    if (name == "sessions/GetGameState")
        return Json{{"playerVehicleLoaded", is_loaded}, {"inMonitor", shown.screen != Screen::driving}}
            .dump();
    // The pages below index `moment.cars` by the player and need this check. Until there are cars,
    // unknown names get this answer too, not a 404.
    if (!is_loaded) return R"({"status":"unavailable"})";
    if (name == "watch/standings") return standings(moment).dump();
    if (name == "garage/getVehicleCondition") return condition(moment.cars[player]).dump();
    if (name == "garage/brakeinfo") return R"({"discs":{"new":0.032,"now":[0.031,0.031,0.0315,0.0315]}})";
    if (name == "garage/PitMenu/receivePitMenu")
        return R"([{"name":"FUEL"},{"name":"VIRTUAL ENERGY:","settings":[{"text":"0%"},{"text":"62% 11.3 laps"}]}])";
    if (name == "strategy/usage") return usage(moment).dump();
    if (name == "sessions/weather") return weather().dump();
    if (name == "garage/UIScreen/CarSetupOverview") return garage().dump();
    if (name == "garage/summary") return summary(player).dump();
    if (name == "garage/UIScreen/SessionSetup")
        return Json{
            {"selectedCar", {{"classes", {"WEC_2025", "Hypercar"}}, {"desc", lmu_car(player).vehicle}}}}
            .dump();
    if (name == "watch/sessionInfo") {
        constexpr std::array kinds{"PRACTICE", "QUALIFY", "RACE"};
        // Session 0 of a race is `RACE1`, and the number goes on rising. The weather here is fixed
        // and does not follow `moment.choices`.
        return Json{
            {"session", fmt::format("{}{}", kinds[static_cast<std::size_t>(moment.kind)], shown.session + 1)},
            {"trackName", "Circuit de Spa-Francorchamps"},
            {"ambientTemp", 22.4},
            {"trackTemp", 31.0},
            {"raining", 0},
            {"averagePathWetness", 0}}
            .dump();
    }
    // Has to stay empty, since `respond` takes that for an unknown page.
    return {};
}

}
