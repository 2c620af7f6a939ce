#pragma once
#include "base/channel.h"
#include "base/record/describe.h"
#include "base/result.h"
#include "voice/clip.h"

#include <atomic>
#include <variant>

// What the audio thread can be told. It alone touches the device.
namespace voice {

struct PlayPcm16 {
    Clip pcm;
    std::uint32_t sample_rate = clip_rate;
    bool interrupt = false;
    bool again_if_cut = false;  // by a more urgent line: behind that
};

struct PlayPcm16Acked {
    PlayPcm16 play;
    Sender<bool> played;  // true once it sounds, not when it has ended; closed unanswered by Stop
};

struct CommentaryTurn {
    enum class Speaker : std::uint8_t { lead, analyst };

    PlayPcm16 play;
    Sender<Result<>> reply;
    Speaker speaker = Speaker::lead;
    std::optional<std::string> voice;
    // Whoever sets it first decides: the sender that has given up, or the thread that plays the turn.
    std::shared_ptr<std::atomic<bool>> abandoned = std::make_shared<std::atomic<bool>>();
};
constexpr auto description(Of<CommentaryTurn::Speaker>) {
    return enumeration("CommentarySpeaker", "lead", "analyst");
}

struct Stop {
    bool makes_room = false;  // for a more urgent line
};
struct SetVolume {
    float volume = 0;
};
struct SetEnabled {
    bool enabled = true;
};
struct UpdateVoice {
    std::string voice;
};
struct SwitchDevice {
    std::string device;  // also the same one: it is opened anew
};

using AudioCommand = std::variant<PlayPcm16, PlayPcm16Acked, CommentaryTurn, Stop, SetVolume, SetEnabled,
                                  UpdateVoice, SwitchDevice>;

constexpr std::string_view audio_thread_gone = "sending on a closed channel";

// Speech of any length. `played` answers for its beginning. False: the audio thread has ended.
inline bool send_speech(const Sender<AudioCommand>& audio, const Clip& speech, bool interrupt,
                        std::optional<Sender<bool>> played = {}, bool again_if_cut = false) {
    for (const Clip& piece : playable_pieces(speech)) {
        const PlayPcm16 play{
            .pcm = piece, .interrupt = std::exchange(interrupt, false), .again_if_cut = again_if_cut};
        if (!audio.send(played ? AudioCommand(PlayPcm16Acked{play, *std::exchange(played, {})}) : play))
            return false;
    }
    return true;
}

}
