/*
 * Writes values and raw bytes into small blocks and reads them back through Fields. The cases are
 * rows, bad numbers, blocks that are too short, and texts cut at the width of their field.
 */
#include "telemetry/shared/fields.h"

#include "simulator/published_block.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

using namespace telemetry;

namespace {

constexpr Rows cars{8, 12, 2};
constexpr Utf8Text name{0, 4};
constexpr Field<double> speed{4};

TEST(Fields, of_a_row_count_from_its_beginning) {
    std::vector<std::byte> block(cars.offset + 2 * cars.size);
    simulator::WrittenFields written(block);
    written.row(cars, 0).set(speed, 1.5);
    written.row(cars, 1).set(speed, std::numeric_limits<double>::quiet_NaN());
    written.row(cars, 1).set(name, "Éva-Maria");
    const Fields fields(block);
    EXPECT_EQ(fields.row(cars, 0)[speed], 1.5);
    EXPECT_EQ(fields.row(cars, 1)[speed], 0);
    EXPECT_TRUE(std::isnan(fields.row(cars, 1).as_published(speed)));
    // É takes two bytes and v one, so this text fills three of the four bytes.
    EXPECT_EQ(fields.row(cars, 1)[name], "Év");
    EXPECT_EQ(fields.row(cars, 2)[speed], 0);
    // Row 1 begins at 8 + 12 = 20, just where the shortened block ends.
    EXPECT_EQ(Fields(std::span(block).first(20)).row(cars, 1)[name], "");
}

TEST(Fields, texts_end_at_their_first_zero_or_with_their_field) {
    const auto read = [](std::string_view bytes) {
        return Fields(std::as_bytes(std::span(bytes)))[Utf8Text{0, 4}];
    };
    EXPECT_EQ(read("GT3X"), "GT3X");
    // The length is given because a plain literal would end at the zero.
    EXPECT_EQ(read({"GT\0X", 4}), "GT");
    EXPECT_EQ(read("\xFFGT3"), "\uFFFDGT3");
    EXPECT_EQ(read("Zoë"), "Zoë");
    EXPECT_EQ(read("Inés").size(), 4U) << "a letter too long, and none in halves";
    // ñ takes two bytes and the field ends after its first, so the whole letter goes.
    EXPECT_EQ(read("Ivañ"), "Iva");
    EXPECT_EQ(read({"Iv\xD0\0", 4}), "Iv");
}

}
