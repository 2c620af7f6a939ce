#pragma once
#include "base/threads.h"
#include "broadcast/commentary/colour_line/colour_line.h"
#include "broadcast/commentary/exchange.h"
#include "broadcast/commentary/model.h"
#include "broadcast/commentary/on_air.h"
#include "broadcast/commentary/race_calls.h"

namespace settings {
class SettingsStore;
}

namespace commentary {

enum class CommentaryStatus : std::uint8_t { idle, loading_model, waiting, speaking, error };
constexpr auto description(Of<CommentaryStatus>) {
    return enumeration("CommentaryStatus", "idle", "loading_model", "waiting", "speaking", "error");
}

// The commentary of a broadcast. The loop's tick asks what to say next; a thread of its own says it.
class Booth {
public:
    struct Parts {
        const Clock& clock;
        const settings::SettingsStore& settings;
        const tracks::TrackBriefings& briefings;
        voice::Voice& voice;
        BlockingPool& pool;
        BoothModel model;
        TryOnly<broadcast::ReplayTracker> replay_requests;  // the director's
    };
    Booth(Parts parts, Pools lines, ColourLineChecks checks, std::uint64_t seed);
    ~Booth();
    Booth(const Booth&) = delete;
    Booth& operator=(const Booth&) = delete;

    // Loads the language model anew; without one nothing is said.
    void go_live();
    void go_off_air();           // at once, also in the middle of a word
    void speak_aloud(bool yes);  // off at once, too; what comes then is only written

    void step(const RaceFacts& facts);  // the loop's

    [[nodiscard]] bool is_live() const { return live_; }
    [[nodiscard]] CommentaryStatus status() const { return status_; }
    [[nodiscard]] std::optional<CommentaryErrorKind> last_error() const { return last_error_; }
    [[nodiscard]] bool speaks_aloud() const { return speaks_aloud_; }

    Transcript transcript;
    RaceCalls calls;

private:
    struct Task {
        BoothItem item;
        Turn turn;
        std::uint64_t call, session;
    };
    [[nodiscard]] bool may_start() const;
    void cut_short(const Turns::Floor& floor, CallsStep::Cut why);
    void stop_sound();
    void load_model(const Turn& show);
    void unload_model();

    void work(const Task& task);
    [[nodiscard]] ExchangeResult speak(const Task& task, bool wants_voice, bool aloud);
    void finish(const Task& task, std::optional<CommentaryErrorKind> error, const ExchangeResult& result);

    const Parts parts_;
    const Pools lines_;
    const ColourLineChecks checks_;
    const std::uint64_t seed_;
    OnAir air_;

    Turns shows_, turns_;  // from going live to going off air; one exchange, and what the tick makes of it
    std::atomic<bool> speaks_aloud_;  // begins as in the settings
    std::atomic<bool> live_ = false, interruptible_ = false;
    std::atomic<CommentaryStatus> status_ = CommentaryStatus::idle;
    std::atomic<std::optional<CommentaryErrorKind>> last_error_{std::nullopt};
    std::atomic<std::uint64_t> session_ = 0;

    std::mutex loading_;

    BoothMemory memory_;  // the thread's, as the next one
    std::uint64_t session_of_memory_ = 0;
    std::pair<Sender<Task>, Receiver<Task>> tasks_ = make_channel<Task>();
    std::jthread thread_;
};

// The analyst never sounds like the lead, nor like a blend with him.
[[nodiscard]] std::string analyst_voice(const settings::CommentaryConfig& config);

}
