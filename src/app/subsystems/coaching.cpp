/*
 * Builds the coaching texts, the message queue and the writer that stores its tips. The texts
 * follow the driver's language and units from the settings, and the queue sends tips down a
 * channel whose other end the writer reads on its own thread.
 */
#include "app/subsystems/coaching.h"

#include "coaching/queue/message_queue.h"
#include "coaching/tips_writer.h"

#include <random>

namespace app {

Coaching::Coaching(AppState& state, settings::SettingsStore& settings, Storage& storage)
    : texts(std::random_device()()),
      log(state.logs.coaching ? std::make_unique<coaching::CoachingLog>(*state.logs.coaching, state.clock)
                              : std::make_unique<coaching::CoachingLog>()) {
    const auto follow_driver = [this, &settings] {
        const auto wanted = settings.get();
        texts.set_language(wanted->audio.voice_language);
        texts.set_imperial(wanted->ui.units == settings::DisplayUnits::imperial);
    };
    // Sets language and units before the queue is built on these texts; the subscription covers
    // later changes.
    follow_driver();
    follows_driver = settings.subscribe([=](const settings::SettingsChange&) { follow_driver(); });
    auto [tips, written] = make_channel<coaching::TipEvent>();
    queue =
        std::make_shared<Guarded<coaching::MessageQueue>>(std::in_place, texts, *log, voice, std::move(tips));
    queue->lock()->segment_loop.chance.seed(std::random_device()());
    const auto session = [&rows = storage.live_rows] {
        // Falls back to the last session, so that a tip that arrives after a session has ended
        // still finds one.
        const auto current = rows.session.get();
        return current ? current : rows.last_session.get();
    };
    tips_writer = coaching::start_tips_writer(
        std::move(written), coaching::TipsWriter(storage.store->write, session, state.emit));
    state.modules.offer(texts, *queue);
}

}
