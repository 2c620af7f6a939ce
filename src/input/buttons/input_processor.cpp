/*
 * Carries button events from the threads that see them to the actions bound to them. `send` queues
 * an event, and the processor thread matches it against the current settings, offers it to a
 * capture and updates `held_`. What fires goes through a second channel to the worker, which calls
 * `carry_out`. A change of settings comes in through the same queue as the events, so held buttons
 * are altered on the processor thread alone, while `held` may ask from elsewhere under the lock.
 */
#include "input/buttons/input_processor.h"

#include "base/record/json.h"
#include "base/threads.h"
#include "input/buttons/log.h"

namespace input {
namespace {

using namespace std::chrono_literals;

constexpr std::size_t queue_room = 1024;
constexpr auto statistics_every = 60s;

// The spans point into `config`, which has to outlive them; `handle` keeps its settings for the
// whole call.
Bindings bindings_of(const settings::Config& config) {
    return {config.ai_coach.action_bindings, config.ui.overlay_hotkeys};
}

void log_hotkeys(const settings::Config& config) {
    input_log.info("[INPUT] Setting {} overlay hotkey(s)", config.ui.overlay_hotkeys.size());
}

// False when they are the same.
bool log_new_bindings(const settings::Config& was, const settings::Config& is) {
    const bool actions = was.ai_coach.action_bindings != is.ai_coach.action_bindings;
    const bool hotkeys = !same_record(was.ui.overlay_hotkeys, is.ui.overlay_hotkeys);
    if (actions) input_log.info("[INPUT] Setting {} action bindings", is.ai_coach.action_bindings.size());
    if (hotkeys) log_hotkeys(is);
    return actions || hotkeys;
}

void log_fired(const Fired& fired) {
    if (const auto* changed = std::get_if<ActionChanged>(&fired))
        input_log.info("[INPUT] Action {} -> {}", name_of(changed->action), changed->held);
    else
        input_log.info("[OVERLAY-HOTKEY] {} pressed -> dispatch",
                       std::get<HotkeyPressed>(fired).overlay_name);
}

}

InputProcessor::InputProcessor(settings::SettingsStore& settings, std::function<void(const Fired&)> carry_out)
    : settings_(settings) {
    log_hotkeys(*settings.get());
    Sender<Fired> worker;
    // Both channels must exist before the threads start, as these read from them at once.
    std::tie(worker, fired_) = make_channel<Fired>();
    std::tie(queue_, inbox_) = make_channel<Message>();
    worker_ = start_thread("input-actions", [this, carry_out = std::move(carry_out)](const std::stop_token&) {
        while (const auto fired = fired_.receive()) contain("bound action", [&] { carry_out(*fired); });
    });
    thread_ = start_thread("input-processor",
                           [this, worker = std::move(worker)](const std::stop_token&) { run(worker); });
    following_settings_ =
        settings.subscribe([this, known = settings.get()](const settings::SettingsChange&) mutable {
            // `known` moves on with every change, also one that leaves the bindings alone, so each
            // comparison is with the settings just before.
            const auto was = std::exchange(known, settings_.get());
            if (log_new_bindings(*was, *known)) queue_.send(BindingsChanged());
        });
}

void InputProcessor::send(ButtonEvent event) {
    const bool is_key = std::holds_alternative<settings::KeyboardButton>(event.button);
    keys_sent_ += is_key;
    // Never a release: something would stay held.
    if (event.pressed && queued_ >= queue_room) {
        keys_dropped_ += is_key;
        return;
    }
    // Counted before it is queued: the other way round, `handle` could subtract first and wrap the
    // unsigned count.
    ++queued_;
    queue_.send(std::move(event));
}

void InputProcessor::run(const Sender<Fired>& worker) {
    input_log.info("Input processor thread started");
    const SystemClock clock;
    Instant statistics_due = clock.now() + statistics_every;
    while (!inbox_.ended()) {
        // Rounded up: with 0.4 ms left it waits 1 ms, where 0 ms would have the loop spin until
        // the time has come.
        const auto patience = std::chrono::ceil<std::chrono::milliseconds>(statistics_due - clock.now());
        if (const auto message = inbox_.receive_for(patience)) {
            for (Fired& fired : handle(*message)) {
                log_fired(fired);
                worker.send(std::move(fired));
            }
        }
        if (clock.now() < statistics_due) continue;
        // Reckoned from now, so a long delay is followed by one report and not by several in a
        // row.
        statistics_due = clock.now() + statistics_every;
        input_log.info(
            "[INPUT-KEY] {} events drained this session, {} key presses, {} distinct keys, {} hook calls, {} "
            "hook drops",
            events_, key_presses_, seen_keys_.count(), keys_sent_.load(), keys_dropped_.load());
    }
    input_log.info("Input processor thread stopped");
}

std::vector<Fired> InputProcessor::handle(const Message& message) {
    const auto config = settings_.get();
    const Bindings bindings = bindings_of(*config);
    const auto* event = std::get_if<ButtonEvent>(&message);
    // The message brings no bindings along; those just read from the settings count.
    if (!event) return held_.lock()->let_go_of_unbound(bindings);
    --queued_;
    // Before the capture, so that captured presses are in the statistics too.
    count(*event, bindings);
    // A release passes a capture by: it may end what was held before.
    if (event->pressed && capture.take(event->button)) return {};
    if (!event->pressed) capture.let_go(event->button);
    return held_.lock()->on(*event, bindings);
}

void InputProcessor::count(const ButtonEvent& event, const Bindings& bindings) {
    ++events_;
    const auto* key = std::get_if<settings::KeyboardButton>(&event.button);
    if (!key || !event.pressed) return;
    ++key_presses_;
    // Codes 256 apart share a place: 321 falls on 65.
    const std::size_t code = key->key_code % seen_keys_.size();
    seen_keys_[code] = true;
    // An unbound key is not marked, so it is still reported once it has been bound and pressed.
    if (reported_keys_[code] || !bindings.use(event.button)) return;
    reported_keys_[code] = true;
    input_log.info("[INPUT-KEY] first press of bound key {} ({})", key->key_name, key->key_code);
}

}
