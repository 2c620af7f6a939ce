/*
 * Expects the path of an export on drive Q:, which must not be connected, to fail as a missing
 * device.
 */
#include "setups/formats/export_names.h"

#include <gtest/gtest.h>

namespace setups {
namespace {

TEST(ExportFolder, on_a_drive_that_is_not_connected_says_so) {
    const ExportPlace place{names::GameKind::ACC, "Q:/Documents/Setups", "porsche_992_gt3_r", "Spa", {}};
    EXPECT_EQ(exported_setup_path(place, "Corvex Race Dry 24C").error().text, "No such device");
}

}
}
