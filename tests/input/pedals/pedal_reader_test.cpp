#include "input/pedals/pedal_reader.h"

#include "base/record/json.h"
#include "base/texts.h"

#include <gtest/gtest.h>

#include <cmath>
#include <thread>

namespace input {
namespace {

using platform::Controller;
constexpr PedalType brake = PedalType::brake;

TEST(PedalAxes, which_axis_a_name_means) {
    const struct {
        std::size_t axes;
        const char* name;
        std::optional<float> axis;
    } cases[]{{3, "Brake", 2},
              {2, "brake", 0},
              {4, "clutch", 3},
              {3, "clutch", 1},
              {1, "clutch", 0},
              {2, "throttle", 1},
              {4, "axis3", 3},
              {4, "Axis3", 0},
              {4, "axis", 0},
              {4, "axis7", {}},
              {4, "axis99999999999", {}},
              {0, "brake", {}}};
    for (const auto& [axes, name, axis] : cases) {
        Controller device{.axes = {0, 1, 2, 3}};
        device.axes.resize(axes);
        EXPECT_EQ(raw_value(device, name), axis) << name << " of " << axes;
    }
    const Controller wheel{.axes = {0, 1, 2}, .wheel = platform::WheelAxes{.throttle = 2, .brake = 1}};
    EXPECT_EQ(raw_value(wheel, "Throttle"), 2);
    EXPECT_EQ(raw_value(wheel, "axis0"), 1);
    EXPECT_EQ(raw_value(wheel, "clutch"), std::nullopt);
}

TEST(PedalAxes, from_a_raw_value_to_a_position) {
    EXPECT_EQ(pedal_position(0.01F, {}), 0);
    EXPECT_FLOAT_EQ(pedal_position(0.51F, {}), 0.5F);
    const BrakeInputConfig inverted{.calibrated_min = 0.2F, .calibrated_max = 0.8F, .inverted = true};
    EXPECT_EQ(pedal_position(0.9F, inverted), 0);
    EXPECT_EQ(pedal_position(0.1F, inverted), 1);
    EXPECT_EQ(pedal_position(0.9F, {.calibrated_min = 0.5F, .calibrated_max = 0.5F}), 0);
}

struct Pedals : testing::Test {
    const Texts texts{1};
    PedalReader reader;
    Controller pedals{.id = 7, .name = "Pedals", .vendor = 0x30B7, .axes = {0, 0, 0}};
    const Controller handbrake{.id = 8, .axes = {1, 1, 1}};

    void press(float raw) {
        pedals.axes[2] = raw;
        reader.see({&pedals, 1});
    }
};

TEST_F(Pedals, a_device_keeps_its_position_when_it_or_another_is_unplugged) {
    reader.see(std::array{pedals, handbrake, Controller{.id = 9, .name = "Button box"}});
    EXPECT_EQ(
        to_json(reader.devices()[0]),
        R"({"device_id":0,"name":"Pedals","has_brake_axis":true,"has_clutch_axis":true,"available_axes":)"
        R"(["axis0","axis1","axis2"],"device_type":"raw_controller","vendor_id":12471,"product_id":null})");
    EXPECT_EQ(reader.position(brake), std::nullopt);
    ASSERT_TRUE(reader.configure(brake, {.axis_type = "axis2"}));
    EXPECT_EQ(reader.position(brake, 0, "axis2"), 0);
    for (const auto& other : {reader.position(brake, 1), reader.position(brake, 0, "brake"),
                              reader.position(PedalType::throttle)})
        EXPECT_EQ(other, std::nullopt);

    reader.see(std::array{handbrake});
    EXPECT_EQ(reader.position(brake), std::nullopt);
    ASSERT_EQ(reader.devices().size(), 1);
    EXPECT_EQ(reader.devices()[0].name, "Controller 1");
    reader.see(std::array{handbrake, pedals});
    EXPECT_EQ(reader.position(brake), 0);
    ASSERT_TRUE(reader.configure(brake, {.device_id = 1ULL << 32, .axis_type = "axis2"}));
    EXPECT_EQ(reader.position(brake), std::nullopt);
}

TEST_F(Pedals, names_stay_and_may_be_asked_while_devices_come) {
    reader.see({&pedals, 1});
    const std::jthread plugging([&] {
        for (std::uint32_t id = 100; id < 300; ++id) reader.see(std::array{Controller{.id = id}});
    });
    while (reader.names().size() < 201) std::this_thread::yield();
    EXPECT_EQ(reader.names()[0].name, "Pedals");
}

TEST_F(Pedals, without_a_type_the_wheel_comes_first) {
    reader.see(
        std::array{pedals, Controller{.id = 1, .axes = {0, 0, 1}, .wheel = platform::WheelAxes{1, 2}}});
    EXPECT_EQ(reader.devices()[0].device_type, "racing_wheel");
    for (const auto& [type, position] :
         {std::pair<const char*, std::optional<float>>("auto", 1), {"raw_controller", 0}, {"other", {}}}) {
        ASSERT_TRUE(reader.configure(brake, {.device_type = type, .axis_type = "brake"}));
        EXPECT_EQ(reader.position(brake), position) << type;
    }
}

TEST_F(Pedals, a_calibration_takes_the_travel_of_one_axis) {
    EXPECT_EQ(reader.start_calibration(brake, texts).error().text, "The brake pedal is not connected yet.");
    ASSERT_TRUE(reader.configure(brake, {.axis_type = "axis0"}));
    ASSERT_TRUE(reader.start_calibration(brake, texts));
    press(0);
    ASSERT_TRUE(reader.configure(brake, {.axis_type = "axis2"}));
    for (const float raw : {0.25F, 0.75F, 0.51F}) press(raw);
    EXPECT_FLOAT_EQ(reader.position(brake).value(), 0.5F) << "still by the old travel";
    EXPECT_EQ(reader.end_calibration(brake, texts), (PedalReader::Travel{0.25F, 0.75F}));

    ASSERT_TRUE(reader.start_calibration(brake, texts));
    for (const float raw : {0.745F, 0.75F}) press(raw);
    EXPECT_EQ(reader.end_calibration(brake, texts).error().text,
              "Move the pedal through its full range before finishing calibration");
    for (const float max : {0.505F, INFINITY})
        EXPECT_EQ(reader.configure(brake, {.calibrated_min = 0.5F, .calibrated_max = max}).error().text,
                  "Invalid pedal calibration");
    EXPECT_EQ(reader.position(brake), 1) << "the travel has stayed";
}

}
}
