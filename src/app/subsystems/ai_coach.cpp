/*
 * Wires the way from a held push-to-talk button to an answer. A recognised command reaches obey,
 * which applies a step to the electronics if it carries one, or the answers, which reply through
 * answer_driver. Both answers and short phrases are spoken through tell, which leaves text for the
 * screen when there is no voice engine. The button is watched on its own thread in the coaching
 * edition only, where the models may also be loaded ahead once the windows are there.
 */
#include "app/subsystems/ai_coach.h"

#include "ai_coach/models/install.h"
#include "ai_coach/speech/languages.h"
#include "app/subsystems/driving.h"
#include "app/subsystems/input.h"
#include "app/subsystems/language_model.h"
#include "app/subsystems/setups.h"
#include "app/subsystems/voice.h"
#include "coaching/coaching_warning.h"
#include "coaching/queue/message_queue.h"
#include "setups/conditions.h"
#include "setups/exporter/exporter.h"
#include "voice/announce.h"

namespace app {
namespace {

// Who has no voice, or wants none, reads it over the game.
Result<voice::Clip> tell(const Clock& clock, Coaching& coaching, voice::Voice& voice,
                         const std::string& words) {
    auto spoken = announce(voice, {.text = words, .wait_for_engine = true, .again_if_cut = true});
    // Only a missing engine puts the words on the screen, for ten seconds from now. Other failures
    // are just returned, so each caller decides what they mean.
    if (!spoken && spoken.error().code == voice::no_engine)
        coaching.unspoken_answer.set({words, clock.now() + std::chrono::seconds(10)});
    return spoken;
}

// ... and on the page.
Result<> answer_driver(const AppState& state, Coaching& coaching, voice::Voice& voice,
                       const std::string& answer) {
    const auto spoken = tell(state.clock, coaching, voice, answer);
    if (spoken) return {};
    // A missing engine ends as success here, because tell has already left the text and the page
    // gets it as a warning. Any other failure goes through not_spoken, which decides whether it is
    // an error.
    if (spoken.error().code != voice::no_engine) return voice::not_spoken(spoken.error());
    coaching::coaching_warning.emit(state.emit, {.type = "question_lost", .message = answer});
    return {};
}

// Gathers what an electronics request is judged by. Without a live session there is no moment at
// all; with a session but no frame yet, the lap stays empty and the track counts as dry.
std::optional<ai_coach::ElectronicsRequests::Moment> moment_of(const driving::LiveRows& rows,
                                                               const telemetry::GameConnection& game) {
    const auto session = rows.session.get();
    if (!session) return std::nullopt;
    const auto frame = game.last_frame.get()->frame;
    return {{.session = *session,
             .lap = frame ? std::optional(frame->lap_number) : std::nullopt,
             .now = game.session_seconds,
             .is_wet = frame && setups::setup_conditions_wet(*frame)}};
}

}

// The callbacks bind to the subsystems that needs refers to, not to needs itself, so that struct
// may go once construction is over. Two of them hold this, so the object must stay where it was
// built, as it does in the shared pointer of AppState::start.
AiCoach::AiCoach(AppState& state, const Needs& needs)
    : recogniser(state.folders.data / ai_coach::speech_model_folder, needs.voice.devices, state.emit),
      answers{.sources = {.reader = needs.storage.store->read,
                          .rows = needs.storage.live_rows,
                          .coaching = needs.driving.coaching_state,
                          .last_frame = needs.game.connection.last_frame,
                          .findings = needs.setups.findings,
                          .settings = [&settings = needs.settings] { return settings.get(); },
                          .texts = needs.coaching.texts,
                          .clock = state.clock,
                          .has_setup_to_load =
                              std::bind_front(setups::has_file_to_load, std::cref(needs.setups.in_garage),
                                              std::cref(needs.setups.exporter)),
                          .cold_pressures = std::bind_front(setups::filed_cold_pressures,
                                                            std::cref(needs.setups.exporter))},
              .free_questions = needs.language.free_questions,
              .speak = std::bind_front(answer_driver, std::cref(state), std::ref(needs.coaching),
                                       std::ref(needs.voice.voice))},
      electronics{.store = needs.storage.store->write,
                  .queue = *needs.coaching.queue,
                  .texts = needs.coaching.texts,
                  .moment = std::bind_front(moment_of, std::cref(needs.storage.live_rows),
                                            std::cref(needs.game.connection))},
      push_to_talk(
          {.settings = [&settings = needs.settings] { return settings.get(); },
           .is_held = [&input =
                           needs.input] { return input.buttons.held(settings::ButtonAction::push_to_talk); },
           .recogniser = recogniser,
           .devices = needs.voice.devices,
           .clock = state.clock,
           .pool = state.pool,
           .pages = state.emit,
           .obey = [this](const auto& command) { return obey(command); },
           .answer = [this](const auto& command) { answers.process_voice_command(command); },
           .has_model =
               [&state] { return state.modules.get<ai_coach::ModelInstaller>().speech_info().installed; },
           .say =
               [&clock = state.clock, &coaching = needs.coaching,
                &voice = needs.voice.voice](std::string_view key) {
                   std::string words = coaching.texts.translate(key);
                   // A phrase that was not spoken is no error for push-to-talk: it is logged, and
                   // the words are returned either way.
                   if (const auto spoken = tell(clock, coaching, voice, words); !spoken)
                       log_info("{}", voice::not_spoken(spoken.error()).value().text);
                   return words;
               }}) {
    log_info("ASR model path: {}", (state.folders.data / ai_coach::speech_model_folder).string());
    state.modules.offer(recogniser, answers, electronics);
    auto follow_language = [this, &settings = needs.settings,
                            known = std::string()](const settings::SettingsChange& = {}) mutable {
        const std::string& language = settings.get()->audio.voice_language;
        // The old language is swapped for the new one and compared, so saving some other setting
        // does not set the recogniser's language again.
        if (std::exchange(known, language) != language)
            recogniser.set_language(ai_coach::whisper_language_for(language));
    };
    follow_language();
    // The copy handed over here is made after the first call, so it already knows the current
    // language.
    follows_language = needs.settings.subscribe(follow_language);
    state.progress.reached("AI Coach components initialized");
    if (state.edition != names::Edition::coaching) return;

    monitor =
        start_thread("ptt-monitor", [this](const std::stop_token& stop) { push_to_talk.ptt_monitor(stop); });
    const auto config = needs.settings.get();
    // This snapshot also goes into load_models, so the input device is the one chosen at start,
    // even if the settings change before the load runs.
    if (!config->ai_coach.enabled || !config->ai_coach.auto_start) return;
    const auto load_models = [this, config, &state, &language_model = needs.language.model] {
        if (state.modules.get<ai_coach::ModelInstaller>().speech_info().installed)
            std::ignore = recogniser.run_whisper_load(config->audio.input_device);
        // Runs even when the speech model is not installed or its load fails, since the two models
        // do not depend on each other here.
        language_model.preload(ai_coach::LoadFor::request);
    };
    // The window thread only hands the job over; the loading itself runs on the pool, so it does
    // not hold up the windows.
    state.with_windows.emplace_back(
        [&state, load_models] { state.pool.run("ai-coach-auto-start", load_models); });
}

// Tells whether the command was an electronics order that could be applied. A command of another
// kind may carry a step in and_step: that is applied too, but the result is still false. An order
// without a live session changes nothing and also gives false.
bool AiCoach::obey(const ai_coach::VoiceCommand& command) const {
    const bool is_order = command.kind == ai_coach::VoiceCommand::Kind::electronics;
    const auto step = is_order ? std::optional(command.step) : command.and_step;
    const auto now = step ? electronics.moment() : std::nullopt;
    if (now) electronics.apply_voice_electronics(*step, *now);
    return now && is_order;
}

}
