// What do the viewers hear? Replays a watched race of any stand-in through the reader and the booth, while
// the camera cuts from car to car, and prints every line, with the truth beside it: where those whom it names
// are, and what has happened to them of late.
//     benchmark_called --game iracing --cars 30 --laps 5 [--shown-for 20] [--track spa]
//     [--rain 0 to 5,SECONDS] [--banter high]
#include "base/log.h"
#include "base/text.h"
#include "broadcast/commentary/booth_bench.h"
#include "simulator/circuit.h"
#include "simulator/plan_arguments.h"
#include "telemetry/stand_in/lock_step.h"

#include <cmath>
#include <thread>

namespace {

using namespace simulator;
using What = Happening::What;

struct At {
    double seconds = 0;
    int what = 0;
};

std::string full_name(int car) { return driver_of(car).first_name + " " + driver_of(car).last_name; }

std::string truth_of(int index, const Moment& now) {
    const CarState& car = now.cars[static_cast<std::size_t>(index)];
    return fmt::format("{} #{} P{} lap {}+{:.2f}{}{}", full_name(index), driver_of(index).number,
                       car.position, car.completed_laps, car.lap_fraction, car.has_finished ? " home" : "",
                       car.place == Place::track ? "" : " in pits");
}

std::string text_of(const Happening& told) {
    std::string text = fmt::format("{:.1f} {}", told.at, name_of(told.what));
    if (told.lap) text += fmt::format(" {}", *told.lap);
    if (told.passed_car) text += fmt::format(" {} for P{}", full_name(*told.passed_car), *told.position);
    if (told.time_ms) text += fmt::format(" {:.3f}", *told.time_ms / 1000.0);
    return text;
}

}

int main(int count, char** words) {
    Arguments arguments({words, static_cast<std::size_t>(count)});
    const std::string id = arguments.text("--game", "iracing");
    const double shown_for = arguments.number("--shown-for", 20.0);  // s
    std::vector<At> rain;
    while (arguments.has("--rain")) {
        const std::string text = arguments.text("--rain", "");
        const auto parts = split(text, ',');
        rain.push_back({number_from<double>(parts[1]).value(), number_from<int>(parts[0]).value()});
    }
    const std::string track = arguments.text("--track", "spa");
    const auto banter = named<settings::BanterLevel>(arguments.text("--banter", "high"));
    const Plan plan = plan_from(arguments, {.cars = 30, .laps = 5, .until_green = 60});
    arguments.done();

    const LogCapture log;
    drive_at(track);
    LockStep game(id, plan, track);
    game.options.spectator_mode = true;
    game.moment_at = [&](double time) {
        Moment moment = game.drive.at(time);
        moment.is_watched = true;
        moment.player = static_cast<int>(time / shown_for) * 7 % plan.cars;
        for (const At& change : rain)
            if (time >= change.seconds) moment.choices.rain = change.what;
        return moment;
    };
    if (!game.connect()) return 1;
    commentary::BoothBench booth;
    booth.banter = banter.value_or(settings::BanterLevel::high);
    booth.letter_lasts = std::chrono::milliseconds(70);
    booth.race.tick.game = game.kind;
    booth.next_frame = [&] {
        game.go_on(0.033);
        if (game.kind == names::GameKind::F1) std::this_thread::sleep_for(std::chrono::microseconds(300));
        if (auto frame = telemetry::telemetry_read_frame(*game.active, game.clock.now()))
            booth.race.frame = *std::move(frame);
    };
    std::size_t printed = 0;
    const auto& happenings = game.drive.happenings();
    constexpr double run_out = 120, of_late = 15;
    while (game.time < game.drive.end() + run_out) {
        booth.tick();
        for (; printed < booth.said.size(); ++printed) {
            const auto& line = booth.said[printed];
            const double then = game.time - (booth.now() - line.at);
            const Moment moment = game.moment_at(then);
            fmt::print("{:6.1f} s {:7} {}: \"{}\"\n", then,
                       line.speaker == commentary::Speaker::lead ? "lead" : "analyst", line.variant,
                       line.text);
            for (int car = 0; car < plan.cars; ++car) {
                if (line.text.find(driver_of(car).last_name) == line.text.npos) continue;
                fmt::print("            {}", truth_of(car, moment));
                for (const Happening& told : happenings)
                    if (told.car == car && told.at <= then && told.at > then - of_late
                        && told.what != What::sector)
                        fmt::print("; {}", text_of(told));
                fmt::print("\n");
            }
        }
    }
    fmt::print("---- home: ");
    for (const Happening& told : happenings)
        if (told.what == What::lap
            && game.drive.at(told.at).cars[static_cast<std::size_t>(*told.car)].has_finished)
            fmt::print("{} {:.1f}, ", full_name(*told.car), told.at);
    fmt::print("\n");
}
