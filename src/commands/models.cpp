/*
 * Registers the commands that report on, download, cancel and check the coach's voice, speech and
 * language models. The handlers share one ModelInstaller and mostly forward to it. The variants
 * that take a language call the same methods as those without. The two checks go through
 * add_check, which adds timing and turns a failure into the answer "not intact".
 */
#include "ai_coach/models/install.h"
#include "base/contain.h"
#include "base/log.h"
#include "commands/all.h"

namespace commands {
namespace {

using ai_coach::ModelInstaller;

struct OfTier {
    std::string tier;
};
constexpr auto description(Of<OfTier>) { return record("OfTier", field<&OfTier::tier>()); }

// It changes nothing: one speech model knows all languages.
struct ForLanguage {
    std::string lang_code;
};
constexpr auto description(Of<ForLanguage>) {
    return record("ForLanguage", field<&ForLanguage::lang_code>("langCode"));
}

// Takes the check as a pointer to a member function, so both checks share the timing and the
// handling of failures. The closure keeps name as a string_view, so its text must outlive the
// command, as a literal does.
void add_check(Commands& commands, std::string_view name, bool (ModelInstaller::*check)()) {
    commands.add(In::pool, name, [name, check](ModelInstaller& models, const Clock& clock) {
        const Instant start = clock.now();
        // Starts as false, so that a check which breaks off inside contain is reported as not
        // intact.
        bool intact = false;
        contain(name, [&] { intact = (models.*check)(); });
        const auto took = std::chrono::duration_cast<std::chrono::milliseconds>(clock.now() - start).count();
        // The cast cuts off fractions: 100.9 ms counts as 100 and is not logged, 101 ms is.
        if (took > 100) log_info("[PERF] {} took {}ms", name, took);
        return intact;
    });
}

}

void add_models(Commands& commands) {
    commands.add(In::pool, "get_voice_model_info",
                 [](const ModelInstaller& models) { return models.voice_info(); });
    commands.add(In::pool, "get_whisper_model_info",
                 [](const ModelInstaller& models) { return models.speech_info(); });
    // The language is part of the command's arguments, but the handler leaves it out, as the
    // answer does not depend on it.
    commands.add<ForLanguage>(In::pool, "get_whisper_model_info_for_language",
                              [](const ModelInstaller& models) { return models.speech_info(); });
    commands.add<OfTier>(
        In::pool, "get_llm_model_info",
        [](const OfTier& asked, const ModelInstaller& models) { return models.language_info(asked.tier); });

    commands.add(In::pool, "download_piper_models",
                 [](ModelInstaller& models) { return models.download_voice(); });
    commands.add(In::pool, "download_whisper_model",
                 [](ModelInstaller& models) { return models.download_speech(); });
    commands.add<ForLanguage>(
        In::pool, "download_whisper_model_for_language",
        [](const ForLanguage& asked, ModelInstaller& models) {
            // The log line is the one place where the language is used; the download is the same
            // for each language.
            log_info("ASR model download requested for language '{}' (single multilingual model)",
                     asked.lang_code);
            return models.download_speech();
        });
    commands.add<OfTier>(In::pool, "download_llm_model", [](const OfTier& asked, ModelInstaller& models) {
        return models.download_language(asked.tier);
    });

    // Does not run In::pool, where the downloads do, so it need not queue behind the download that
    // it is to stop.
    commands.add(In::order, "cancel_model_download",
                 [](ModelInstaller& models) { models.cancel_download(); });

    // The command's name says piper, but the check behind it is the one for the supertonic models.
    add_check(commands, "check_piper_models_exist", &ModelInstaller::check_supertonic_models);
    add_check(commands, "check_whisper_model_exists", &ModelInstaller::check_whisper_folder);
}

}
