#include "ai_coach/push_to_talk.h"

#include "ai_coach/speech/stand_ins.h"
#include "base/threads.h"
#include "input/eventually.h"
#include "settings/settings.h"

#include <gmock/gmock.h>

using namespace ai_coach;
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

struct Button : WithStandInListener {
    std::shared_ptr<settings::Config> config = std::make_shared<settings::Config>();
    bool is_held = false;
    ManualClock clock;
    Guarded<std::vector<std::string>> asked, said;
    bool has_model = true;
    std::function<void(VoiceCommand::Kind)> while_serving = [](auto) {};
    BlockingPool pool;
    PushToTalk monitor{{.settings = [this] { return config; },
                        .is_held = [this] { return is_held; },
                        .recogniser = recogniser,
                        .devices = devices,
                        .clock = clock,
                        .pool = pool,
                        .pages = pages,
                        .obey =
                            [this](const VoiceCommand& command) {
                                const bool is_order = command.kind == VoiceCommand::Kind::electronics;
                                if (is_order) serve(command);
                                return is_order;
                            },
                        .answer = [this](const VoiceCommand& command) { serve(command); },
                        .has_model = [this] { return has_model; },
                        .say =
                            [this](std::string_view key) {
                                said.lock()->emplace_back(key);
                                return std::string(key);
                            }}};

    Button() { config->ai_coach.enabled = true; }

    void serve(const VoiceCommand& command) {
        while_serving(command.kind);
        asked.lock()->push_back(command.log_label());
    }
    void hold(bool is_down, int ticks = 4) {
        is_held = is_down;
        for (; ticks > 0; --ticks, clock.advance(50ms)) monitor.look();
    }
    void speak(int phrase) {
        hold(true);
        microphones.say(simulator::tone_of_phrase(phrase));
        hold(false);
    }
    void ask(int phrase) {
        speak(phrase);
        monitor.wait_until_answered();
    }
    std::ptrdiff_t notices() { return std::ranges::count(*events.lock(), "whisper-not-ready"); }
};

TEST_F(Button, a_bounce_is_two_lines_in_the_log) {
    hold(true, 3);
    hold(false);
    EXPECT_EQ(log.text(),
              "INFO PTT state change detected (debouncing): false -> true\n"
              "INFO PTT state change canceled (bounce)\n");
}

TEST_F(Button, the_first_press_loads_the_model_and_the_next_is_heard) {
    ask(1);
    EXPECT_EQ(notices(), 1);
    ask(2);
    ask(3);
    EXPECT_THAT(*asked.lock(), ElementsAre("Fuel", "Electronics { tc: true, up: true }"));
    EXPECT_EQ(notices(), 1);
}

TEST_F(Button, who_speaks_as_he_presses_is_heard_from_his_first_word) {
    ASSERT_TRUE(recogniser.run_whisper_load("default"));
    const auto speak_at_once = [&](int phrase, int ticks) {
        hold(true, 1);
        microphones.say(simulator::tone_of_phrase(phrase));
        hold(true, ticks);
        hold(false);
        monitor.wait_until_answered();
    };
    speak_at_once(2, 1);  // a bounce
    EXPECT_THAT(*asked.lock(), IsEmpty());
    speak_at_once(3, 4);
    EXPECT_THAT(*asked.lock(), ElementsAre("Electronics { tc: true, up: true }"));
    EXPECT_EQ(log.count("Processing 16000 audio samples"), 1U) << "with what the bounce has heard";
}

TEST_F(Button, a_bounce_leaves_the_recording_of_a_page_alone) {
    ASSERT_TRUE(recogniser.run_whisper_load("default"));
    ASSERT_TRUE(recogniser.start_listening("default"));
    microphones.say(simulator::tone_of_phrase(2));
    hold(true, 1);
    hold(false);
    EXPECT_EQ(recogniser.stop_capture_and_transcribe()->words, "how is my fuel");
}

TEST_F(Button, he_may_ask_on_and_is_served_in_order) {
    ASSERT_TRUE(recogniser.run_whisper_load("default"));
    std::promise<void> all_are_asked;
    while_serving = [&](VoiceCommand::Kind kind) {
        if (kind == VoiceCommand::Kind::electronics) all_are_asked.get_future().wait();
        const bool takes_its_time = kind == VoiceCommand::Kind::free_form;  // the language model's
        EXPECT_TRUE(!takes_its_time || eventually([&] { return asked.lock()->size() == 2; }));
    };
    for (const int phrase : {3, 6, 2}) speak(phrase);
    EXPECT_LE(log.count("Recognized speech"), 1U) << "the button waits for nobody";
    all_are_asked.set_value();
    monitor.wait_until_answered();
    EXPECT_THAT(*asked.lock(),
                ElementsAre("Electronics { tc: true, up: true }", "Fuel", "FreeForm(18 chars)"));
}

TEST_F(Button, a_press_during_a_load_does_not_wait_for_it) {
    std::promise<void> is_loading, go_on;
    microphones.while_opening = [&] {
        is_loading.set_value();
        go_on.get_future().wait();
    };
    pool.run("load", [&] { return recogniser.run_whisper_load("default"); });
    is_loading.get_future().wait();
    hold(true);
    go_on.set_value();
    pool.wait_until_idle();
    ask(1);
    EXPECT_EQ(notices(), 1);
    EXPECT_EQ(log.count("Loading Whisper model from"), 1U);
    ask(2);
    EXPECT_THAT(*asked.lock(), ElementsAre("Fuel"));
}

TEST_F(Button, switching_the_coach_off_drops_the_recording_and_closes_the_microphone) {
    ASSERT_TRUE(recogniser.run_whisper_load({}));
    hold(true);
    microphones.say(simulator::tone_of_phrase(2));
    config->ai_coach.enabled = false;
    hold(true);
    EXPECT_TRUE(microphones.input.expired());
    ask(2);
    config->ai_coach.enabled = true;
    hold(false);
    EXPECT_THAT(*asked.lock(), IsEmpty());
}

TEST_F(Button, a_question_that_nobody_hears_is_answered_by_what_is_missing) {
    has_model = false;
    ask(1);
    EXPECT_THAT(*said.lock(), ElementsAre("ptt.no_model"));
    EXPECT_EQ(log.count("Loading Whisper model"), 0U) << "its failure would be a second note";
    config->ai_coach.enabled = false;
    ask(1);
    EXPECT_THAT(*said.lock(), ElementsAre("ptt.no_model", "ptt.switched_off"));
    config->ai_coach.enabled = has_model = true;
    ask(1);
    EXPECT_THAT(*said.lock(), ElementsAre("ptt.no_model", "ptt.switched_off", "ptt.loading"));
    EXPECT_THAT(*asked.lock(), IsEmpty());
}

TEST_F(Button, who_is_muted_hears_of_it_and_who_says_nothing_does_not) {
    ASSERT_TRUE(recogniser.run_whisper_load("default"));
    const auto hear = [&](const std::vector<float>& samples) {
        hold(true);
        microphones.say(samples);
        hold(false);
        monitor.wait_until_answered();
    };
    const int rate = microphones.input.lock()->format.rate;
    hear(std::vector<float>(rate / 2));  // a touch
    hear(simulator::tone_of_phrase(8, 3));
    EXPECT_THAT(*said.lock(), IsEmpty());
    hear(std::vector<float>(2 * rate));
    EXPECT_THAT(*said.lock(), ElementsAre("ptt.silence"));

    for (int i = 0; i < 2; ++i) hear(simulator::tone_of_phrase(8, 3));
    EXPECT_THAT(*said.lock(), ElementsAre("ptt.silence", "ptt.silence"))
        << "another microphone hears the room";
}

TEST_F(Button, a_speech_model_that_is_damaged_is_not_waited_for) {
    std::ofstream(folder / "tokenizer.json") << "<html>";
    ask(1);
    EXPECT_THAT(*said.lock(), UnorderedElementsAre("ptt.loading", "ptt.not_loaded"));
}

TEST_F(Button, a_microphone_that_is_gone_is_named_until_it_is_back) {
    ASSERT_TRUE(recogniser.run_whisper_load({}));
    ask(1);
    const auto plugged_in = std::exchange(microphones.listed, {});
    microphones.input.lock()->alive = false;
    ask(2);
    ask(2);
    EXPECT_EQ(log.count("Failed to start voice listening"), 1U);
    EXPECT_EQ(log.count("'default' is now unavailable"), 1U);
    EXPECT_THAT(*said.lock(), ElementsAre("ptt.no_microphone", "ptt.no_microphone"));
    microphones.listed = plugged_in;
    ask(4);
    EXPECT_THAT(*asked.lock(), ElementsAre("Focus", "Corner(5)"));
}

}
