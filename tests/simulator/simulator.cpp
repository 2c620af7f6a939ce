// Drives a field of cars round a track and publishes what a simulator would, so that the program can be run
// and tested without one:
//     simulator --game acc --kind race --cars 20 --laps 5 --seed 1 [--folder /dev/shm --port 9000 --password
//     x --track spa --car NAME --scatter 1 --plant brakes_early,360,30,4-7]
// Standard output tells what really happened, a JSON line for every lap, sector, pass, pit stop and flag,
// and for each command that ACC gets (--read-only 1: it obeys none).
// Lines on standard input change the state, see `obey`.
#include "base/channel.h"
#include "base/numbers.h"
#include "base/record/json.h"
#include "base/text.h"
#include "circuit.h"
#include "game.h"
#include "plan_arguments.h"
#include "truth.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <csignal>
#include <iostream>
#include <map>
#include <thread>

using namespace simulator;
using namespace std::chrono_literals;

namespace {

volatile std::sig_atomic_t told_to_quit = 0;

class Session {
public:
    Session(const GameOf& row, const Plan& plan, Game& game, double speed_up)
        : row_(row), plan_(row.plan(plan)), drive_(plan_), game_(game), speed_up_(speed_up) {}

    void obey(std::string_view line) {
        if (line == "menu") screen_ = Screen::menu;
        if (line == "pause") screen_ = Screen::pause;
        if (line == "replay") screen_ = Screen::replay;
        if (line == "resume") {
            screen_ = Screen::driving;
            is_writing_ = true;
        }
        if (line == "box" || line == "go") is_in_box_ = line == "box";
        if (line == "red-flag" || line == "green-flag") is_stopped_ = line == "red-flag";  // in LMU
        const auto parts = words(line);
        if (parts.size() == 3 && parts[0] == "set") set(parts[1], number_from<double>(parts[2]).value_or(0));
        if (line == "truth")
            std::printf(R"({"what":"truth","text":"%s"}%s)", truth_of(moment()).c_str(), "\n");
        if (line.starts_with("new-session")) {  // and its kind, or another plan: "--kind race --laps 5"
            if (parts.size() > 2)
                plan_ = row_.plan(plan_of(parts));
            else
                plan_.kind = named<Kind>(parts.back()).value_or(plan_.kind);
            ++plan_.seed;
            restart();
            game_.begin_session();
        }
        if (line == "restart") {
            restart();
            game_.restart();
        }
        if (parts.size() == 2 && parts[0] == "flashback")  // by so many seconds
            turn_back(number_from<double>(parts[1]).value_or(0));
        if (parts.size() == 2 && (parts[0] == "accident" || parts[0] == "penalty"))  // of that car
            tell({.what = *named<Happening::What>(parts[0]),
                  .at = moment().time,
                  .car = number_from<int>(parts[1]).value_or(0)});
        if (parts.size() == 2 && parts[0] == "leave")  // that car loses its connection
            left_.push_back(number_from<std::size_t>(parts[1]).value_or(0));
        if (parts.size() == 2 && parts[0] == "return")  // ... and is back
            std::erase(left_, number_from<std::size_t>(parts[1]).value_or(0));
        if (parts.size() == 2 && parts[0] == "watch") watched_ = number_from<int>(parts[1]);  // nobody drives
        if (line == "stop-writing") is_writing_ = false;  // as in a crash: everything stays behind, frozen
        if (line == "moment") tell_moment();
        if (line == "quit") told_to_quit = 1;
    }

    void go_on(std::chrono::duration<double> by) {
        if (!is_writing_) return;
        if (screen_ == Screen::driving) {
            const double passed = by.count() * speed_up_;
            (is_in_box_ ? stood_ : time_) += passed;
            choices_.water = water_after(passed, choices_.on_road(), choices_.rain);
        }
        const auto& happenings = drive_.happenings();
        for (; told_ < happenings.size() && happenings[told_].at <= time_; ++told_) tell(happenings[told_]);
        std::fflush(stdout);
        game_.publish(moment(), screen_);
    }
    [[nodiscard]] bool is_over(double run_out_s) const { return time_ >= drive_.end() + run_out_s; }

private:
    static Plan plan_of(const std::vector<std::string_view>& parts) {
        std::vector<std::string> copies(parts.begin(), parts.end());
        std::vector<char*> words;
        for (std::string& copy : copies) words.push_back(copy.data());
        Arguments arguments(words);
        Plan plan = plan_from(arguments);
        arguments.done();
        return plan;
    }
    void turn_back(double seconds) {
        time_ = std::max(0.0, time_ - seconds);
        const auto& happenings = drive_.happenings();
        told_ = static_cast<std::size_t>(std::ranges::upper_bound(happenings, time_, {}, &Happening::at)
                                         - happenings.begin());
    }
    void restart() {
        stood_ = time_ = 0;
        ends_at_.reset();
        left_.clear();
        choices_.water.reset();  // it has rained before, too
        drive_ = Drive(plan_);
        told_ = 0;
    }
    void tell(const Happening& happening) {
        std::printf("%s\n", to_json(happening).c_str());
        game_.announce(happening);
    }
    // How things stand, on one line: what the program shows at this moment can be held against it.
    void tell_moment() const {
        constexpr std::array places{"track", "pit_entry", "pit_lane", "box", "pit_exit"};
        const Moment now = moment();
        std::string cars;
        for (std::size_t index = 0; index < now.cars.size(); ++index) {
            const CarState& car = now.cars[index];
            const Driver driver = driver_of(static_cast<int>(index));
            cars += fmt::format(
                R"({}{{"car":{},"name":"{} {}","number":{},"position":{},"laps":{},"fraction":{:.3f},"place":"{}",)"
                R"("finished":{},"last":{:.3f},"best":{:.3f},"fuel":{:.1f},"kmh":{:.0f}}})",
                index == 0 ? "" : ",", index, driver.first_name, driver.last_name, driver.number,
                car.position, car.completed_laps, car.lap_fraction,
                places.at(static_cast<std::size_t>(car.place)), car.has_finished, car.last_lap.value_or(0),
                car.best_lap.value_or(0), car.fuel, car.speed * 3.6);
        }
        fmt::print(R"({{"what":"moment","time":{:.2f},"time_left":{:.1f},"started":{},"over":{},"player":{},)"
                   R"("rain":{},"cars":[{}]}})"
                   "\n",
                   now.time, now.time_left, now.has_started, now.is_over, now.player, now.choices.rain, cars);
        std::fflush(stdout);
    }
    void set(std::string_view what, double value) {
        const std::map<std::string_view, double Choices::*> choices{
            {"tc", &Choices::tc},     {"tyre_set", &Choices::tyre_set}, {"bias", &Choices::bias},
            {"cold", &Choices::cold}, {"rain", &Choices::rain},         {"wets", &Choices::wets},
            {"air", &Choices::air},   {"energy", &Choices::energy}};
        if (choices.contains(what)) choices_.*choices.at(what) = value;
        if (what == "water") choices_.water = value;        // on the road, at once
        if (what == "front_brakes") front_brakes_ = value;  // °C
        if (what == "time_left") ends_at_ = time_ + stood_ + value;
        if (what == "speed_up") speed_up_ = value;
        if (what == "laps" && value >= 1) plan_.laps = static_cast<int>(value);  // of the next session
    }

    [[nodiscard]] Moment moment() const {
        Moment moment = drive_.at(time_);
        moment.is_stopped = is_stopped_;
        moment.is_watched = watched_.has_value();
        moment.player = std::clamp(watched_.value_or(moment.player), 0, plan_.cars - 1);
        moment.time += stood_;
        moment.time_left = ends_at_ ? *ends_at_ - moment.time : moment.time_left - stood_;
        if (!moment.by_time) moment.time_left = std::max(0.0, moment.time_left);
        for (const std::size_t car : left_) moment.leave(car);
        moment.choices = choices_;
        if (choices_.wets > 0) moment.fit_wets();
        CarState& car = moment.cars[static_cast<std::size_t>(moment.player)];
        if (front_brakes_) car.brake_temp[0] = car.brake_temp[1] = *front_brakes_;
        if (!is_in_box_) return moment;
        car.place = Place::box;
        car.speed = car.forward = car.to_right = car.throttle = car.brake = 0;
        car.velocity = {};
        return moment;
    }

    const GameOf& row_;
    Plan plan_;
    Drive drive_;
    Game& game_;
    double speed_up_;  // 20: a lap in seconds
    Screen screen_ = Screen::driving;
    bool is_writing_ = true;
    double time_ = 0, stood_ = 0;  // s driven, and in the box, where the drive waits
    bool is_in_box_ = false, is_stopped_ = false;
    std::optional<int> watched_;
    Choices choices_;
    std::optional<double> front_brakes_, ends_at_;
    std::vector<std::size_t> left_;
    std::size_t told_ = 0;
};

void print_command(std::span<const std::byte> datagram) {
    std::string bytes;
    for (const std::byte byte : datagram)
        bytes += fmt::format("{}{:02x}", bytes.empty() ? "" : " ", std::to_integer<int>(byte));
    std::printf("{\"what\":\"command\",\"bytes\":\"%s\"}\n", bytes.c_str());
}

// The lines of standard input, as they come. A thread of its own waits for them, and is left behind at the
// end.
Receiver<std::string> lines_of_input() {
    auto [sender, receiver] = make_channel<std::string>();
    std::thread([to = std::move(sender)] {
        for (std::string line; std::getline(std::cin, line);) to.send(line);
    }).detach();
    return std::move(receiver);
}

}

int main(int count, char** words) {
    Arguments arguments({words, static_cast<std::size_t>(count)});
    const std::string id = arguments.text("--game", "acc");
    const Plan plan = plan_from(arguments);
    const Outlets outlets{.folder = arguments.text("--folder", ""),
                          .port = arguments.number<std::uint16_t>("--port", 0),
                          .password = arguments.text("--password", ""),
                          .track = arguments.text("--track", "spa"),
                          .car = arguments.text("--car", ""),
                          .is_read_only = arguments.number("--read-only", 0) != 0,
                          .first_driver = arguments.text("--first-driver", ""),
                          .on_command = print_command};
    drive_at(outlets.track);
    const int speed_up = arguments.number("--speed-up", 1);
    const int run_out_s = arguments.number("--run-out", 0);  // so much longer behind the finish
    const bool is_silent =
        arguments.number("--silent", 0) != 0;  // as a game that sends nothing until it is told to
    arguments.done();
    const auto* row = std::ranges::find(games, id, &GameOf::id);
    if (row == games.end()) Arguments::refuse(id);

    for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, [](int) { told_to_quit = 1; });
    while (is_silent && !told_to_quit) std::this_thread::sleep_for(100ms);
    std::unique_ptr<Game> game = row->make(outlets);
    Receiver<std::string> input = lines_of_input();
    Session session(*row, plan, *game, speed_up);
    constexpr std::chrono::nanoseconds frame = 16'666'667ns;  // 60 a second
    auto next = std::chrono::steady_clock::now();
    while (!told_to_quit && !session.is_over(run_out_s)) {
        next += frame;
        const auto left = [&] {
            return std::chrono::ceil<std::chrono::milliseconds>(next - std::chrono::steady_clock::now());
        };
        while (const auto line = input.receive_for(std::max(left(), 0ms))) session.obey(*line);
        std::this_thread::sleep_until(next);  // at the end of the input nothing waits above
        session.go_on(frame);
    }
    game.reset();
    std::fflush(stdout);
    std::_Exit(0);  // on Windows an ordinary end would wait for the input
}
