/*
 * Registers the commands that switch the AI coach on, load and steer the speech recognition, and
 * answer questions. A spoken question takes two calls: start_voice_listening opens the configured
 * microphone, and stop_voice_listening ends the capture and returns what was understood as a
 * tagged command. test_ai_coach_command takes the same tagged form, turns it back into a voice
 * command and answers it in writing. The settings and the recogniser are shared by the handlers,
 * which keep nothing themselves.
 */
#include "ai_coach/answers/answer_question.h"
#include "ai_coach/questions/electronics_request.h"
#include "ai_coach/questions/phrases.h"
#include "ai_coach/speech/recogniser.h"
#include "base/text.h"
#include "base/texts.h"
#include "commands/all.h"
#include "commands/contained.h"
#include "names/languages.h"
#include "settings/settings_store.h"

namespace commands {
namespace {

using ai_coach::TaggedVoiceCommand;
using ai_coach::VoiceRecognizer;
using Kind = ai_coach::VoiceCommand::Kind;
using settings::SettingsStore;

struct AutoStart {
    bool enabled = false;
};
constexpr auto description(Of<AutoStart>) { return record("AutoStart", field<&AutoStart::enabled>()); }

struct WhisperLoad {
    std::optional<bool> prewarm;
};
constexpr auto description(Of<WhisperLoad>) { return record("WhisperLoad", field<&WhisperLoad::prewarm>()); }

struct SpokenLanguage {
    std::string lang_code;
};
constexpr auto description(Of<SpokenLanguage>) {
    return record("SpokenLanguage", field<&SpokenLanguage::lang_code>("langCode"));
}

struct Question {
    TaggedVoiceCommand command;
};
constexpr auto description(Of<Question>) { return record("Question", field<&Question::command>()); }

Result<> load_whisper_model(const WhisperLoad& asked, VoiceRecognizer& recogniser,
                            const SettingsStore& settings) {
    const std::string device = settings.get()->audio.input_device;
    // The device is what asks for the prewarming. `prewarm` left out counts as true and passes the
    // configured input device; false passes nullopt, and the model is loaded without one.
    return recogniser.run_whisper_load(asked.prewarm.value_or(true) ? std::optional(device) : std::nullopt);
}

void unload_whisper_model(VoiceRecognizer& recogniser) {
    log_info("Unloading Whisper model...");
    recogniser.unload_speech_model();
}

bool is_whisper_loaded(const VoiceRecognizer& recogniser) {
    const bool loaded = recogniser.status().loaded;
    log_info("Whisper status check - is_loaded: {}", loaded);
    return loaded;
}

Result<std::string> switch_whisper_language(const SpokenLanguage& asked, VoiceRecognizer& recogniser,
                                            const Texts& texts) {
    // " DE " becomes "de", and this one form serves the lookup, the messages and the recogniser.
    // An unknown code returns before set_language(), so the language in use stays.
    const std::string code = lower(trim(asked.lang_code));
    const auto name = names::language_name(code);
    if (!name) return fail("{}", texts.translate("cmd.asr_language_unsupported", {{"lang", code}}));
    log_info("Setting ASR language to: {}", code);
    recogniser.set_language(code);
    return fmt::format("Voice recognition language set to {}", *name);
}

Result<> start_voice_listening(VoiceRecognizer& recogniser, const SettingsStore& settings) {
    log_info("Starting voice listening...");
    // Copied out of the settings, so the name stays valid when they change while listening starts.
    const std::string device = settings.get()->audio.input_device;
    log_info("Using configured input device: {}", device);
    if (const auto started = recogniser.start_listening(device); !started)
        return fail("Failed to start listening: {}", started.error().text);
    return {};
}

Result<std::optional<TaggedVoiceCommand>> stop_voice_listening(VoiceRecognizer& recogniser) {
    log_info("Stopping voice listening...");
    // Three outcomes: a failed capture or transcription is an error, speech without a command in
    // it is an empty optional, and otherwise the page gets a command to send on.
    const auto heard = recogniser.stop_capture_and_transcribe();
    if (!heard) return fail("Failed to stop listening: {}", heard.error().text);
    if (!heard->command) return std::nullopt;
    // The tagged form can hold less than the command. To find out, it is turned back and compared:
    // if the two differ, the words are sent as free form instead, and test_ai_coach_command
    // matches them again. Questions on his driving go out as the form without this test.
    const TaggedVoiceCommand form = tagged(*heard->command);
    // "Tire pressures?", "Fuel and tires?": what the form would lose goes in the driver's words.
    return heard->command->is_on_his_driving() || untagged(form) == *heard->command
               ? form
               : ai_coach::tagged({.kind = Kind::free_form, .words = heard->words});
}

Result<std::string> test_ai_coach_command(const Question& asked, const ai_coach::Answers& answers,
                                          const ai_coach::ElectronicsRequests& electronics) {
    auto question = untagged(asked.command);
    if (!question) return fail("Invalid voice command: {}", question.error().text);
    // The other half of what stop_voice_listening does: words sent as free form because the tagged
    // form was too narrow become a full tires or fuel command again. If the match gives any other
    // kind, the question stays free form and is answered from its words.
    if (question->kind == Kind::free_form)
        if (auto known = ai_coach::match_voice_command(question->words);
            known.kind == Kind::tires || known.kind == Kind::fuel)
            question = std::move(known);
    // With a current moment the request is filed, and the outcome of that is the reply. Without
    // one the question falls through and is answered like the others.
    if (question->kind == Kind::electronics)
        if (const auto now = electronics.moment()) return electronics.file(question->step, *now);
    return answers.answer_in_writing(*question);
}

}

void add_ai_coach(Commands& commands) {
    // Changes the setting and nothing else; the speech model has its own command for loading.
    commands.add(In::settings, "enable_ai_coach", [](SettingsStore& settings) {
        return settings.change([](settings::Config& config) { config.ai_coach.enabled = true; });
    });
    commands.add<AutoStart>(
        In::settings, "set_ai_coach_auto_start", [](const AutoStart& asked, SettingsStore& settings) {
            return settings.change(
                [&](settings::Config& config) { config.ai_coach.auto_start = asked.enabled; });
        });
    // Loading, unloading, listening and answering go to the pool. The status queries and the
    // change of language run in order with the other commands registered that way.
    commands.add<WhisperLoad>(In::pool, "load_whisper_model", load_whisper_model);
    commands.add(In::pool, "unload_whisper_model", unload_whisper_model);
    commands.add(In::order, "is_whisper_loaded", is_whisper_loaded);
    commands.add(In::order, "get_whisper_status",
                 [](const VoiceRecognizer& recogniser) { return recogniser.status(); });
    commands.add<SpokenLanguage>(In::order, "switch_whisper_language", switch_whisper_language);
    commands.add(In::pool, "start_voice_listening", start_voice_listening);
    commands.add(In::pool, "stop_voice_listening",
                 contained("Transcription task panicked", stop_voice_listening));
    commands.add<Question>(In::pool, "test_ai_coach_command", test_ai_coach_command);
}

}
