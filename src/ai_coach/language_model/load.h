#pragma once
#include "ai_coach/language_model/manager.h"
#include "ai_coach/language_model/sentinel.h"
#include "base/clock.h"
#include "base/page_event.h"

#include <thread>

class Texts;
namespace settings {
class SettingsStore;
}

namespace ai_coach {

struct LoadFailed {
    int retry_after_seconds = 0;
    std::string error;
};
constexpr auto description(Of<LoadFailed>) {
    return record("AiCoachLoadFailed", field<&LoadFailed::retry_after_seconds>(),
                  field<&LoadFailed::error>());
}
inline constexpr PageEvent<LoadFailed> ai_coach_load_failed{"ai_coach_load_failed"};

// Who has asked for a load hears of its failure, and so does the maker; then the model prepares for the first
// question. A question's fails in the log alone.
enum class LoadFor : std::uint8_t { request, question };

// The AI coach's language model. Every load of it comes through here: with the settings of that moment, under
// the sentinel, and not within 30 s of one that failed.
class CoachModel {
public:
    // Before each load: has the graphics card chosen, and says which there is, for the record of a crash.
    using PrepareGpu = std::function<std::string()>;

    // Takes the sentinel that a crash left, and reports it.
    CoachModel(
        std::filesystem::path data_folder, const settings::SettingsStore& settings, const Texts& texts,
        const Clock& clock, Emit pages, PrepareGpu prepare_gpu = [] { return "unavailable"; });

    Result<> load(LoadFor why);  // waits for it
    // To have it ready before the driver asks for it. Not without its file, and not after a start that found
    // a crash: the program would die again before the driver could read of it.
    void preload(LoadFor why);

    [[nodiscard]] std::optional<LastCrashInfo> take_last_crash();
    void disarm_sentinel_on_exit() { sentinel_.disarm_sentinel_on_exit(); }
    void rearm_sentinel() { sentinel_.rearm_sentinel(); }

    ModelManager manager;

private:
    [[nodiscard]] Result<> refuse_if_throttled() const;
    void read_ahead();

    const std::filesystem::path data_folder_;
    const settings::SettingsStore& settings_;
    const Texts& texts_;
    const Clock& clock_;
    const Emit pages_;
    const PrepareGpu prepare_gpu_;
    LoadSentinel sentinel_;
    Guarded<std::optional<LastCrashInfo>> last_crash_;
    bool crashed_last_time_ = false;
    std::mutex loading_;
    // Under that lock
    std::optional<Instant> failed_at_;
    std::jthread reading_ahead_;
};

}
