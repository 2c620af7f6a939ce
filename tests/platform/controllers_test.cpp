#include "platform/controllers.h"

#include "platform/virtual_controller.h"

#include <gmock/gmock.h>

namespace platform {
namespace {

using testing::ElementsAre;

struct ControllersTest : testing::Test {
    std::vector<std::string> told;
    std::unique_ptr<Controllers> controllers =
        Controllers::open({.connected = [&](const Controller& c) { told.push_back("+" + c.name); },
                           .disconnected = [&](const Controller& c) { told.push_back("-" + c.name); },
                           .button =
                               [&](const Controller&, std::uint32_t button, bool pressed) {
                                   told.push_back(fmt::format("{} {}", button, pressed ? "down" : "up"));
                               }})
            .value();

    std::vector<std::string> news() {
        controllers->poll();
        return std::exchange(told, {});
    }
};

TEST_F(ControllersTest, buttons_and_the_d_pad_from_plugging_in_to_unplugging) {
    std::optional<VirtualController> wheel(std::in_place, "Wh\xFFl", 0, 60, 2);
    wheel->set_button(7, true);  // a switch that stays on
    EXPECT_THAT(news(), ElementsAre("+Wh\uFFFDl"));
    EXPECT_THAT(news(), ElementsAre());
    wheel->set_button(7, false);
    wheel->set_button(59, true);
    wheel->set_hat(1, SDL_HAT_LEFTUP);
    EXPECT_THAT(news(), ElementsAre("7 up", "59 down", "260 down", "263 down"));
    wheel->set_hat(1, SDL_HAT_LEFT);
    EXPECT_THAT(news(), ElementsAre("260 up"));
    wheel.reset();
    EXPECT_THAT(news(), ElementsAre("59 up", "263 up", "-Wh\uFFFDl"));
}

TEST_F(ControllersTest, two_equal_ones_are_told_apart_and_known_again) {
    std::optional<VirtualController> first(std::in_place, "Board", 1);
    VirtualController second("Board", 1);
    second.set_axis(0, 32767);
    const auto both = controllers->poll();
    ASSERT_EQ(both.size(), 2);
    const std::uint32_t first_id = both[0].id, second_id = both[1].id;
    EXPECT_EQ(first_id, 0x1A391D39) << "stored bindings rely on it";
    EXPECT_NE(first_id, second_id);

    first.reset();
    ASSERT_EQ(controllers->poll().size(), 1);
    first.emplace("Board", 1);
    const auto again = controllers->poll();
    ASSERT_EQ(again.size(), 2);
    EXPECT_EQ(again[0].id, second_id);
    EXPECT_THAT(again[0].axes, ElementsAre(1));
    EXPECT_EQ(again[1].id, first_id);
}

}
}
