/*
 * Publishes a drive as Forza's UDP datagrams, one for each call of publish. Each starts as zeros
 * and gets its timestamp; the car's fields are added while the player drives and is not home, so a
 * menu, a pause and the time after the finish look alike. What is carried from one datagram to the
 * next is the running clock and the point on the road from which distance is counted, which
 * begin_session clears.
 */
#include "circuit.h"
#include "floats.h"
#include "game.h"
#include "published_block.h"
#include "telemetry/forza/datagram.h"
#include "udp_server.h"

#include <cmath>

namespace simulator {
namespace {

namespace d = telemetry::forza::datagram;
using telemetry::Field, telemetry::Wheels;

// What the program has no use for
namespace only {
constexpr Field<float> idle_rpm{12}, power{248}, torque{252};  // W, Nm
constexpr Field<Wheels> wheel_rotation{100}, slip_angle{164};  // rad/s, share of the grip
constexpr Field<std::int32_t> performance_index{220}, cylinders{228};
}

constexpr double g = 9.81;

// Forza Motorsport
class Forza final : public Game {
public:
    explicit Forza(const Outlets& outlets) : port_(outlets.port ? outlets.port : usual_port) {}

    void publish(const Moment& moment, Screen screen) override {
        const CarState& player = moment.cars[static_cast<std::size_t>(moment.player)];
        const bool drives = screen == Screen::driving && !is_home(player, moment.time);
        std::vector<std::byte> datagram(d::size);
        WrittenFields fields(datagram);
        // It runs on in a pause, in which all else is 0.
        constexpr double frame = 1.0 / 60;
        // Driven time is taken over as it passes; where it stands still, jumps back or nobody
        // drives, a sixtieth of a second is added instead, so the clock goes forward whatever the
        // drive does.
        timestamp_ += drives && moment.time > time_ ? moment.time - time_ : frame;
        time_ = moment.time;
        // One frame after 1000 s it is 1000.0167 s, told as 1000017 ms.
        fields.set(d::timestamp, static_cast<std::uint32_t>(std::lround(timestamp_ * 1000)));
        if (drives) set_car(fields, player, moment);
        socket_.send({.port = port_}, datagram);
    }
    void announce(const Happening&) override {}
    void begin_session() override { grid_.reset(); }

private:
    static constexpr std::uint16_t usual_port = 5300;

    // Behind the last line it looks as in a pause. That the last lap is told before is a guess.
    static bool is_home(const CarState& car, double now) {
        // A finish at 100.0 s is published as driving up to 100.2 s, about 12 datagrams at 60 a
        // second.
        constexpr double last_words = 0.2;
        return car.has_finished && now > car.finish_time + last_words;
    }

    // The first lap is number 0: in a race from the grid, else out of the pits. Each crossing counts.
    void set_car(WrittenFields& fields, const CarState& car, const Moment& moment) {
        constexpr std::int32_t spa_of_the_game = 530, s1 = 4;
        constexpr double race_clock_ahead = 1.7;
        const auto pedal = [](double value) { return static_cast<std::uint8_t>(std::lround(value * 255)); };
        const bool is_race = moment.kind == Kind::race;
        const int laps = is_race ? std::max(car.completed_laps, 0) : car.lines_crossed;
        const std::optional<double> last_lap = is_race ? car.last_lap : car.last_round;
        // Metres from the first crossing of the line. On the way to it a race counts upwards from
        // below zero: 100 m before the line is -100.
        const double driven =
            laps * circuit().length() + (is_race && car.run_up > 0 ? -car.run_up : car.metres);
        // Moves along with the car until the start and then stays, so distance_travelled begins at
        // 0 there: from a grid at -100 the line is told as 100 m. In a session already started,
        // the first driven moment sets it.
        if (!moment.has_started || !grid_) grid_ = driven;
        fields.set(d::is_race_on, 1);
        fields.set(d::track, spa_of_the_game);
        fields.set(d::car, 3422);
        fields.set(d::car_class, s1);
        fields.set(only::performance_index, 900);
        fields.set(only::cylinders, 6);
        fields.set(d::max_rpm, 9250);
        fields.set(only::idle_rpm, 1500);
        fields.set(d::rpm, as_float(car.rpm));
        fields.set(d::acceleration, {as_float(car.to_right), 0, as_float(car.forward)});
        fields.set(d::velocity, {0, 0, as_float(car.speed)});
        fields.set(d::yaw, as_float(-car.direction));
        set_slip(fields, car);
        fields.set(d::suspension_travel, all_wheels(0.04F));
        fields.set(d::position, floats(car.coordinates));
        fields.set(d::speed, as_float(car.speed));
        fields.set(only::power, as_float(400'000 * car.throttle));
        fields.set(only::torque, as_float(500 * car.throttle));
        fields.set(d::boost, as_float(22 * car.throttle));  // psi
        std::array<float, 4> fahrenheit{};
        std::ranges::transform(car.tyre_temp, fahrenheit.begin(),
                               [](double c) { return as_float(c * 9 / 5 + 32); });
        fields.set(d::tyre_temp, fahrenheit);
        fields.set(d::fuel, as_float(car.fuel / 120));
        fields.set(d::distance_travelled, as_float(driven - *grid_));
        // With no best lap yet the last one stands in, and 0 when there is neither.
        fields.set(d::best_lap, as_float(car.best_lap.value_or(last_lap.value_or(0))));
        fields.set(d::last_lap, as_float(last_lap.value_or(0)));
        fields.set(d::lap_time, as_float(moment.has_started ? car.lap_time : 0));
        fields.set(d::race_time, as_float(moment.time + race_clock_ahead));
        fields.set(d::lap, static_cast<std::uint16_t>(laps));
        fields.set(d::race_position, static_cast<std::uint8_t>(car.position));
        fields.set(d::throttle, pedal(car.throttle));
        fields.set(d::brake, pedal(car.brake));
        fields.set(d::gear, car.gear < 0    ? d::reverse_gear
                            : car.gear == 0 ? d::between_gears
                                            : static_cast<std::uint8_t>(car.gear));
        // Half a turn fills the signed byte: 180 degrees are 127, 90 degrees are 63.5 and round to
        // 64.
        fields.set(d::steering, static_cast<std::int8_t>(std::lround(car.wheel_angle / 180 * 127)));
        fields.set(d::tyre_wear, all_wheels(as_float(car.tyre_wear)));
        fields.set(d::puddle_depth, all_wheels(as_float(moment.choices.on_road() / 5)));
    }

    // As a share of the grip, of which a driver uses most: beyond 1 it is lost.
    static void set_slip(WrittenFields& fields, const CarState& car) {
        constexpr double most_braking = 26, most_turning = 18, used = 0.9, radius = 0.33;
        constexpr double slip_at_the_limit = 0.12;  // of the wheel against the road
        // A forward of -13 and a to_right of 9 give -0.45 and 0.45, together 0.64. Both at their
        // most would give 1.27, which is cut to 0.9 so that the tyres stay below the loss of grip.
        const double along = std::clamp(car.forward / most_braking, -1.0, 1.0) * used,
                     across = std::clamp(car.to_right / most_turning, -1.0, 1.0) * used;
        fields.set(d::slip_ratio, all_wheels(as_float(along)));
        fields.set(only::slip_angle, all_wheels(as_float(across)));
        fields.set(d::combined_slip, all_wheels(as_float(std::min(std::hypot(along, across), used))));
        // The wheels turn slower than the road under braking and faster under power: at full
        // braking by 0.12 * 0.9, about 11 %.
        fields.set(only::wheel_rotation,
                   all_wheels(as_float(car.speed / radius * (1 + slip_at_the_limit * along))));
    }

    UdpServer socket_{0};
    std::uint16_t port_;
    double timestamp_ = 1000, time_ = 0;  // s
    std::optional<double> grid_;          // m; the game counts from there
};

}

std::unique_ptr<Game> forza(const Outlets& outlets) { return std::make_unique<Forza>(outlets); }

}
