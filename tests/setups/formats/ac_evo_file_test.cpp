/*
 * Checks the binary setup export with a small decoder that shares no code with the encoder.
 * Decoded splits protobuf bytes into fields, and decode turns those into an AcEvoSetup. The
 * fixture fills its setup from one made-up baseline; a test then changes values, exports, and
 * looks at the decoded record, the raw bytes or the log. An export writes differences from the
 * baseline, so the setup must be filled before its values are changed.
 */
#include "setups/formats/ac_evo_file.h"

#include "base/record/json.h"
#include "setups/baselines/baselines.h"
#include "setups/drivers_folders.h"
#include "setups/formats/carsetup.h"

#include <cstring>

namespace setups {
namespace {

using testing::ElementsAre;
using testing::FloatEq;

// The program never reads these files: this is the wire format, read independently.
struct Decoded {
    std::map<std::size_t, std::vector<std::string>> fields;

    explicit Decoded(std::string_view bytes) {
        const auto varint = [&] {
            std::size_t value = 0;
            for (std::size_t shift = 0;; shift += 7) {
                const auto byte = static_cast<unsigned char>(bytes.at(0));
                bytes.remove_prefix(1);
                value |= std::size_t{byte & 0x7FU} << shift;
                if (byte < 0x80) return value;
            }
        };
        while (!bytes.empty()) {
            // The key has to be read before the size, since both take bytes off the front. Its low
            // three bits are the wire type: 0x35 is field 6 with type 5, four raw bytes without a
            // length. Other types are read as length-prefixed.
            const std::size_t key = varint(), size = key % 8 == 5 ? 4 : varint();
            fields[key / 8].emplace_back(bytes.substr(0, size));
            bytes.remove_prefix(size);
        }
    }
    [[nodiscard]] Decoded operator()(std::size_t field, std::size_t index = 0) const {
        return Decoded(fields.at(field).at(index));
    }
    // Packed floats and a single float are both plain four-byte values, so one copy serves for
    // either. The host must be little-endian, like the format.
    [[nodiscard]] std::vector<float> list(std::size_t field) const {
        const std::string& bytes = fields.at(field).at(0);
        std::vector<float> values(bytes.size() / 4);
        std::memcpy(values.data(), bytes.data(), bytes.size());
        return values;
    }
    // The encoder leaves zeros out, so an absent field means 0 and is no error.
    [[nodiscard]] float operator[](std::size_t field) const {
        return fields.contains(field) ? list(field).at(0) : 0;
    }
};

// Electronics are listed in the order of the struct, not of the field numbers. A file without
// field 9 throws here, so a record to be decoded needs a final state.
AcEvoSetup decode(const Decoded& file) {
    const Decoded m = file(1), e = file(5), aero = file(6);
    AcEvoSetup setup{.car_name = "ks_made_up_gt",
                     .mechanical_balance = {m.list(1), m[2], m(3)[1], m(3)[2], m(4)[1], m(4)[2], m(4)[3]},
                     .electronics = {e[1], e[2], e[3], e[6], e[11], e[4], e[5], e[7], e[8], e[9], e[10]},
                     .aero = {aero.list(1), aero[2], aero[3], aero[4], aero[5]},
                     .fuel = file(7)[1],
                     .final_state = file.fields.at(9).at(0)};
    for (std::size_t i = 0; i < 4; ++i) {
        const Decoded s = file(2, i), d = file(3, i), a = file(4, i);
        setup.suspensions[i] = {s[1], s(2)[1], s(2)[2], s(3)[1], s(3)[2], s[4], s[5]};
        setup.dampers[i] = {d[1], d[2], d[3], d[4]};
        setup.alignments[i] = {a[1], a[2], a[3], a[4], a[5], a[6], a[7]};
    }
    return setup;
}

struct EvoExport : DriversFolders {
    EvoExport()
        : DriversFolders(names::GameKind::ACEvo, build_setup_variant_set("ks_made_up_gt", "imola"), "Imola") {
        // Members are initialised before this body runs, so the baselines are already parsed.
        evo_baseline = baselines.ac_evo.find(setup.car, setup.track, BaselinePreset::safe);
        fill_setup_from_record(setup, *evo_baseline, {});
    }

    const Baselines baselines =
        parse_baselines(
            names::GameKind::ACEvo,
            fmt::format(R"({{"ks_made_up_gt": [{{"Key": "imola_safe", "Value": {}, "CorvexMeta": {{}}}}]}})",
                        to_json(made_up_evo_setup())))
            .value();
};

TEST_F(EvoExport, AnUntouchedSetupIsItsBaseline) {
    const WrittenSetup written = export_setup(practice_dry).value();
    EXPECT_THAT(written.path.string(),
                testing::EndsWith(
                    "/Saved Games/ACE/Car Setups/ks_made_up_gt/Imola/Corvex Practice Dry 24C.carsetup"));
    const AcEvoSetup read = decode(Decoded(text_of(written.path)));
    EXPECT_EQ(to_json(read), to_json(made_up_evo_setup()));
    EXPECT_EQ(encode_evo_carsetup(read), text_of(written.path));
    EXPECT_THAT(setup.values.ride_height_wheel, ElementsAre(55, 55, 62, 62));
}

TEST_F(EvoExport, ChangesAreDifferencesWithACeiling) {
    // Fifteen clicks are cut to ten. Taking the untouched right wheel's -3.5 as the start, ten
    // clicks of 0.1 give -2.5.
    setup.values.camber[0] += 15;
    setup.values.front_ride_height += 3;
    ++setup.values.rear_wing;
    const AcEvoSetup read = decode(Decoded(exported_text()));
    EXPECT_EQ(read.alignments[0].camber, -2.5F);
    EXPECT_EQ(read.alignments[1].camber, -3.5F);
    EXPECT_TRUE(log.has("CVX-6076: ks_made_up_gt camber delta 15 is past the export ceiling, written as 10"));
    EXPECT_THAT(read.aero.collar_positions_mm, ElementsAre(8, 8, 7.5F, 7.5F));
    EXPECT_EQ(read.aero.rear_wing_angle, 9.25F);
    EXPECT_EQ(read.alignments[2].pressure, 25.5F);
    EXPECT_EQ(read.fuel, 70);
}

TEST_F(EvoExport, AClickIsOneStepOfTheCar) {
    const RawCarLimits limits{.arbs = {{1, 3, 1, {{{1, 16000}, {2, 28000}, {3, 40000}}}}},
                              .wheel_rate = {{160000, 240000, 20000}},
                              .caster = {{-0.06F, -0.045F, 0.005F}}};
    // The fixture filled the setup without limits. It is filled again so that its clicks count in
    // the same steps that the export uses.
    fill_setup_from_record(setup, *evo_baseline, limits);
    ++setup.values.front_arb;
    --setup.values.wheel_rate[0];
    ++setup.values.caster_lf;
    ++setup.values.fast_rebound[3];
    const AcEvoSetup changed = compose_ac_evo_setup(setup, race_dry, *evo_baseline, limits);
    // The bar goes one row up its table, from 28000 to 40000. The wheel rate drops one step of
    // 20000 to 180000, and the caster rises by 0.005 to -0.05.
    EXPECT_THAT(changed.mechanical_balance.arbs, ElementsAre(40000, 16000));
    EXPECT_EQ(changed.suspensions[0].wheel_rate, 180000);
    EXPECT_THAT(changed.alignments[0].caster, FloatEq(-0.05F));
    EXPECT_EQ(changed.dampers[3].fast_rebound, 6);
}

TEST_F(EvoExport, InTheRainADryBaselineWillNotDo) {
    evo_baseline = baselines.ac_evo.find(setup.car, setup.track, preset_for(race_wet.wet));
    EXPECT_EQ(exported_text(race_wet),
              "AC Evo auto-export failed: NO_BASELINE: AC Evo baseline not found for ks_made_up_gt/imola "
              "preset=Wet");
}

TEST(Carsetup, ZerosAreLeftOutButMessagesNever) {
    using namespace std::string_literals;
    // The s suffix keeps the zero bytes, which would end a plain C string. Empty messages still
    // get a key and a length of 0, once for each wheel where they repeat.
    std::string empty = "\x0A\x04\x1A\x00\x22\x00"s;
    for (const std::string& each : {"\x12\x04\x12\x00\x1A\x00"s, "\x1A\x00"s, "\x22\x00"s})
        for (int wheel = 0; wheel < 4; ++wheel) empty += each;
    EXPECT_EQ(encode_evo_carsetup({.fuel = -0.0F}), empty + "\x2A\x00\x32\x00\x3A\x00"s);
    // 0x35 is field 6 as a float, and 00 00 80 3F is 1.0. Key and value make five bytes, hence the
    // length 5.
    EXPECT_EQ(encode_evo_carsetup({.electronics = {.esc = 1}, .fuel = 1}),
              empty + "\x2A\x05\x35\x00\x00\x80\x3F\x32\x00\x3A\x05\x0D\x00\x00\x80\x3F"s);
    // A length of 300 does not fit in seven bits, so it takes two bytes: 44 + 2 * 128.
    EXPECT_EQ(Decoded(encode_evo_carsetup({.final_state = std::string(300, 'x')})).fields[9][0].size(), 300U);
}

}
}
