/*
 * Joins the real message queue, speaker, engine and audio thread over a fake sound system and
 * checks what a driver would hear. say() plays the part of the coaching loop: it queues a line,
 * sends a Stop if the line interrupts, has it spoken and waits for the audio thread. Commands
 * reach that thread through one channel, whose order the tests rely on. The clock is the real one
 * here, so conditions that take time are polled with eventually().
 */
#include "voice/speaker.h"

#include "base/threads.h"
#include "coaching/queue/coach.h"
#include "settings/settings.h"
#include "voice/announce.h"
#include "voice/output/audio_thread.h"
#include "voice/stand_ins.h"

#include <random>

namespace voice {
namespace {

using namespace std::chrono_literals;
using coaching::MessageQueue;
using coaching::Priority;

bool eventually(const std::function<bool()>& condition) {
    // Gives up after 30,000 sleeps of 1 ms, at least 30 s, and then looks once more.
    for (int tries = 0; tries < 30'000 && !condition(); ++tries) std::this_thread::sleep_for(1ms);
    return condition();
}

// The real queue, speaker, engine and audio thread.
struct Speaking : testing::Test, VoiceFolder {
    Speaking() {
        voice.load_at_start();
        queue.lock()->apply_settings({.levels = settings::first_coaching_levels()});
        // The thread opens its stream in its own time, and listening before that would find no
        // output.
        EXPECT_TRUE(eventually([&] { return system.opened > 0; }));
    }
    // As the loop does it. Answers when the audio thread has dealt with all of it.
    void say(const std::string& text, Priority priority) {
        auto locked = queue.lock();
        locked->push(coaching::line(text, priority), now += 0.1);
        locked->next_message(now);
        const auto line = hand_over(*locked, "M5");
        // Stop has to go out before the new line does; sent afterwards, it would cut the line it
        // makes room for.
        if (locked->take_interrupt()) audio.first.send(Stop());
        // Released first, because speak_line is given the guarded queue itself.
        locked.unlock();
        speak_line(line.value(), queue, speaker_of(voice), clock);
        wait_for_audio_thread();
    }
    void wait_for_audio_thread() {
        auto [played, answer] = make_channel<bool>();
        // An empty clip makes no sound, but its answer comes only after the commands sent before
        // it have been handled.
        audio.first.send(PlayPcm16Acked{{std::make_shared<std::string>()}, std::move(played)});
        answer.receive();
    }
    std::string heard(std::size_t characters, int offset) {
        const auto samples = system.listen(characters * 882);
        return simulator::read_speech({reinterpret_cast<const char*>(samples.data()), samples.size() * 2},
                                      offset);
    }

    LogCapture log;
    SystemClock clock;
    double now = 100;
    coaching::Coach coach;
    Guarded<MessageQueue> queue{std::in_place, coach.texts, coach.log, coach.voice, coach.tips.first};
    FakeAudio system;
    AudioDevices devices{system};
    std::pair<Sender<AudioCommand>, Receiver<AudioCommand>> audio = make_channel<AudioCommand>();
    Voice voice{{model, cache, [] { return std::make_shared<settings::Config>(); }, audio.first}};
    // Declared last, so it is stopped and joined first, while the devices, clock and flag it uses
    // still exist.
    std::jthread thread = start_audio_thread({devices, clock, coach.voice.idle, cache, "M5", "default", 1},
                                             std::move(audio.second));
};

TEST_F(Speaking, a_critical_line_cuts_the_line_that_sounds_and_is_heard_whole) {
    // The first round renders both lines, the second finds them on the disk.
    for (const char* from : {"the model", "the cache"}) {
        say("Brake later for T1.", Priority::medium);
        EXPECT_EQ(heard(9, 4), "<en>Brake");
        say("Car left!", Priority::critical);
        // Offset 6 instead of 4: a critical line is spoken with more expression.
        EXPECT_EQ(heard(18, 6), "<en>Car left!</en>") << from;
        EXPECT_EQ(heard(50, 0), "");
        EXPECT_TRUE(eventually([&] { return coach.voice.idle.load(); }));
        queue.lock()->clear();
        // Without this the same lines could be held back in the second round.
        queue.lock()->reset_cooldowns();
    }
}

TEST_F(Speaking, an_announcement_does_not_wait_for_the_engine) {
    EXPECT_EQ(
        voice.engine.with([&](auto&) { return std::async([&] { return announce(voice, {"Go."}); }).get(); })
            .error()
            .code,
        engine_busy);
    speak_coaching_resumed(voice, coach.texts);
    wait_for_audio_thread();
    EXPECT_EQ(heard(4, 0), "<en>");
    EXPECT_TRUE(voice.set_enabled(false));
    EXPECT_EQ(announce(voice, {"Go."}).error().code, no_engine);
    EXPECT_EQ(speaker_of(voice).synthesize({}).error().code, coaching::no_voice);
    EXPECT_EQ(voice.status().state, VoiceStatus::State::unloaded);
}

TEST_F(Speaking, speech_that_is_too_long_for_one_clip_is_heard_whole) {
    std::string text, spelled;
    for (int i = 0; i < 60; ++i) {
        text += "Box now. ";
        spelled += "<en>Box now.</en>";
    }
    // A sentence has 17 tagged characters, or 0.34 s. 60 of them and 59 gaps of 0.3 s make 20.4 +
    // 17.7 = 38.1 s, more than the 32.7 s that one clip may last.
    EXPECT_NEAR(seconds_of(*announce(voice, {.text = text, .interrupt = true}).value()), 38.1, 0.01);
    wait_for_audio_thread();
    EXPECT_EQ(heard(2000, 0), spelled);
}

TEST_F(Speaking, a_model_that_fails_to_load_leaves_the_old_one) {
    write("onnx/vocoder.onnx", "cut off");
    EXPECT_FALSE(voice.reload());
    EXPECT_TRUE(announce(voice, {"Go."}));
    voice.unload();
    // Failed, not unloaded: the state still tells of the reload that went wrong.
    EXPECT_EQ(voice.status().state, VoiceStatus::State::failed);
}

TEST_F(Speaking, everything_at_once_leaves_nothing_open) {
    const auto at_random = [&](unsigned seed) {
        // Fixed seeds repeat the choices of a thread, though not how the threads interleave.
        std::mt19937 chance(seed);
        for (int turn = 0; turn < 20; ++turn) {
            const std::string text = fmt::format("Lap {}.", chance() % 20);
            switch (chance() % 6) {
                case 0: std::ignore = announce(voice, {.text = text, .interrupt = true}); break;
                case 1: audio.first.send(Stop()); break;
                case 2: audio.first.send(SwitchDevice{chance() % 2 ? "Headset" : "default"}); break;
                case 3: EXPECT_TRUE(voice.reload()); break;
                case 4: system.listen(512); break;
                default:
                    coaching::Speaker speaker = speaker_of(voice);
                    // Long enough that a slow machine does not cause the "(timeout)" that the end
                    // of the test looks for.
                    speaker.longest_wait_for_answer = 60s;
                    speak_line({.text = text, .voice = "M5", .in_car_rows = {{}}}, queue, speaker, clock);
            }
        }
    };
    {
        // The block joins the threads, so no line can start after the last Stop.
        const std::jthread threads[] = {std::jthread(at_random, 1), std::jthread(at_random, 2),
                                        std::jthread(at_random, 3)};
    }
    audio.first.send(Stop());
    EXPECT_TRUE(eventually([&] { return coach.voice.idle.load(); }));
    EXPECT_FALSE(log.has("(timeout)"));
}

}
}
