#pragma once
#include "ai_coach/answers/free_question.h"
#include "ai_coach/language_model/load.h"
#include "base/log.h"
#include "base/texts.h"
#include "base/threads.h"
#include "platform/folders.h"
#include "settings/temporary_settings.h"

#include <gmock/gmock.h>

#include <cstdlib>

namespace ai_coach {

extern Guarded<std::map<unsigned, int>> priorities_asked_for;  // by thread

// The AI coach with the small model, on the processor.
struct WithStandInModel : testing::Test, settings::TemporarySettings {
    const std::filesystem::path writer = platform::program_file().parent_path() / "stand-in-model";
    const std::filesystem::path model_file = std::filesystem::path(folder) / settings::llm_model_path("1B");
    LogCapture log;
    std::unique_ptr<settings::SettingsStore> settings = start();
    Texts texts{1, {}};  // every line is its key
    std::vector<std::string> events;
    const Emit pages = [this](EventName event, const std::string& json) {
        events.push_back(std::string(event.text) + json);
    };
    CoachModel model{folder, *settings, texts, clock, pages};
    BlockingPool pool;
    FreeQuestions questions{model, texts, pool};

    void SetUp() override {
        if (!exists(writer)) GTEST_SKIP() << "built without llama.cpp";
        configure([](settings::AICoachConfig& config) {
            config.model_path = settings::llm_model_path(config.model_size = "1B");
            config.force_cpu_mode = true;
        });
    }
    template <class Edit>
    void configure(Edit edit) {
        ASSERT_TRUE(settings->change([&](settings::Config& config) { edit(config.ai_coach); }));
    }
    void install(std::string_view reply, std::string_view how = "") {
        model.manager.unload();
        ASSERT_EQ(
            std::system(
                fmt::format("'{}' '{}' '{}' {}", writer.string(), model_file.string(), reply, how).c_str()),
            0);
    }
    std::string ask(const std::string& question, const std::optional<SessionSummary>& session = {}) const {
        const auto answer = questions.ask_language_model(question, session);
        return answer ? answer->text : "error: " + answer.error().text;
    }
};

}
