/*
 * Tests how commentary lines reach the air, from a single line up to a whole booth beside a
 * made-up race. The Air tests pass lines to SpokenOutput while a small audio thread claims turns
 * and answers them, so timing, cancelling and failure show in the returned text, the log and the
 * transcript. The BoothOfAHurry tests send race frames through a hook into the booth, with a model
 * that counts its loads. What the audio thread records is read after that thread has been joined.
 */
#include "broadcast/commentary/booth.h"

#include "base/log.h"
#include "overlays/builder_bench.h"
#include "settings/temporary_settings.h"
#include "simulator/voice_model.h"
#include "telemetry/frame/session_codes.h"

#include <gtest/gtest.h>

#include <random>
#include <thread>

namespace commentary {
namespace {

using namespace std::chrono_literals;
using voice::Announcement;

// The first three rows choose the lead's own voice and get a different one, which depends on the
// lead: M13 gives way to M2, but a lead of M2 gets M1. The last row keeps M5, as it already
// differs from M3.
TEST(AnalystVoice, is_never_that_of_the_lead) {
    for (const auto& [lead, chosen, analyst] :
         {std::tuple("M13", "M13", "M2"), {"M2", "M2", "M1"}, {"M12", "M12", "M3"}, {"M3", "M5", "M5"}})
        EXPECT_EQ(analyst_voice({.voice = lead, .analyst_voice = chosen}), analyst);
}

// Length alone does not decide: DOWN and SPRT both have four letters, but only DOWN is softened.
// The parts around a hyphen are each capitalised, Ü is lowered like any other letter, and the
// double space survives.
TEST(SpokenText, has_no_names_in_capitals) {
    for (const auto& [written, spoken] : {std::pair("Here comes RACER!", "Here comes Racer!"),
                                          {"TOP-DOWN  MÜLLER", "Top-Down  Müller"},
                                          {"ABS GT3 SPRT R2D2 McLAREN", "ABS GT3 SPRT R2D2 McLAREN"}})
        EXPECT_EQ(without_shouting(written), spoken);
}

// The air with an audio thread that takes every line at once, and notes when.
struct Air : testing::Test {
    struct Played {
        Instant at;
        std::string voice;
    };
    SystemClock clock;
    LogCapture log;
    Transcript transcript{clock};
    Turns turns{clock};
    std::pair<Sender<voice::AudioCommand>, Receiver<voice::AudioCommand>> audio =
        make_channel<voice::AudioCommand>();
    std::size_t clip_bytes = 17'640;  // a tenth of a second
    // The lambda reads clip_bytes when a clip is asked for, so a test can change the length
    // between two lines.
    OnAir air{clock, transcript, audio.first, [this](const Announcement&) -> Result<voice::Clip> {
                  return std::make_shared<const std::string>(clip_bytes, '\0');
              }};
    std::vector<Played> played;
    // This member stands last so that it is destroyed first: the thread is stopped and joined
    // while the channel and the list it uses still exist.
    std::jthread audio_thread{[this](const std::stop_token& stop) {
        while (!stop.stop_requested()) {
            // The short wait lets the loop look at its stop token about every 5 ms, even when no
            // command comes.
            const auto command = audio.second.receive_for(5ms);
            const auto* turn = command ? std::get_if<voice::CommentaryTurn>(&*command) : nullptr;
            // Whoever sets the flag first owns the turn. If it was already set, the line was given
            // up by its sender and must be neither noted nor answered.
            if (!turn || turn->abandoned->exchange(true)) continue;
            played.push_back({clock.now(), *turn->voice});
            // An empty result means success, and the sender learns from it that the line has been
            // taken.
            turn->reply.send({});
        }
    }};

    // Folds the result into one string, "spoken" or the text of the error, so that a test can
    // compare either with a single expectation.
    [[nodiscard]] std::string speak(const Turn& turn, Speaker speaker = Speaker::lead) {
        SpokenOutput output(air, turn, {"M13", "M2"});
        const auto spoken =
            output.speak({.text = "Up to eighth!", .speaker = speaker, .variant = "overtake"});
        return spoken ? "spoken" : spoken.error().text;
    }
};

TEST_F(Air, is_quiet_for_a_moment_between_two_lines) {
    EXPECT_EQ(speak(turns.take()), "spoken");
    EXPECT_EQ(speak(turns.take(), Speaker::analyst), "spoken");
    // Assigning an empty thread stops and joins the old one. Without this, the list would be read
    // while the thread may still write to it.
    audio_thread = {};
    ASSERT_EQ(played.size(), 2U);
    // The times are those at which the lines were taken, so the 500 ms cover the first clip of 100
    // ms as well as the silence after it.
    EXPECT_GE(played[1].at - played[0].at, 500ms);
    EXPECT_EQ(played[1].voice, "M2");
    const auto lines = transcript.snapshot();
    ASSERT_EQ(lines.size(), 2U);
    EXPECT_EQ(lines[1].voice, "M2");
    EXPECT_TRUE(log.has(R"([COMMENTARY] spoke (overtake, 0.1s) "Up to eighth!")"));
}

TEST_F(Air, takes_no_line_that_is_longer_than_the_replay) {
    constexpr std::string_view too_long = "Commentary does not fit the remaining replay segment";
    // The clip takes 100 ms and would leave 250 ms of this turn, which is still not enough, so the
    // words are not all that has to fit.
    EXPECT_EQ(speak(turns.take(clock.now() + 350ms)), too_long);  // and an echo
    // Here the turn itself is long enough, but the air is taken for 60 s and the turn ends after
    // 10 s. The error is the same, and the log tells the two cases apart.
    air.until = clock.now() + 60s;
    EXPECT_EQ(speak(turns.take(clock.now() + 10s)), too_long);
    EXPECT_TRUE(log.has("[COMMENTARY] line dropped: the line on air leaves it no room"));
    EXPECT_TRUE(transcript.snapshot().empty());
}

TEST_F(Air, is_left_at_once_when_something_else_comes) {
    // A clip of a whole minute, at 176,400 bytes a second, makes sure that the cut comes while the
    // line is on air.
    clip_bytes = 60 * 176'400;
    const Turn turn = turns.take();
    // The time in air.until stays at its default until a line is on air. Cutting before that would
    // cancel the line instead of ending it early.
    const std::jthread crash([&] {
        while (air.until.load() == Instant{}) std::this_thread::sleep_for(1ms);
        turns.cut([] {});
    });
    EXPECT_EQ(speak(turn), "spoken");
    EXPECT_TRUE(log.has("turn superseded while on air"));
    // A line that had begun counts as spoken, even when it is cut short. The same turn then takes
    // no second line, and the transcript keeps the first one alone.
    EXPECT_EQ(speak(turn), "Commentary cancelled");
    EXPECT_EQ(transcript.snapshot().size(), 1U);
}

TEST_F(Air, writes_what_cannot_be_heard) {
    clip_bytes = 6;
    EXPECT_EQ(speak(turns.take()), "Commentary voice engine returned invalid stereo PCM");
    clip_bytes = 17'640;
    // The thread has to be gone before the receiver is replaced, because it reads from it.
    // Dropping the receiver closes the channel, so the next send fails.
    audio_thread = {};
    audio.second = {};
    EXPECT_EQ(speak(turns.take()), "audio thread gone: sending on a closed channel");
    EXPECT_EQ(transcript.snapshot().size(), 2U);
}

TEST(Transcript, keeps_the_last_fifty_lines) {
    // The clock stands one second before the epoch, and the time written is 0 rather than -1000.
    ManualClock clock(WallTime(-1s));
    Transcript transcript(clock);
    EXPECT_TRUE(transcript.snapshot().empty());
    // The lines are "0" to "50", one more than fit, so "0" falls out and "1" becomes the oldest.
    for (int i = 0; i < 51; ++i) transcript.append({.text = std::to_string(i)});
    const auto lines = transcript.snapshot();
    EXPECT_EQ(lines.size(), 50U);
    EXPECT_EQ(lines.front().text, "1");
    EXPECT_EQ(lines.front().created_at_ms, 0);
}

// The real booth, with a language model that is there as soon as it is wanted, and races at full speed.
struct BoothOfAHurry : testing::Test {
    LogCapture log;
    settings::TemporarySettings folder;
    std::unique_ptr<settings::SettingsStore> store = folder.start();
    overlays::BuilderBench race;
    tracks::TrackBriefings briefings;
    Guarded<broadcast::ReplayTracker> replays;
    BlockingPool pool;
    std::pair<Sender<voice::AudioCommand>, Receiver<voice::AudioCommand>> audio =
        make_channel<voice::AudioCommand>();
    voice::Voice voice{{.model_folder = folder.folder + "/voice",
                        .settings = [this] { return store->get(); },
                        .audio = audio.first}};

    // A count and not a flag: a second load without an unload between them makes it 2, and then
    // is_free says no.
    std::atomic<int> loaded = 0;
    std::atomic<bool> has_model_file = true;
    BoothModel model{.load = [this]() -> Result<> {
                         if (!has_model_file) return fail("no such file");
                         ++loaded;
                         return {};
                     },
                     .unload = [this] { loaded = 0; },
                     .is_free = [this] { return loaded == 1; },
                     .generate = [](const ai_coach::Generation&) -> Result<std::string> {
                         return "What a fine race this is.";
                     }};
    Booth booth{{race.clock, *store, briefings, voice, pool, model, replays},
                *Pools::read(),
                *ColourLineChecks::read(),
                1};

    BoothOfAHurry() {
        race.tick.spectator = true;
        race.frame.session.session_type = telemetry::session_type::race;
        for (int car = 0; car < 10; ++car) race.add_car(car, car + 1);
        // The booth takes its step on this frame before the disqualified cars are read and handed
        // back to the overlays.
        race.hooks.commentary = [this](const overlays::Moment& now, const overlays::Memory& memory) {
            booth.step(race_facts(now, memory));
            return booth.calls.disqualified();
        };
    }
    // Moves the race to the given time and runs one frame. In steps of 33 ms from zero, 990 is the
    // last frame of the starting phase and 1023 the first of the running one.
    void drive(std::int32_t at_ms) {
        race.frame.session.session_elapsed_ms = static_cast<float>(at_ms);
        race.frame.session.session_phase =
            at_ms < 1000 ? telemetry::session_phase::starting : telemetry::session_phase::running;
        race.run();
    }
    // Waits up to about 20 s, 4000 tries of 5 ms. The condition is asked once more for the return
    // value, so it has to stay true, and one that drives the race drives a further frame after its
    // first success.
    template <class Condition>
    [[nodiscard]] bool comes_true(Condition condition) {
        for (int tries = 0; tries < 4000 && !condition(); ++tries) std::this_thread::sleep_for(5ms);
        return condition();
    }
};

TEST_F(BoothOfAHurry, calls_only_while_live) {
    // Drives ten seconds of race, which is 304 frames from 0 to 9999 ms when it begins at zero.
    const auto race_from = [&](std::int32_t ms) {
        for (const std::int32_t end = ms + 10'000; ms < end; ms += 33) drive(ms);
    };
    race_from(0);
    // Work still waiting in the pool could write a line later, so the empty transcript proves
    // something only once the pool is idle.
    pool.wait_until_idle();
    EXPECT_TRUE(booth.transcript.snapshot().empty());
    booth.go_live();
    ASSERT_TRUE(comes_true([&] { return booth.status() == CommentaryStatus::waiting; }));
    // The race goes back to its beginning, so that the start happens again, this time with the
    // booth live.
    race_from(0);
    ASSERT_TRUE(comes_true([&] { return !booth.transcript.snapshot().empty(); }));
    EXPECT_EQ(booth.transcript.snapshot().front().variant, "race_start");

    has_model_file = false;
    // Going live while already live tries the model again, and the failure takes the booth off the
    // air. Going off air afterwards clears the error.
    booth.go_live();
    ASSERT_TRUE(comes_true([&] { return booth.status() == CommentaryStatus::error; }));
    EXPECT_FALSE(booth.is_live());
    EXPECT_EQ(booth.last_error(), CommentaryErrorKind::model_load_failed);
    booth.go_off_air();
    EXPECT_EQ(booth.last_error(), std::nullopt);
}

TEST_F(BoothOfAHurry, falls_silent_in_the_middle_of_a_word_and_writes_on) {
    simulator::write_voice_model(voice.parts.model_folder);
    voice.load_at_start();
    race.frame.session.clocks_events = true;
    booth.speak_aloud(true);
    booth.go_live();
    ASSERT_TRUE(comes_true([&] { return booth.status() == CommentaryStatus::waiting; }));
    // Empties the channel, so that the next command received is the commentary line and not
    // something sent while the voice was made ready.
    while (audio.second.try_receive()) {}
    std::int32_t ms = 0;
    ASSERT_TRUE(comes_true([&] {
        drive(ms += 33);
        return booth.status() == CommentaryStatus::speaking;
    }));
    const auto line = audio.second.receive_for(20s);
    ASSERT_TRUE(line && std::holds_alternative<voice::CommentaryTurn>(*line));
    std::get<voice::CommentaryTurn>(*line).reply.send({});  // it sounds for as long as the clock stands

    booth.speak_aloud(false);
    // No frame is driven between the switch and this check, so the booth has to leave the line
    // within the call itself.
    EXPECT_EQ(booth.status(), CommentaryStatus::waiting);
    const auto next = audio.second.try_receive();
    EXPECT_TRUE(next && std::holds_alternative<voice::Stop>(*next));
    race.frame.broadcast_events.push_back({.event_type = telemetry::BroadcastEventType::Accident,
                                           .time_ms = ms,
                                           .car_index = 3,
                                           .driver_name = "Ann Apex"});
    // The call is still written, but without a voice and without a command to the audio thread.
    ASSERT_TRUE(comes_true([&] {
        drive(ms += 33);
        return booth.transcript.snapshot().back().variant == "accident";
    }));
    EXPECT_EQ(booth.transcript.snapshot().back().voice, std::nullopt);
    EXPECT_FALSE(audio.second.try_receive());
}

TEST_F(BoothOfAHurry, survives_everything_at_once) {
    std::atomic<bool> over = false;
    // Starts a thread that acts about once a millisecond, with its own seed so that its choices
    // are the same in each run. It looks at the shared flag and not at a stop token.
    const auto meanwhile = [&](std::uint32_t seed, std::function<void(std::uint32_t)> act) {
        return std::jthread([&over, seed, act = std::move(act)] {
            for (std::mt19937 random(seed); !over; std::this_thread::sleep_for(1ms))
                act(static_cast<std::uint32_t>(random()));
        });
    };
    std::atomic<std::size_t> written = 0;
    {
        const std::jthread producer = meanwhile(1, [&](std::uint32_t chance) {
            if (chance % 20 == 0) booth.go_off_air();
            if (chance % 20 == 1) booth.go_live();
            if (chance % 20 == 2)
                std::ignore = store->change([&](settings::Config& config) {
                    config.commentary.car_naming = settings::CarNaming(chance / 20 % 3);
                    config.commentary.banter = settings::BanterLevel(chance / 60 % 3);
                });
        });
        const std::jthread page = meanwhile(2, [&](std::uint32_t chance) {
            booth.speak_aloud(chance % 2 != 0);
            for (const TranscriptLine& line : booth.transcript.snapshot()) {
                EXPECT_FALSE(line.text.empty());
                ++written;
            }
        });
        const std::jthread stewards = meanwhile(3, [&](std::uint32_t chance) {
            booth.calls.penalty_published({.id = std::to_string(chance),
                                           .race_number = std::to_string(100 + chance % 10),
                                           .command = "drive_through"});
        });
        std::mt19937 random(4);
        // At least 2000 frames are driven, and up to 50,000 while the page thread has not yet seen
        // a line, since a slow machine may need longer for the first one.
        for (std::int32_t tick = 0, ms = 0; tick < 2000 || (written == 0 && tick < 50'000);
             ++tick, ms += 33) {
            if (random() % 500 == 0) ms = 0;  // a restart
            if (random() % 50 == 0)
                race.frame.broadcast_events.push_back({.event_type = telemetry::BroadcastEventType::Accident,
                                                       .time_ms = ms,
                                                       .car_index = static_cast<std::int32_t>(random() % 10),
                                                       .driver_name = "Ann Apex"});
            drive(ms);
            if (tick % 20 == 0) std::this_thread::sleep_for(1ms);
        }
        // This must come before the closing brace: the threads are joined there, and they run
        // until the flag is set.
        over = true;
    }
    booth.go_off_air();
    EXPECT_GT(written, 0U);
    // The model must be unloaded however often the producer switched the booth, and the pool has
    // to finish before the count can be trusted.
    pool.wait_until_idle();
    EXPECT_EQ(loaded, 0);
    EXPECT_EQ(booth.status(), CommentaryStatus::idle);
}

}
}
