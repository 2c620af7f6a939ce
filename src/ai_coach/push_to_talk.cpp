/*
 * Turns a held button into a spoken question and its answer. ptt_monitor() looks at the button
 * about every 50 ms; look() debounces it, and press() and release() begin and end the recording.
 * The recording then goes through in_order_ to answer(), while notes, free-form answers and the
 * loading of the model run in the pool. is_recording_ ties the two ends together: after a press
 * that started no capture, the release does nothing.
 */
#include "ai_coach/push_to_talk.h"

#include "coaching/coaching_warning.h"
#include "settings/settings.h"

#include <utility>

namespace ai_coach {

using namespace std::chrono_literals;

// A change counts once it has lasted for `steady`, measured from the first look that saw it. One
// look that finds the old state again cancels it, and the next change waits the full time.
DebouncedButton::Edge DebouncedButton::step(bool is_down, Instant now) {
    if (is_down == confirmed_) {
        if (std::exchange(pending_since_, std::nullopt)) log_info("PTT state change canceled (bounce)");
        return Edge::none;
    }
    if (!pending_since_) {
        pending_since_ = now;
        log_info("PTT state change detected (debouncing): {} -> {}", confirmed_, is_down);
    }
    if (now - *pending_since_ < steady) return Edge::none;
    confirmed_ = is_down;
    pending_since_.reset();
    log_info("PTT state confirmed after debounce: {}", confirmed_);
    return confirmed_ ? Edge::pressed : Edge::released;
}

// A yes holds for 60 seconds and for the same name only. A no is not kept: the next press asks
// again, so a device that has returned is noticed at once.
bool MicrophoneCheck::is_available(const std::string& name, Instant now, const std::function<bool()>& ask) {
    if (available_ && name == name_ && checked_at_ && now - *checked_at_ < 60s) return true;
    name_ = name;
    checked_at_ = now;
    if (const bool is_there = ask(); is_there != std::exchange(available_, is_there))
        log_info("PTT: input device '{}' is now {}", name,
                 is_there ? "available" : "unavailable - presses ignored until it returns");
    return available_;
}

void PushToTalk::ptt_monitor(const std::stop_token& stop) {
    log_info("PTT monitoring thread started (debounce: {}ms)", DebouncedButton::steady.count());
    KnownFailures known;
    do {
        contain(
            "ptt-monitor", [&] { look(stop); }, &known);
    } while (sleep_unless_stopped(stop, 50ms));
}

void PushToTalk::look(const std::stop_token& stop) {
    const bool was_on = std::exchange(is_on_, parts_.settings()->ai_coach.enabled);
    if (is_on_ && !was_on) button_ = {};
    if (was_on && !is_on_) {
        // Makes the release that follows do nothing, so that no question comes from a capture that
        // was cut off.
        is_recording_ = false;
        parts_.recogniser.close_microphone();
    }
    // The button is followed while switched off too, so that a press can be answered with the
    // reason why it is lost.
    const auto edge = button_.step(parts_.is_held(), parts_.clock.now());
    if (edge == DebouncedButton::Edge::pressed) is_on_ ? press() : tell_that_it_is_lost("ptt.switched_off");
    if (edge == DebouncedButton::Edge::released && std::exchange(is_recording_, false)) release(stop);
    // Who speaks as he presses is heard from his first word.
    parts_.recogniser.listen_ahead(is_on_ && button_.may_be_pressed());
}

void PushToTalk::press() {
    const std::string device = parts_.settings()->audio.input_device;
    const auto is_there = [&] { return find_microphone(parts_.devices, device).has_value(); };
    if (!microphone_.is_available(device, parts_.clock.now(), is_there))
        return tell_that_it_is_lost("ptt.no_microphone");
    log_info("PTT pressed - starting voice recognition");

    const RecogniserStatus model = parts_.recogniser.status();
    // The second flag covers the time between queueing a load and the recogniser's own report that
    // it is loading.
    if (model.loading || whisper_load_in_progress_) {
        log_info("PTT pressed but Whisper model still loading - please wait");
        return tell_that_it_is_lost("ptt.loading");
    }
    // This press is lost either way, but if the model is on the disk, it starts the load for a
    // later one.
    if (!model.loaded) {
        if (!parts_.has_model()) return tell_that_it_is_lost("ptt.no_model");
        tell_that_it_is_lost("ptt.loading");
        return load_on_demand(device);
    }
    log_info("PTT: Using input device: {}", device);
    const Result<> started = parts_.recogniser.start_listening(device);
    is_recording_ = started.has_value();
    if (started) return log_info("PTT: Voice capture started successfully");
    log_error("PTT: Failed to start voice listening: {}", started.error().text);
    // The device was thought to be there and still did not start, so the remembered yes must not
    // stand for the rest of its 60 seconds.
    microphone_.forget();
    tell_that_it_is_lost("ptt.no_microphone");
}

// Aloud, since the window lies behind the game, and in the same words there.
void PushToTalk::tell_that_it_is_lost(std::string_view why) {
    if (why == "ptt.loading") whisper_not_ready.emit(parts_.pages);
    // The job keeps `why` as a view and runs later, so callers have to pass a literal or something
    // that lives as long.
    parts_.pool.run("ptt-note", [this, why] {
        coaching::coaching_warning.emit(parts_.pages, {.type = "question_lost", .message = parts_.say(why)});
    });
}

void PushToTalk::load_on_demand(const std::string& device) {
    log_info("PTT pressed but Whisper model not loaded - starting load now (takes 10-30s)");
    // Set before the job is queued, so that the next press cannot queue a second load.
    whisper_load_in_progress_ = true;
    parts_.pool.run("ptt-whisper-load", [this, device] {
        const auto loaded = parts_.recogniser.run_whisper_load(device);
        // Cleared after a failure as well, so that a later press can try again.
        whisper_load_in_progress_ = false;
        if (loaded) return;
        log_error("CVX-3371: PTT-triggered Whisper load failed: {}", loaded.error().text);
        parts_.say("ptt.not_loaded");  // the pages have heard it from the recogniser
    });
}

void PushToTalk::release(const std::stop_token& stop) {
    log_info("PTT released - stopping voice recognition");
    sleep_unless_stopped(stop, 150ms);  // drivers let go within their last word
    // stop_capture() runs here, while the job is being made, and not when its turn comes: the
    // capture has ended before the next press is looked at.
    in_order_.run("ptt-question", [this, question = parts_.recogniser.stop_capture()]() mutable {
        answer(std::move(question));
    });
}

void PushToTalk::answer(Recording question) {
    const auto heard = parts_.recogniser.understand(std::move(question));
    if (!heard) return log_error("Failed to stop voice listening from PTT: {}", heard.error().text);
    // Who says nothing may have thought better of it. Who isn't heard asks again.
    const bool is_unheard = heard->is_muted || (heard->is_wordless && was_wordless_);
    // The first wordless question passes without a note and is remembered. A second in a row gets
    // the note and clears the memory, so a third passes quietly again.
    was_wordless_ = heard->is_wordless && !is_unheard;
    if (is_unheard) tell_that_it_is_lost("ptt.silence");
    if (!heard->command) return log_info("No voice command recognized");
    log_info("Voice command recognized from PTT: {}", heard->command->log_label());
    // Refers into `heard`, which ends with this function; the job in the pool therefore takes a
    // copy.
    const VoiceCommand& command = *heard->command;
    if (parts_.obey(command)) return;
    if (command.kind != VoiceCommand::Kind::free_form) return parts_.answer(command);
    // The language model may take its time, and he may have asked something quick since.
    parts_.pool.run("ptt-answer", [answer = parts_.answer, command] { answer(command); });
}

void PushToTalk::wait_until_answered() {
    // in_order_ comes first, because answer() may still put jobs into the pool. The other way
    // round, such a job could be missed.
    in_order_.wait_until_idle();
    parts_.pool.wait_until_idle();
}

}
