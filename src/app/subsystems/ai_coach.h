/*
 * Declares the AI coach, whose parts are built in the order of the members because push-to-talk is
 * handed the recogniser and calls back into the answers and the electronics.
 */
#pragma once
#include "ai_coach/answers/answer_question.h"
#include "ai_coach/push_to_talk.h"
#include "ai_coach/questions/electronics_request.h"
#include "app/state.h"

namespace settings {
class SettingsStore;
}

namespace app {

struct Coaching;
struct Driving;
struct Game;
struct Input;
struct LanguageModel;
struct Setups;
struct Storage;
struct Voice;

// The driver's questions, from the button to the answer.
struct AiCoach {
    struct Needs {
        settings::SettingsStore& settings;
        Storage& storage;
        Coaching& coaching;
        Voice& voice;
        LanguageModel& language;
        Game& game;
        Setups& setups;
        Driving& driving;
        Input& input;
    };
    AiCoach(AppState& state, const Needs& needs);

    ai_coach::VoiceRecognizer recogniser;
    const ai_coach::Answers answers;
    const ai_coach::ElectronicsRequests electronics;
    ai_coach::PushToTalk push_to_talk;
    std::shared_ptr<void> follows_language;
    // Stays last: it is destroyed first, which stops and joins the thread before the push_to_talk
    // that it runs on is gone.
    std::jthread monitor;

private:
    bool obey(const ai_coach::VoiceCommand& command) const;
};

}
