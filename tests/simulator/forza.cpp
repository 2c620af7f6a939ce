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

// Forza Durevarudu
class Forza final : public Game {
public:
    explicit Forza(const Outlets& outlets) : port_(outlets.port ? outlets.port : usual_port) {}

    void publish(const Moment& moment, Screen screen) override {
        std::vector<std::byte> datagram(d::size);
        if (screen == Screen::driving) {
            WrittenFields fields(datagram);
            fields.set(d::is_race_on, 1);
            fields.set(d::timestamp, static_cast<std::uint32_t>(std::lround(moment.time * 1000)));
            fields.set(d::race_time, as_float(moment.time));
            set_car(fields, moment.cars[static_cast<std::size_t>(moment.player)]);
        }
        socket_.send({.sin_family = AF_INET,
                      .sin_port = htons(port_),
                      .sin_addr = {htonl(INADDR_LOOPBACK)},
                      .sin_zero = {}},
                     datagram);
    }
    void announce(const Happening&) override {}
    void begin_session() override {}

private:
    static constexpr std::uint16_t usual_port = 5300;

    static void set_car(WrittenFields& fields, const CarState& car) {
        constexpr std::int32_t spa_of_the_game = 530, s1 = 4;
        const auto pedal = [](double value) { return static_cast<std::uint8_t>(std::lround(value * 255)); };
        const int laps = car.completed_laps + 1;  // begun, of which the first leads to the line
        fields.set(d::track, spa_of_the_game);
        fields.set(d::car, 3422);
        fields.set(d::car_class, s1);
        fields.set(d::max_rpm, 9250);
        fields.set(d::rpm, as_float(car.rpm));
        fields.set(d::acceleration, {as_float(car.to_right), 0, as_float(car.forward)});
        fields.set(d::velocity, {0, 0, as_float(car.speed)});
        fields.set(d::yaw, as_float(-car.direction));
        fields.set(d::suspension_travel, all_wheels(0.04F));
        fields.set(d::position, floats(car.coordinates));
        fields.set(d::speed, as_float(car.speed));
        std::array<float, 4> fahrenheit{};
        std::ranges::transform(car.tyre_temp, fahrenheit.begin(),
                               [](double c) { return as_float(c * 9 / 5 + 32); });
        fields.set(d::tyre_temp, fahrenheit);
        fields.set(d::fuel, as_float(car.fuel / 120));
        fields.set(d::distance_travelled, as_float(laps * spa().length() + car.metres));
        fields.set(d::best_lap, as_float(car.best_lap.value_or(0)));
        fields.set(d::last_lap, as_float(car.last_lap.value_or(0)));
        fields.set(d::lap_time, as_float(car.completed_laps < 0 ? 0 : car.lap_time));
        fields.set(d::lap, static_cast<std::uint16_t>(laps));
        fields.set(d::race_position, static_cast<std::uint8_t>(car.position));
        fields.set(d::throttle, pedal(car.throttle));
        fields.set(d::brake, pedal(car.brake));
        fields.set(d::gear, car.gear < 0    ? d::reverse_gear
                            : car.gear == 0 ? d::between_gears
                                            : static_cast<std::uint8_t>(car.gear));
        fields.set(d::steering, static_cast<std::int8_t>(std::lround(car.wheel_angle / 180 * 127)));
        fields.set(d::tyre_wear, all_wheels(as_float(car.tyre_wear)));
    }

    UdpServer socket_{0};
    std::uint16_t port_;
};

}

std::unique_ptr<Game> forza(const Outlets& outlets) { return std::make_unique<Forza>(outlets); }

}
