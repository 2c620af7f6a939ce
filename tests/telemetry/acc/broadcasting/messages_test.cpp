/*
 * Checks the broadcast messages in both directions, byte for byte. The builders at the top put
 * together one datagram per kind of message in the order in which the parser reads it, since
 * nothing in the bytes names a field. One test reads them whole, the next feeds the same bytes cut
 * at each length, and the last compares outgoing requests with their expected bytes.
 */
#include "telemetry/acc/broadcasting/messages.h"

#include "simulator/byte_writer.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace telemetry::acc::broadcasting;
using simulator::ByteWriter;

namespace {

constexpr std::int32_t no_time = 2'147'483'647;

// The count of splits goes ahead of them and has to match, or all that follows is read out of
// place. The first flag is stored the wrong way round: invalid = 0 must be read as valid.
void write_lap(ByteWriter& out, const std::vector<std::int32_t>& splits = {}, std::uint8_t invalid = 0) {
    out.number(140'000)
        .number(std::uint16_t{3})
        .number(std::uint16_t{1})
        .byte(static_cast<int>(splits.size()));
    for (const std::int32_t split : splits) out.number(split);
    out.byte(invalid).byte(1).byte(1).byte(0);
}

// Holds values the parser has to mend: a byte that is no UTF-8 in the HUD page and a NaN as time
// of day. The two replay times are there only when the replay flag is set.
ByteWriter session_update(bool replay) {
    ByteWriter out;
    out.number(std::uint16_t{1}).number(std::uint16_t{2}).byte(10).byte(5).number(60'000.0F).number(3'000.0F);
    out.number(std::int32_t{12}).text("set1").text("Cam1").text("HUD \xFF").byte(replay);
    if (replay) out.number(30'000.0F).number(5'000.0F);
    out.number(std::nanf("")).byte(22).byte(30).byte(12).byte(3).byte(0);
    write_lap(out, {no_time, 50'000, 51'000});
    return out;
}

ByteWriter car_update(int location) {
    ByteWriter out;
    out.number(std::uint16_t{3}).number(std::uint16_t{0}).byte(1).byte(1);
    out.number(1.5F).number(-2.5F).number(0.5F).byte(location).number(std::uint16_t{240});
    out.number(std::uint16_t{4}).number(std::uint16_t{4}).number(std::uint16_t{5}).number(0.25F);
    out.number(std::uint16_t{7}).number(std::int32_t{-120});
    for (int lap = 0; lap < 3; ++lap) write_lap(out, {1, 2, 3}, 1);
    return out;
}

ByteWriter entry() {
    ByteWriter out;
    out.number(std::uint16_t{3})
        .byte(34)
        .text("Team")
        .number(std::int32_t{91})
        .byte(0)
        .byte(1)
        .number(std::uint16_t{0});
    out.byte(2).text("Ann").text("B").text("ANN").byte(0).number(std::uint16_t{0});
    out.text("").text("Cem").text("CEM").byte(0).number(std::uint16_t{0});
    return out;
}

ByteWriter track() {
    ByteWriter out;
    out.number(std::int32_t{5}).text("Spa").number(std::int32_t{16}).number(std::int32_t{7004});
    out.byte(1).text("set1").byte(2).text("a").text("b").byte(2).text("Blank").text("Basic");
    return out;
}

std::string hex(std::string_view bytes) {
    std::string text;
    for (const char byte : bytes) text += fmt::format("{:02x} ", static_cast<unsigned char>(byte));
    return text;
}

TEST(AccMessages, are_read_field_by_field) {
    const RealtimeUpdate session = *parse<RealtimeUpdate>(session_update(true).bytes);
    // The lone FF becomes U+FFFD, which is EF BF BD in UTF-8.
    EXPECT_EQ(session.current_hud_page, "HUD \xEF\xBF\xBD");
    EXPECT_EQ(session.replay_remaining_time, 5'000);
    EXPECT_EQ(session.time_of_day, 0);
    EXPECT_EQ(session.best_session_lap.splits.size(), 3U);
    EXPECT_TRUE(session.best_session_lap.valid && session.best_session_lap.out_lap);
    EXPECT_EQ(parse<RealtimeUpdate>(session_update(false).bytes)->replay_session_time, 0);

    const RealtimeCarUpdate car = *parse<RealtimeCarUpdate>(car_update(2).bytes);
    // The gear travels one higher than it is reported, so the 1 written gives 0.
    EXPECT_EQ(car.gear, 0);
    EXPECT_EQ(car.location, Location::pit_lane);
    EXPECT_EQ(car.delta, -120);
    EXPECT_FALSE(car.current_lap.valid);
    // A location code without a meaning, here 7, becomes none instead of failing the message.
    EXPECT_EQ(parse<RealtimeCarUpdate>(car_update(7).bytes)->location, Location::none);

    const EntryListCar known = *parse<EntryListCar>(entry().bytes);
    EXPECT_EQ(known.driver(1)->full_name(), "Cem");
    // An index beyond the two drivers falls back to the first one.
    EXPECT_EQ(known.driver(9)->full_name(), "Ann B");
    EXPECT_EQ(parse<TrackData>(track().bytes)->camera_sets[0].cameras[1], "b");
}

template <class Message>
void expect_nothing_of_a_part(const std::vector<std::byte>& bytes) {
    const std::span<const std::byte> whole = bytes;
    // The whole message must pass first, otherwise the refusals below would prove nothing.
    EXPECT_TRUE(parse<Message>(whole));
    for (std::size_t length = 0; length < whole.size(); ++length)
        EXPECT_FALSE(parse<Message>(whole.first(length))) << length << " of " << whole.size();
}

TEST(AccMessages, are_refused_when_cut_anywhere) {
    expect_nothing_of_a_part<RealtimeUpdate>(session_update(true).bytes);
    expect_nothing_of_a_part<RealtimeCarUpdate>(car_update(1).bytes);
    expect_nothing_of_a_part<EntryListCar>(entry().bytes);
    expect_nothing_of_a_part<TrackData>(track().bytes);
    const auto refused =
        parse<RealtimeUpdate>(std::span<const std::byte>(session_update(false).bytes).first(20));
    // The fields before it take 2 + 2 + 1 + 1 + 4 + 4 + 4 = 18 bytes. The cut at 20 leaves just
    // the text's length, and the error names where the field begins, not where the bytes ran out.
    EXPECT_EQ(refused.error().field, "active_camera_set");
    EXPECT_EQ(refused.error().position, 18U);
}

TEST(AccMessages, are_sent_as_the_game_wants_them) {
    EXPECT_EQ(hex(*focus_change(5, 12, "set1", "Cam1")),
              "32 05 00 00 00 01 0c 00 01 04 00 73 65 74 31 04 00 43 61 6d 31 ");
    // Without a car and a camera each part shrinks to a zero flag; the set name alone is not sent.
    EXPECT_EQ(hex(*focus_change(5, {}, "set1", "")), "32 05 00 00 00 00 00 ");
    EXPECT_EQ(hex(instant_replay_request(5, 1, 2)),
              "33 05 00 00 00 00 00 80 3f 00 00 00 40 ff ff ff ff 00 00 00 00 ");
    const Registration request = *registration("secret");
    EXPECT_EQ(request.datagram.substr(request.password_begin, request.password_end - request.password_begin),
              "secret");
    // A text's length is sent in two bytes, so 65'535 is the longest that fits.
    EXPECT_FALSE(hud_page_request(5, std::string(65'536, 'x')));
}

}
