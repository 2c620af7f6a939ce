#include "setups/formats/carsetup.h"

#include <bit>

namespace setups {
namespace {

// Fields are numbered from 1 in the order in which they are added. Zeros and empty lists are left out,
// messages never.
class Message {
public:
    Message& floats(std::initializer_list<float> values) {
        for (const float value : values) {
            ++field_;
            if (value == 0) continue;
            varint(field_ << 3U | four_bytes);
            put(value);
        }
        return *this;
    }

    Message& list(std::span<const float> values) {
        Message packed;
        for (const float value : values) packed.put(value);
        return text(packed.bytes_);
    }

    Message& text(std::string_view value) {
        ++field_;
        if (!value.empty()) delimited(value);
        return *this;
    }

    Message& message(const Message& inner) {
        ++field_;
        delimited(inner.bytes_);
        return *this;
    }

    template <class Wheel>
    Message& wheels(const PerWheel<Wheel>& all, Message (*encode)(const Wheel&)) {
        ++field_;
        for (const Wheel& wheel : all) delimited(encode(wheel).bytes_);
        return *this;
    }

    Message& skip() {
        ++field_;
        return *this;
    }

    [[nodiscard]] const std::string& bytes() const { return bytes_; }

private:
    static constexpr std::size_t with_length = 2, four_bytes = 5;  // wire types

    void varint(std::size_t value) {
        for (; value >= 0x80; value >>= 7U) bytes_ += static_cast<char>(value | 0x80U);
        bytes_ += static_cast<char>(value);
    }
    void put(float value) {
        const auto bits = std::bit_cast<std::uint32_t>(value);
        for (unsigned shift = 0; shift < 32; shift += 8) bytes_ += static_cast<char>(bits >> shift);
    }
    void delimited(std::string_view body) {
        varint(field_ << 3U | with_length);
        varint(body.size());
        bytes_ += body;
    }

    std::string bytes_;
    std::size_t field_ = 0;
};

Message mechanical(const AcEvoMechanicalBalance& m) {
    return Message()
        .list(m.arbs)
        .floats({m.steer_ratio})
        .message(Message().floats({m.front_brake_bias, m.brake_torque_multiplier}))
        .message(Message().floats({m.diff_power, m.diff_coast, m.diff_preload}));
}

Message suspension(const AcEvoSuspension& s) {
    return Message()
        .floats({s.wheel_rate})
        .message(Message().floats({s.bump_stop_up_range, s.bump_stop_up_rate}))
        .message(Message().floats({s.bump_stop_down_range, s.bump_stop_down_rate}))
        .floats({s.helper_rate, s.helper_range});
}

Message damper(const AcEvoDampers& d) {
    return Message().floats({d.slow_bump, d.fast_bump, d.slow_rebound, d.fast_rebound});
}

Message alignment(const AcEvoAlignment& a) {
    return Message().floats(
        {a.pressure, a.camber, a.toe, a.caster, a.static_camber, a.toe_out_linear, a.compound});
}

Message electronics(const AcEvoElectronics& e) {
    return Message().floats({e.tc1, e.tc2, e.abs, e.engine_map, e.telemetry_laps_to_record, e.esc,
                             e.turbo_boost_lv, e.ers_deployment_map, e.ers_recharge_lv, e.ers_heat_charging,
                             e.ebb});
}

Message aero(const AcEvoAero& a) {
    return Message()
        .list(a.collar_positions_mm)
        .floats({a.front_target_height, a.rear_target_height, a.front_wing_angle, a.rear_wing_angle});
}

}

std::string encode_evo_carsetup(const AcEvoSetup& setup) {
    return Message()
        .message(mechanical(setup.mechanical_balance))
        .wheels(setup.suspensions, suspension)
        .wheels(setup.dampers, damper)
        .wheels(setup.alignments, alignment)
        .message(electronics(setup.electronics))
        .message(aero(setup.aero))
        .message(Message().floats({setup.fuel}))
        .skip()
        .text(setup.final_state)
        .bytes();
}

}
