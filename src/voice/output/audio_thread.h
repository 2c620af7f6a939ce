#pragma once
#include "voice/output/audio_command.h"
#include "voice/output/player.h"

#include <filesystem>

namespace voice {

struct AudioOutputParts {
    AudioDevices& devices;
    const Clock& clock;
    // Cleared when a sound is taken; set when that sound is over, for whatever reason, and no other waits.
    // Never set otherwise: the coach clears it while a line is still being synthesised.
    std::atomic<bool>& idle;
    std::optional<std::filesystem::path> cache_root;  // each voice has a folder there

    std::string voice, device;
    float volume = 0.8F;
    bool enabled = true;
};

// Everything that is spoken leaves through here. Headsets come and go and streams die without a word, so it
// checks that each clip sounds, and watches the device in between. It never waits: its thread does.
class AudioOutput {
public:
    AudioOutput(AudioOutputParts parts, Instant now);

    void handle(AudioCommand command, Instant now);
    void step(Instant now);
    [[nodiscard]] Instant next_deadline() const;

private:
    struct PlaybackCheck {
        PlayPcm16Acked clip;
        Instant due;
    };

    void on(PlayPcm16 play);
    void on(PlayPcm16Acked clip);
    void on(const CommentaryTurn& turn);
    void on(Stop command);
    void on(SetVolume command);
    void on(SetEnabled command);
    void on(const UpdateVoice& command);
    void on(const SwitchDevice& command);

    void start_player();
    [[nodiscard]] Result<VoicePlayer> make_player() const;
    [[nodiscard]] Result<> play(const PlayPcm16& clip);
    void take_sound();
    bool reopen(std::string_view done, std::string_view failed);
    void run_check();
    [[nodiscard]] bool sounds_or_was_resent(const PlayPcm16& clip);
    void look_for_output();
    void watch_device();
    [[nodiscard]] bool follow_default_device();
    void log_health(bool available);
    void keep_what_is_cut();
    void say_cut_again();

    AudioOutputParts parts_;  // its voice, device, volume and switch follow the commands
    std::optional<VoicePlayer> player_;
    std::optional<PlaybackCheck> check_;
    bool sound_taken_ = false;

    // That are to be heard again when a more urgent line has cut them off: an answer
    std::vector<PlayPcm16> wanted_;
    struct CutOff {
        std::vector<PlayPcm16> clips;
        Instant at;
        bool is_line_heard = false;  // that has done it
    };
    std::optional<CutOff> cut_off_;
    bool failed_with_output_ = false;  // though it opened: not tried again until all outputs have gone
    Instant now_, started_at_, watched_at_;
    std::optional<Instant> quiet_since_, played_at_;

    std::optional<std::string> default_device_;
    bool was_available_ = true;  // the chosen device
    struct Trouble {
        int silent_plays = 0, reported_plays = 0;
        bool missing = false, reported_missing = false;
    } trouble_;
    int checks_while_missing_ = 0;
};

// Ends with its handle, or when the last sender has gone.
[[nodiscard]] std::jthread start_audio_thread(AudioOutputParts parts, Receiver<AudioCommand> commands);

}
