/*
 * Runs the audio output on a thread of its own. The loop in start_audio_thread() waits for a
 * command, but no longer than next_deadline(), passes it to handle() and then calls step(), which
 * does what time brings: checks, idle state, repeats and a look at the devices. Both set now_
 * first, and the other methods reckon with it. A missing player is a normal state: settings are
 * kept in parts_ until start_player() succeeds.
 */
#include "voice/output/audio_thread.h"

#include "base/threads.h"
#include "voice/model/style.h"

#include <algorithm>

namespace voice {

using namespace std::chrono_literals;

namespace {

constexpr auto output = platform::AudioDirection::output;
constexpr auto long_quiet = 30s;  // so old a stream is not trusted with a line any more

std::int64_t whole_seconds(Instant::duration time) { return time / 1s; }

// No device gives no name, which follow_default_device() must tell apart from a changed one.
std::optional<std::string> default_device_name(platform::AudioSystem& system) {
    const auto device = system.default_device(output);
    return device ? std::optional(device->name) : std::nullopt;
}

Result<> make_voice_folder(const std::optional<std::filesystem::path>& root, const std::string& voice) {
    // The voice becomes part of a path, so it is checked before anything is created. A folder that
    // already exists is no error.
    if (!is_voice_id(voice)) return fail("TTS voice '{}' not found", voice);
    if (!root) return fail("Failed to get base directories");
    std::error_code error;
    create_directories(*root / voice, error);
    if (error) return fail("{}", error.message());
    return {};
}

}

// If no player can be opened the object lives on without one, and step() looks for an output from
// time to time.
AudioOutput::AudioOutput(AudioOutputParts parts, Instant now)
    : parts_(std::move(parts)), now_(now), started_at_(now), watched_at_(now) {
    start_player();
}

Result<VoicePlayer> AudioOutput::make_player() const {
    audio_log.info("Initializing VoicePlayer with voice ID: {}", parts_.voice);
    VoicePlayer player = TRY(VoicePlayer::open(parts_.devices, parts_.clock, named_device(parts_.device)));
    // Without one, or with a voice that does not exist, all that the engine makes is still to be heard.
    if (const auto made = make_voice_folder(parts_.cache_root, parts_.voice); !made)
        audio_log.warning("Failed to create cache directory: {}", made.error().text);
    else
        audio_log.info("TTS cache directory: {}", (*parts_.cache_root / parts_.voice).string());
    return player;
}

void AudioOutput::start_player() {
    audio_log.info("Attempting to initialize voice player...");
    audio_log.info("   Voice pack: {}", parts_.voice);
    auto player = make_player();
    if (!player) {
        audio_log.error("Failed to initialize voice player: {}", player.error().text);
        audio_log.info("   Voice pack requested: {}", parts_.voice);
        audio_log.info("   Verify TTS models are installed (Settings → Voice → Download Models)");
        return;
    }
    player_ = std::move(*player);
    // The starting point for follow_default_device(): without it the first look would take the
    // current default for a change.
    default_device_ = default_device_name(parts_.devices.system());
    // Volume and switch may have been set while there was no player, so the new one is brought up
    // to date from parts_.
    on(SetVolume{parts_.volume});
    on(SetEnabled{parts_.enabled});
    audio_log.info("Voice player initialized successfully with voice pack: {}", parts_.voice);
    audio_log.info("   Volume: {:.0f}%, Enabled: {}", parts_.volume * 100, parts_.enabled);
    audio_log.info("   Output device: {}", named_device(parts_.device).value_or("System Default"));
}

// Needs a player. The record of trouble is cleared only on success; after a failure it stays, and
// watch_device() tries again because of it.
bool AudioOutput::reopen(std::string_view done, std::string_view failed) {
    const Result<> reopened = player_->reinit(named_device(parts_.device));
    if (!reopened) {
        audio_log.warning("{}: {}", failed, reopened.error().text);
        return false;
    }
    audio_log.info("{}", done);
    trouble_ = {};
    return true;
}

// ---- commands ---------------------------------------------------------------------------------------------

void AudioOutput::handle(AudioCommand command, Instant now) {
    now_ = now;
    std::visit([this](auto& kind) { on(std::move(kind)); }, command);
}

// Marks the output as taken before anything sounds, and also when there is no player. sound_taken_
// remembers that step() owes the return to idle.
void AudioOutput::take_sound() {
    parts_.idle = false;
    sound_taken_ = true;
}

// Needs a player. While the output is disabled nothing is queued, yet the call succeeds and counts
// as a play, so senders see no error.
Result<> AudioOutput::play(const PlayPcm16& clip) {
    if (player_->is_resting())
        reopen("[AUDIO] Reinitialized after idle period", "[AUDIO] Failed to reinit after idle");
    if (parts_.enabled) TRY(player_->play_pcm16(clip.pcm, clip.sample_rate, clip.interrupt));
    played_at_ = now_;
    quiet_since_.reset();
    return {};
}

void AudioOutput::on(PlayPcm16 play) { on(PlayPcm16Acked{std::move(play), {}}); }

// Plays a clip and answers whether it sounds. A long clip is answered by a check 50 ms later,
// because a stale stream can accept data and stay silent. Failures and short clips are answered at
// once. Only one clip at a time waits for its check.
void AudioOutput::on(PlayPcm16Acked clip) {
    constexpr std::size_t smallest_checked = 9'600;  // bytes; a shorter clip is over before its check
    const std::size_t bytes = clip.play.pcm->size();
    take_sound();
    if (!player_) {
        audio_log.info("Discarding PCM16 chunk ({} bytes) - player not initialized", bytes);
        clip.played.send(false);
        return;
    }
    if (check_ && !player_->is_alive()) run_check();  // now, or this clip would take that one's place
    // The quiet time is over in any case; the stream is opened anew only if it lasted 30 seconds
    // or more.
    if (const auto since = std::exchange(quiet_since_, {}); since && now_ - *since >= long_quiet) {
        audio_log.info("[AUDIO] Proactive reinit after {}s idle", whole_seconds(now_ - *since));
        reopen("[AUDIO] Reinitialized after idle period", "[AUDIO] Failed to reinit after idle");
    }
    // Clips to be repeated are noted in wanted_ before they play, so that a later Stop can find
    // them. Any other clip counts as the urgent line that has cut something off, and
    // say_cut_again() need not wait for it any longer.
    if (clip.play.again_if_cut) {
        wanted_.push_back(clip.play);
        cut_off_.reset();  // he has asked for something else
    } else if (cut_off_) {
        cut_off_->is_line_heard = true;
    }
    const Result<> queued = play(clip.play);
    if (queued)
        audio_log.info("PCM16 chunk queued ({} bytes, {}Hz, interrupt={})", bytes, clip.play.sample_rate,
                       clip.play.interrupt);
    else
        audio_log.warning("Failed to queue PCM16 chunk: {}", queued.error().text);
    if (!queued || bytes < smallest_checked) {
        clip.played.send(queued.has_value());
        return;
    }
    // The older clip was found alive above, or its check would have been run there, so it can be
    // answered with true before the new one takes its place.
    if (check_) check_->clip.played.send(true);
    check_ = {std::move(clip), now_ + 50ms};
}

void AudioOutput::on(const CommentaryTurn& turn) {
    // The exchange sets the flag and reads it in one step, so sender and player cannot both win. A
    // discarded turn gets no reply from here and does not touch the idle state.
    if (turn.abandoned->exchange(true))
        return audio_log.info("[COMMENTARY] Discarding a line its sender already abandoned");
    take_sound();
    audio_log.info("[COMMENTARY] audio turn: speaker={} voice={} bytes={}",
                   turn.speaker == CommentaryTurn::Speaker::lead ? "Lead" : "Analyst",
                   turn.voice ? fmt::format("Some(\"{}\")", *turn.voice) : "None", turn.play.pcm->size());
    // Answers as soon as the turn is queued, without the later check that other clips get. Unlike
    // play(), it reports a disabled output as a failure.
    turn.reply.send([&]() -> Result<> {
        if (!player_) return fail("Commentary audio device is unavailable");
        if (!parts_.enabled) return fail("Commentary audio output is disabled");
        const Result<> queued = play(turn.play);
        if (!queued) return fail("Commentary audio playback failed: {}", queued.error().text);
        return {};
    }());
}

void AudioOutput::on(Stop command) {
    // Drops the waiting clip along with its sender, so it is neither answered nor sent again after
    // the stop.
    check_.reset();
    if (!player_) return;
    // Must come before stop(), as the player is asked what it still has to play. A stop for any
    // other reason also gives up what was waiting to be repeated.
    command.makes_room ? keep_what_is_cut() : cut_off_.reset();
    player_->stop();
}

void AudioOutput::keep_what_is_cut() {
    // Clips that have been played out are dropped. If none is left, an earlier cut_off_ stays as
    // it was, so a second urgent line does not lose it.
    std::erase_if(wanted_, [&](const PlayPcm16& clip) { return !player_->has_to_play(clip.pcm); });
    if (!wanted_.empty()) cut_off_ = {std::exchange(wanted_, {}), now_};
}

// The line that has cut it off may still be in the making. What it answers is soon out of date.
void AudioOutput::say_cut_again() {
    constexpr auto making = 3s, news = 15s;
    // Waits for idle, and until the urgent line has been heard or three seconds have passed
    // without it. A line cut at 10 s is said again if all is quiet at 18 s, but dropped at 26 s.
    if (!cut_off_ || !parts_.idle || (!cut_off_->is_line_heard && now_ - cut_off_->at < making)) return;
    // Taken out first: on() resets cut_off_ for such clips, which would destroy the list while the
    // loop goes through it.
    const CutOff cut = *std::exchange(cut_off_, {});
    if (now_ - cut.at > news) return;
    audio_log.info("Saying again what a more urgent line has cut off");
    for (const PlayPcm16& clip : cut.clips) on(clip);
}

void AudioOutput::on(SetVolume command) {
    parts_.volume = command.volume;
    if (player_) player_->set_volume(command.volume);
}

// Changes only the flag, which play() reads for the next clip; the player is not told.
void AudioOutput::on(SetEnabled command) {
    parts_.enabled = command.enabled;
    if (player_) audio_log.info("Voice coaching {}", command.enabled ? "enabled" : "disabled");
}

void AudioOutput::on(const UpdateVoice& command) {
    // Without a player the voice is stored unchecked. start_player() tries its folder later and
    // only warns if that fails.
    if (!player_) {
        parts_.voice = command.voice;
        return audio_log.info("Cannot update voice ID - player not initialized");
    }
    if (command.voice != parts_.voice) {
        audio_log.info("Updating voice ID: {} -> {}", parts_.voice, command.voice);
        // The new voice is taken over only once its folder exists; otherwise the old one stays in
        // use.
        if (const auto made = make_voice_folder(parts_.cache_root, command.voice); !made)
            return audio_log.warning(
                "Failed to update voice ID: Failed to create cache directory for new voice: {}",
                made.error().text);
        parts_.voice = command.voice;
    }
    audio_log.info("Voice ID updated: {}", parts_.voice);
}

void AudioOutput::on(const SwitchDevice& command) {
    // Stored first, because start_player() and reopen() read it from here. It stays the chosen
    // device even if opening it fails.
    parts_.device = command.device;
    if (!player_) return start_player();
    reopen("Audio output switched to device: " + named_device(command.device).value_or("default"),
           "Failed to switch audio device");
}

// ---- in between -------------------------------------------------------------------------------------------

void AudioOutput::step(Instant now) {
    now_ = now;
    // Comes before the test for sound, as the check may send the clip again and so make the player
    // busy.
    if (check_ && now >= check_->due) run_check();
    if (check_ || (player_ && player_->is_busy())) {
        if (sound_taken_)
            parts_.idle = false;  // a line that was withdrawn meanwhile knew nothing of this sound
        quiet_since_.reset();
    } else {
        // Idle is raised once after each sound, not at each step. This has to come before
        // say_cut_again(), which does nothing unless idle is set.
        if (std::exchange(sound_taken_, false)) parts_.idle = true;
        // All has been played out, so a later Stop has nothing of it to keep.
        wanted_.clear();
        say_cut_again();
        if (!quiet_since_) quiet_since_ = now;
        // After the same 30 seconds the player is put to rest; play() opens it anew before the
        // next clip.
        if (player_ && now - *quiet_since_ >= long_quiet) player_->rest();
    }
    // Each second in the first minute if there is a player, else every ten seconds. The minute
    // counts from the start of the thread, not from when a player was found.
    if (now - watched_at_ >= (player_ && now - started_at_ < 60s ? 1s : 10s)) {
        watched_at_ = now;
        player_ ? watch_device() : look_for_output();
    }
}

Instant AudioOutput::next_deadline() const {
    const Instant next = now_ + (sound_taken_ ? 20ms : 200ms);  // the next line waits for the end of this one
    // With a check due in 50 ms and a sound taken, the thread wakes after 20, 40 and 50 ms.
    return check_ ? std::min(next, check_->due) : next;
}

void AudioOutput::run_check() {
    // Emptied before the answer is worked out, so a clip is checked and answered only once.
    const PlayPcm16Acked clip = std::exchange(check_, {})->clip;
    clip.played.send(sounds_or_was_resent(clip.play));
}

bool AudioOutput::sounds_or_was_resent(const PlayPcm16& clip) {
    const std::size_t bytes = clip.pcm->size();
    // Not "is it still busy": on a loaded machine this check may come after the end of a short clip.
    if (player_->is_alive() || !parts_.enabled) {
        // A disabled output is silent on purpose, so its silence is not counted as trouble.
        trouble_.silent_plays = trouble_.reported_plays = 0;
        return true;
    }
    // If the reopening below fails, these counts remain, and watch_device() forces another try.
    ++trouble_.reported_plays;
    audio_log.warning("[AUDIO] Silent play detected ({}/1) - {} bytes swallowed by stale stream",
                      ++trouble_.silent_plays, bytes);
    if (!reopen(fmt::format("[AUDIO] Reinitialized after silent play - resending {} bytes", bytes),
                "[AUDIO] Reinit failed during silent-play recovery"))
        return false;
    // Calls play() directly, not on(), so the second attempt gets no check of its own and a dead
    // device cannot cause endless resending.
    const Result<> resent = play(clip);
    if (!resent) audio_log.warning("[AUDIO] Resend after reinit failed: {}", resent.error().text);
    return resent.has_value();
}

// A headset may be switched on after the program. It is tried in silence first: one that refuses, ten seconds
// later again, would fill the log.
void AudioOutput::look_for_output() {
    platform::AudioSystem& system = parts_.devices.system();
    const auto listed = system.devices(output);
    // The flag blocks further tries after an output opened in silence but the player did not
    // start. It is lifted once no output is listed; a SwitchDevice command tries regardless.
    if (listed.empty()) failed_with_output_ = false;
    if (listed.empty() || failed_with_output_) return;
    auto name = named_device(parts_.device);
    // A chosen device that is not listed is replaced by the default one for this trial.
    if (name && !std::ranges::count(listed, *name, &platform::AudioDeviceInfo::name)) name.reset();
    const platform::AudioFormat format{.rate = clip_rate, .channels = 2, .frames = 512};
    // A refusal here leaves the flag unset, so the trial is repeated at the next look. The result
    // is a temporary that ends with the condition, before start_player() opens the real output.
    if (!system.open_output(name, format, [](std::span<std::int16_t> out) { std::ranges::fill(out, 0); }))
        return;
    start_player();
    if (player_) parts_.devices.list_anew();
    failed_with_output_ = !player_;
}

bool AudioOutput::follow_default_device() {
    const auto name = default_device_name(parts_.devices.system());
    // The name is stored even if there is none. When the default goes from A to nothing and back
    // to A, the return counts as a change and the stream is opened anew. This happens for a device
    // chosen by name too.
    if (std::exchange(default_device_, name) == name || !name) return false;
    audio_log.info("[AUDIO] Default device changed to '{}', reinitializing to refresh stream", *name);
    reopen("[AUDIO] Reinitialized after default-device change (CVX-3021)",
           "[AUDIO] Failed to reinitialize after default-device change");
    return true;
}

void AudioOutput::watch_device() {
    const auto name = named_device(parts_.device);
    // Without a chosen name any listed output will do.
    const bool available =
        std::ranges::any_of(parts_.devices.system().devices(output),
                            [&](const auto& device) { return !name || device.name == name; });
    // Else the page calls a headset gone that is heard again.
    if (std::exchange(was_available_, available) != available) parts_.devices.list_anew();
    // The stream has just been opened anew, so the other reasons for it are left for the next
    // look.
    if (follow_default_device()) return log_health(available);
    if (!available && !trouble_.missing) {
        audio_log.warning("[AUDIO] Output device disconnected (not functional)");
        // Set once, so the warning is not repeated at each look while the device is away.
        trouble_.missing = trouble_.reported_missing = true;
    } else if (available && trouble_.missing) {
        audio_log.info("[AUDIO] Output device reconnected - reinitializing...");
        // Only a successful reopen clears `missing`, so after a failure this branch is taken again
        // at the next look.
        reopen("[AUDIO] Output device recovered and functional",
               "[AUDIO] Failed to reinitialize after reconnect");
    } else if (available && trouble_.silent_plays > 0) {
        audio_log.info("[AUDIO] Device available but {} play failures detected - forcing reinit",
                       trouble_.silent_plays);
        reopen("[AUDIO] Reinitialized after detecting silent play failures",
               "[AUDIO] Failed to reinitialize after play failures");
    }
    log_health(available);
}

void AudioOutput::log_health(bool available) {
    // While the device is missing, the first look is logged and then each thirtieth: about every
    // five minutes at ten-second looks. Silent plays are logged each time.
    if (trouble_.silent_plays > 0 || (trouble_.missing && checks_while_missing_ % 30 == 0))
        audio_log.info("[AUDIO] Device health: available={}, was_missing={}, play_failures={}, last_play={}",
                       available, trouble_.reported_missing, trouble_.reported_plays,
                       played_at_ ? fmt::format("Some({})", whole_seconds(now_ - *played_at_)) : "None");
    else if (!trouble_.missing)
        trouble_.reported_plays = 0;
    checks_while_missing_ = trouble_.missing ? checks_while_missing_ + 1 : 0;
}

std::jthread start_audio_thread(AudioOutputParts parts, Receiver<AudioCommand> receiver) {
    auto shared = std::make_shared<Receiver<AudioCommand>>(std::move(receiver));
    return start_thread("audio-output", [parts = std::move(parts), shared](const std::stop_token& stop) {
        Receiver<AudioCommand> commands = std::move(*shared);  // senders learn at once when this thread ends
        const Clock& clock = parts.clock;
        // Built inside the thread, so the device is opened here and not on the caller's thread.
        AudioOutput audio(parts, clock.now());
        KnownFailures known;
        const auto serve = [&] {
            // Rounded up: 0.4 ms left would otherwise become a wait of 0, and the loop would spin
            // until the deadline.
            const auto wait =
                std::chrono::ceil<std::chrono::milliseconds>(audio.next_deadline() - clock.now());
            if (auto command = commands.receive_for(wait)) audio.handle(std::move(*command), clock.now());
            // Runs after each wait, with or without a command, so a steady flow of commands does
            // not hold up the checks.
            audio.step(clock.now());
        };
        while (!stop.stop_requested() && !commands.ended()) contain("audio-output", serve, &known);
        audio_log.info("Audio command channel closed, exiting audio thread");
    });
}

}
