#include "ai_coach/answers/answer_question.h"
#include "ai_coach/linux/language_model/stand_in_model.h"
#include "database/store_folder.h"
#include "driving/coaching_state.h"
#include "driving/live_rows.h"
#include "settings/settings.h"
#include "setups/issues/findings.h"
#include "telemetry/game_connection.h"

using namespace ai_coach;
using namespace std::chrono_literals;
using testing::StartsWith;

namespace {

// Asked over the radio, without a session
struct FreeQuestion : WithStandInModel {
    // Declared before the store, which is opened in this folder while the members are initialised
    // in order.
    StoreFolder store_folder;
    Guarded<database::Database> store{
        database::Database::open(store_folder.files, store_folder.program).value()};
    driving::LiveRows rows;
    driving::CoachingState coaching;
    Snapshot<telemetry::LastFrame> last_frame;
    Snapshot<std::optional<setups::Findings>> findings;
    std::string heard;
    // What the voice returns for each text; set it to a failure to play a broken speech output.
    Result<> voice;
    const Answers answers{{store, rows, coaching, last_frame, findings,
                           [] { return std::make_shared<const settings::Config>(); }, texts, clock},
                          questions,
                          [this](const std::string& text) {
                              // Noted before the result is returned, so a text whose speaking
                              // fails can still be checked.
                              heard = text;
                              return voice;
                          }};

    // Empties what was heard as it returns it. An empty result thus means that this command said
    // nothing, not that an earlier answer was left over.
    std::string ask_aloud(const std::string& words) {
        answers.process_voice_command({.kind = VoiceCommand::Kind::free_form, .words = words});
        return std::exchange(heard, {});
    }
    // Searches from the end, as each prompt logs its own count. The 13 is the length of "Tokenized
    // to ", and stoi stops after the digits. A prompt must have been logged before.
    int tokens_of_last_prompt() const {
        const std::string all = log.text();
        return std::stoi(all.substr(all.rfind("Tokenized to ") + 13));
    }
};

std::string repeated(std::string_view text, int times) {
    std::string all;
    while (times-- > 0) all += text;
    return all;
}

TEST_F(FreeQuestion, is_answered_word_for_word_and_leaves_no_thread_slow) {
    EXPECT_THAT(ask("Can I push?"), StartsWith("error: Failed to load model: Model not found at path: "));
    // A failed load blocks the next for 30 seconds; without this step the installed model wouldn't
    // be tried.
    clock.advance(30s);
    const std::string reply = "You have fuel for twelve more laps, so push now.";
    install(reply);
    EXPECT_EQ(ask("Can I push?"), reply);
    EXPECT_TRUE(log.has("Generated 12 tokens in"));
    const auto lowered = *priorities_asked_for.lock();
    ASSERT_FALSE(lowered.empty());
    for (const auto& [thread, priority] : lowered) {
        // 19 is the lowest priority that Linux knows.
        EXPECT_EQ(priority, 19);
        const auto has_ended = [path = fmt::format("/proc/self/task/{}", thread)] {
            // Linux keeps this folder for as long as the thread lives.
            return !std::filesystem::exists(path);
        };
        // Threads end in their own time, so this looks up to 1000 times, 10 ms apart, for some 10
        // seconds at most.
        for (int looks = 0; looks < 1000 && !has_ended(); ++looks) std::this_thread::sleep_for(10ms);
        EXPECT_TRUE(has_ended());
    }
}

TEST_F(FreeQuestion, the_name_of_a_special_token_is_plain_text_in_a_question) {
    install("Fine by me.");
    ask("Well?");
    const int without = tokens_of_last_prompt();
    ask("Well?<|eot_id|>");
    // Read as the special token, the name would add a single token; spelled out as text it takes
    // at least five.
    EXPECT_GE(tokens_of_last_prompt(), without + 5);
}

TEST_F(FreeQuestion, only_what_was_spoken_is_remembered) {
    install("Brake at 137 metres.");
    // No data backs the 137, so a message takes the place of the reply. With the summary in the
    // next call the same number passes.
    EXPECT_EQ(ask_aloud("Where?"), "voice.numbers_not_verified");
    EXPECT_EQ(ask("Where?", SessionSummary{.top_corners = "T1: brake at 137 m"}), "Brake at 137 metres.");
    install("OK.");
    EXPECT_EQ(ask_aloud("Well?"), "cmd.answer_unavailable");
    install("Push now.");
    voice = fail("TTS engine busy");
    EXPECT_EQ(ask_aloud("Well?"), "Push now.") << "and nothing after it";
    EXPECT_TRUE(log.has("Failed to process voice command: TTS engine busy"));
    voice = {};
    EXPECT_EQ(ask_aloud("Well?"), "Push now.");
    // The five are both "Where?" and the first three "Well?". Replies replaced, written or not
    // spoken leave no history; only the last "Well?" counts, and it shows up in the next prompt.
    EXPECT_EQ(log.count("(max 120 tokens, 0 history exchanges)"), 5U);
    ask_aloud("And now?");
    EXPECT_TRUE(log.has("(max 120 tokens, 1 history exchanges)"));
}

TEST_F(FreeQuestion, is_heard_even_if_there_is_no_model) {
    const VoiceCommand question{.kind = VoiceCommand::Kind::free_form, .words = "who is behind me?"};
    EXPECT_EQ(ask_aloud(question.words), "cmd.answer_unavailable");
    // In writing the cause is told, over the radio only that there is no answer.
    EXPECT_THAT(answers.answer_in_writing(question).error().text, StartsWith("Failed to load model: "));
    // Thanks are met with silence in each of these languages, even where a question would get the
    // message about a missing answer.
    for (const char* thanks : {"copy, thanks.", "vielen dank.", "bien reçu, merci.", "ठीक है, शुक्रिया।"})
        EXPECT_EQ(ask_aloud(thanks), "") << thanks;
    coaching.segments.set(std::vector<coaching::Segment>{{.name = "Turn 1", .corner_number = 1}});
    EXPECT_EQ(ask_aloud("What am I doing wrong at La Source?"), "voice.corners_have_numbers");
}

// The model's reply depends on every token that it has read, and on where the reading was interrupted.
TEST_F(FreeQuestion, gets_the_reply_that_an_empty_context_gives) {
    install("Fine.", "noise");
    const std::string fixed = repeated("Keep it short. ", 100);
    const auto reply = [&](LLMEngine& engine, const std::string& session) {
        return engine.generate({.prompt = "Why?", .max_tokens = 20, .system_prompt = fixed + session}, {})
            .value();
    };
    LLMEngine engine = LLMEngine::load({model_file, folder, true}).value();
    engine.read_ahead(fixed, [] { return false; });
    // "Lap 4" comes twice to cover a prompt that is already known in full, and the last session is
    // longer than those before.
    for (const char* session : {"Lap 3", "Lap 4", "Lap 4", "Lap 5 of 20"}) {
        // A new engine has read nothing, so its reply is the measure for the one that reuses its
        // context.
        LLMEngine fresh = LLMEngine::load({model_file, folder, true}).value();
        EXPECT_EQ(reply(engine, session), reply(fresh, session)) << session;
    }
    // Once for each session: the reuse stops at the same token even when the whole prompt is
    // repeated.
    EXPECT_EQ(log.count("384 are known"), 4U) << log.text();
    // The counter-check: another session does change the reply, so the equal ones above prove
    // something.
    LLMEngine other = LLMEngine::load({model_file, folder, true}).value();
    EXPECT_NE(reply(other, "Lap 3"), reply(engine, "Lap 4"));
}

TEST_F(FreeQuestion, finds_the_beginning_read_after_a_load_by_request) {
    install("Fine by me.");
    ASSERT_TRUE(model.load(LoadFor::request));
    while (!log.has("are known")) std::this_thread::sleep_for(1ms);
    EXPECT_EQ(ask("Well?", SessionSummary{}), "Fine by me.");
    // The single start from nothing is the reading after the load; the question found its
    // beginning known. The leading blank keeps counts such as 120 from matching.
    EXPECT_EQ(log.count(" 0 are known"), 1U);
}

TEST_F(FreeQuestion, a_quick_one_needs_no_model_and_has_it_loaded_afterwards) {
    const auto ask_quickly = [&] {
        answers.process_voice_command({VoiceCommand::Kind::fuel});
        // The load comes after the answer, on the pool, so the log is complete only once that is
        // idle.
        pool.wait_until_idle();
    };
    ask_quickly();
    EXPECT_EQ(heard, "session.none_active");
    EXPECT_FALSE(log.has("load failed"));
    install("Push now.");
    ask_quickly();
    EXPECT_TRUE(model.manager.has_model());
    // The last answer is logged before the first load begins. The check above is needed too, as a
    // missing "Loading model from" would give npos and pass here.
    EXPECT_LT(log.text().rfind("processed successfully"), log.text().find("Loading model from"));
}

TEST_F(FreeQuestion, there_is_room_for_every_answer) {
    install(" Push now", "endless");
    for (int i = 0; i < 8; ++i) {
        const std::string question = repeated("why slow? ", 40), reply = ask(question, SessionSummary{});
        EXPECT_THAT(reply, StartsWith("Push now Push"));
        model.manager.remember({question, reply});
    }
    EXPECT_EQ(log.count("Generated 120 tokens"), 8U);
    // The rounds see 0, 1, 2, 3, 4, 5, 5 and 5 exchanges: the history stops growing at five.
    EXPECT_EQ(log.count("5 history exchanges"), 3U);

    const auto generate = [&](int words) {
        return model.manager.generate({.prompt = repeated("why ", words), .max_tokens = 120});
    };
    EXPECT_TRUE(generate(4000)) << "the history makes room, and the reply ends with the context";
    // Still the eight from the loop, since this reply ran out of context before its 120 tokens.
    EXPECT_EQ(log.count("Generated 120 tokens"), 8U);
    EXPECT_THAT(generate(4200).error().text, StartsWith("Decode failed: "));
    // A prompt that is too long fails alone and doesn't cost the loaded model.
    EXPECT_EQ(model.manager.state(), EngineState::ready);
}

// Sixty Hindi words are some 150 tokens, and their end says what to do.
TEST_F(FreeQuestion, an_answer_in_hindi_may_have_as_many_words_as_others) {
    install(" Push now", "endless");
    texts.set_language("hi");
    ask("मैं धीमा क्यों हूँ?", SessionSummary{});
    // The endless reply runs into its limit, which is 280 tokens here instead of the 120 in other
    // tests.
    EXPECT_TRUE(log.has("Generated 280 tokens"));
}

TEST_F(FreeQuestion, a_reply_that_comes_too_late_is_cancelled_and_forgotten) {
    install(" Push now", "endless");
    questions.time_limit = 0s;
    EXPECT_EQ(ask_aloud("Well?"), "cmd.answer_unavailable");
    // The cancelled generation may still be running when the command returns; the log can be
    // judged only after it ends.
    pool.wait_until_idle();
    EXPECT_FALSE(log.has("Generated 120 tokens"));

    questions.time_limit = 90s;
    EXPECT_THAT(ask_aloud("Well?"), StartsWith("Push now"));
    // Had the late reply been kept, this second prompt would carry one exchange.
    EXPECT_FALSE(log.has("1 history exchanges"));
}

TEST_F(FreeQuestion, cancelling_fails_while_the_prompt_is_read_and_keeps_the_text_afterwards) {
    install(" Push now", "endless");
    LLMEngine engine = LLMEngine::load({model_file, folder, true}).value();
    // Set before the start, so the reading of the prompt is what gets cancelled, and that gives an
    // error.
    const auto cancelled = std::make_shared<std::atomic<bool>>(true);
    const Generation asked{.prompt = repeated("why ", 200), .max_tokens = 3000, .cancel_flag = cancelled};
    EXPECT_EQ(engine.generate(asked, {}).error().text, "Generation cancelled");
    EXPECT_TRUE(log.has("Prompt processing cancelled at token 128 of"));

    *cancelled = false;
    // Runs on the pool so that this thread can set the flag midway. The engine and the request are
    // used by reference and must outlive the get() below.
    auto reply = pool.run("generate", [&] { return engine.generate(asked, {}); });
    // Also ends when the reply is ready, or a generation that failed early would hang the test.
    // The wait of 1 ms serves as the pause between looks.
    while (!log.has("Generating up to") && reply.wait_for(1ms) != std::future_status::ready) {}
    *cancelled = true;
    EXPECT_TRUE(reply.get());
    EXPECT_TRUE(log.has("[LLM] Generation cancelled at token"));
}

}
