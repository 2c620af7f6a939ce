#pragma once
#include "app/subsystems/storage.h"
#include "base/texts.h"
#include "coaching/coaching_log.h"
#include "coaching/queue/voice_link.h"

namespace coaching {
struct MessageQueue;
}

namespace app {

struct UnspokenAnswer {
    std::string text;
    Instant until;
};

// The words, the queue of lines, and the list that the driver can read of them.
struct Coaching {
    Coaching(AppState& state, settings::SettingsStore& settings, Storage& storage);

    Texts texts;
    std::shared_ptr<void> follows_driver;
    std::unique_ptr<coaching::CoachingLog> log;
    coaching::VoiceLink voice;
    std::shared_ptr<Guarded<coaching::MessageQueue>> queue;
    Snapshot<UnspokenAnswer> unspoken_answer;  // there was no voice for it
    std::jthread tips_writer;
};

}
