#pragma once
#include "ai_coach/speech/recogniser.h"
#include "base/clock.h"
#include "base/threads.h"

namespace settings {
struct Config;
}

namespace ai_coach {

// A button counts as pressed, or as let go, once it has stayed so for a while.
class DebouncedButton {
public:
    static constexpr std::chrono::milliseconds steady{150};
    enum class Edge : std::uint8_t { none, pressed, released };

    [[nodiscard]] Edge step(bool is_down, Instant now);
    [[nodiscard]] bool may_be_pressed() const { return !confirmed_ && pending_since_; }

private:
    bool confirmed_ = false;
    std::optional<Instant> pending_since_;
};

// Whether the microphone is there. One that was is not asked for again within a minute.
class MicrophoneCheck {
public:
    [[nodiscard]] bool is_available(const std::string& name, Instant now, const std::function<bool()>& ask);
    void forget() { checked_at_.reset(); }

private:
    std::string name_;
    std::optional<Instant> checked_at_;
    bool available_ = true;
};

// Records while the driver holds the button, and hands on what was said.
class PushToTalk {
public:
    struct Parts {
        std::function<std::shared_ptr<const settings::Config>()> settings;
        std::function<bool()> is_held;
        VoiceRecognizer& recogniser;
        voice::AudioDevices& devices;
        const Clock& clock;
        BlockingPool& pool;
        Emit pages;
        // Called in the order in which he spoke. Only a free question is answered beside the others.
        std::function<bool(const VoiceCommand&)> obey;  // carries out the order in it; true: that was all
        std::function<void(const VoiceCommand&)> answer;
        std::function<bool()> has_model;                            // speech recognition is downloaded
        std::function<std::string(std::string_view key)> say = {};  // called on the pool; answers the words
    };
    explicit PushToTalk(Parts parts) : parts_(std::move(parts)) {}

    void ptt_monitor(const std::stop_token& stop);
    void look(const std::stop_token& stop = {});  // one of its ticks
    void wait_until_answered();                   // whatever he has asked

private:
    void press();
    void release(const std::stop_token& stop);
    void answer(Recording question);
    void load_on_demand(const std::string& device);
    void tell_that_it_is_lost(std::string_view why);

    const Parts parts_;
    DebouncedButton button_;
    MicrophoneCheck microphone_;
    bool is_on_ = false, is_recording_ = false;
    bool was_wordless_ = false;                           // the last question; belongs to `in_order_`
    std::atomic<bool> whisper_load_in_progress_ = false;  // one that a press has started
    BlockingPool in_order_{1};  // of the questions: he may ask the next while one is being understood
};

}
