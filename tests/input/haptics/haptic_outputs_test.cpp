/*
 * Tests the commands that edit haptic outputs together with the engine that plays them. The
 * commands write to a settings store in a temporary folder, the engine follows that store on its
 * own and takes telemetry frames through its step, and a fake sound card lets the tests listen.
 * What the engine does is therefore awaited with eventually, through the log or the sound. What
 * the commands did is read back from the store or from a newly started one.
 */
#include "base/log.h"
#include "base/record/json.h"
#include "input/eventually.h"
#include "input/haptics/engine.h"
#include "input/haptics/outputs.h"
#include "settings/temporary_settings.h"
#include "telemetry/frame_tick.h"
#include "voice/stand_ins.h"

#include <algorithm>

namespace input {
namespace {

struct BreakableAudio : voice::FakeAudio {
    // Throws instead of returning an error, which is what brings the engine to an end.
    Result<> start() override { return broken ? throw std::runtime_error("driver fault") : Result<>(); }
    // Atomic because the test sets it while the engine may read it.
    std::atomic<bool> broken = false;
};

struct Haptics : testing::Test, settings::TemporarySettings {
    LogCapture log;
    std::unique_ptr<settings::SettingsStore> store = start();
    BreakableAudio audio;
    HapticEngine engine{*store, audio, clock};
    HapticOutputs outputs{*store, engine, clock};

    std::string add(const char* type) {
        // The clock time goes into the new id, so moving it by a fixed second keeps the id
        // predictable.
        clock.advance(std::chrono::seconds(1));
        return outputs.add(type, "Headset", "left").value().id;
    }
    settings::HapticConfig saved() { return start()->get()->haptic; }
};

TEST_F(Haptics, the_frames_of_the_loop_are_heard_once_the_settings_switch_them_on) {
    add("brake");
    // The output must have reached the engine before haptics are switched on and the frame is
    // sent.
    ASSERT_TRUE(eventually([&] { return log.has("Configured 1 outputs"); }));
    ASSERT_TRUE(store->change([](settings::Config& config) { config.haptic.enabled = true; }));
    const telemetry::Step step = engine.step();
    const auto drive = [&](double time, telemetry::GameSessionStatus status) {
        auto frame = std::make_shared<telemetry::TelemetryData>();
        frame->timestamp = time;
        frame->abs = 0.5F;
        frame->game_session_status = status;
        step.frame({.frame = frame, .settings = store->get()});
        clock.advance(std::chrono::milliseconds(33));
    };
    using enum telemetry::GameSessionStatus;
    drive(1, Active);
    EXPECT_TRUE(eventually([&] { return std::ranges::max(audio.listen(800)) > 20'000; }));
    // These frames span nearly two seconds of the clock but all carry the timestamp 1, so they
    // must not count as new and the sound has to die away.
    for (int tick = 0; tick < 60; ++tick) drive(1, Active);  // paused, with the last frame again and again
    // There is a gap between one pulse and the next, so silence is believed only over a stretch
    // longer than several pulses.
    const int several_pulses = 40'000;
    EXPECT_TRUE(eventually([&] { return std::ranges::max(audio.listen(several_pulses)) == 0; }));
    // Here the timestamps do move on, 2 to 61, and the status alone must keep the sound off.
    for (int tick = 0; tick < 60; ++tick) drive(2 + tick, Replay);
    EXPECT_EQ(std::ranges::max(audio.listen(several_pulses)), 0);
}

TEST_F(Haptics, an_output_is_added_changed_and_removed) {
    const std::string seat = add("seat"), brake = add("brake");
    // The id begins with the type and the clock in nanoseconds. The brake is the second output
    // added, so its time is one second after that of the seat.
    EXPECT_TRUE(brake.starts_with("brake_1773480607000000000_"));
    // Fields left out of an update keep their values, as label and device do in the JSON below.
    // The intensity of 7 is cut to 1, and the global one of -1 is raised to 0.
    EXPECT_TRUE(outputs.update({.id = brake, .channel = "right", .intensity = 7}));
    EXPECT_TRUE(outputs.remove(seat));
    // Removing an output that is already gone succeeds, while the other commands refuse its id.
    EXPECT_TRUE(outputs.remove(seat));
    EXPECT_TRUE(outputs.set_global_intensity(-1));
    EXPECT_EQ(to_json(saved()),
              R"({"enabled":false,"global_intensity":0.0,"outputs":[{"id":")" + brake
                  + R"(","output_type":"brake","label":"Brake Pedal","device_name":"Headset",)"
                    R"("channel":"right","intensity":1.0,"enabled":true,"effect_overrides":{}}]})");
    for (const Result<>& refused :
         {outputs.update({.id = seat}), outputs.test(seat), outputs.reset_effect_intensities(seat)})
        EXPECT_EQ(refused.error().text, "cmd.haptic_output_not_found");
    EXPECT_EQ(outputs.add("Seat", "", "").error().text, "cmd.haptic_unknown_output_type");
}

TEST_F(Haptics, only_a_gain_that_differs_from_the_default_is_stored) {
    const std::string seat = add("seat");
    const auto stored = [&] { return to_json(store->get()->haptic.outputs[0].effect_overrides); };
    // The default is 1.4 and the maximum 2. 1.404 is close enough to the default to store nothing,
    // 1.41 is kept, 3 becomes 2 and -1 becomes 0. The rows run in order on one output, so the
    // empty gain has the stored 2.0 to clear.
    const std::vector<std::pair<std::optional<float>, const char*>> cases{{1.404F, "{}"},
                                                                          {1.41F, R"({"g_force":1.41})"},
                                                                          {3, R"({"g_force":2.0})"},
                                                                          {{}, "{}"},
                                                                          {-1, R"({"g_force":0.0})"}};
    for (const auto& [gain, expected] : cases) {
        EXPECT_TRUE(outputs.set_effect_intensity(seat, "g_force", gain));
        EXPECT_EQ(stored(), expected);
    }
    EXPECT_TRUE(outputs.reset_effect_intensities(seat));
    EXPECT_EQ(stored(), "{}");

    const auto refusal = [&](std::string_view id, const char* effect) {
        return outputs.set_effect_intensity(id, effect, 1).error().text;
    };
    // Both the id and the effect are wrong here, and the effect is reported: its name is checked
    // first, then the output, then whether that output plays it.
    EXPECT_EQ(refusal("gone", "G_FORCE"), "Unknown effect: G_FORCE");
    EXPECT_EQ(refusal("gone", "abs_pulse"), "cmd.haptic_output_not_found");
    EXPECT_EQ(refusal(seat, "abs_pulse"), "abs_pulse is not played on seat");
    // Written straight into the store, because add refuses a type it does not know.
    ASSERT_TRUE(
        store->change([](settings::Config& config) { config.haptic.outputs[0].output_type = "belt"; }));
    EXPECT_EQ(refusal(seat, "abs_pulse"), "Unknown output type: belt");
}

TEST_F(Haptics, a_change_that_cannot_be_saved_holds_and_says_so) {
    std::filesystem::remove_all(folder);
    std::ofstream(folder) << "no folder";
    // The command reports the failed save, yet the engine hears of the change, since it holds in
    // memory.
    EXPECT_FALSE(outputs.set_enabled(true));
    EXPECT_TRUE(eventually([&] { return log.has("[HAPTIC] Enabled: true"); }));
}

TEST_F(Haptics, when_the_engine_has_ended_nothing_is_changed) {
    // Must be set before the first output is added, as that makes the engine start the sound card
    // and fail.
    audio.broken = true;
    add("seat");
    ASSERT_TRUE(eventually([&] { return log.has("Haptic feedback is unavailable."); }));
    EXPECT_TRUE(outputs.set_enabled(true).error().text.starts_with("Haptic engine not running: "));
    // The refusal comes before the settings are touched, so nothing was saved.
    EXPECT_FALSE(saved().enabled);
}

TEST(HapticProfile, it_lists_what_an_output_plays) {
    // The gain cases above rest on these two figures, the default of 1.4 and the maximum of 2.
    EXPECT_EQ(to_json(get_haptic_profile("seat").value()[0]),
              R"({"effect":"g_force","default_intensity":1.4,"max_intensity":2.0,"always_on":true})");
    EXPECT_EQ(get_haptic_profile("throttle")->size(), 2);
    EXPECT_EQ(get_haptic_profile("belt").error().text, "cmd.haptic_unknown_output_type");
}

}
}
