/*
 * The loop's tick and one worker thread share the work. step asks calls for the next item, takes a
 * turn for it and posts a task; work receives it, speak runs the exchange, and finish puts the
 * status back to waiting and reports the end to calls. Loading and unloading the model run on the
 * pool, one at a time. A turn that has been cut no longer changes the shared atomics, which is how
 * late results are kept from a newer show or line. status_ is the gate between the threads: a task
 * begins only from waiting.
 */
#include "broadcast/commentary/booth.h"

#include "settings/settings_store.h"

#include <algorithm>

namespace commentary {
namespace {

using std::chrono::milliseconds;
using Error = CommentaryErrorKind;

// A voice failure counts as an error only while the turn is current. Once the turn has been cut,
// the missing sound is the expected outcome and is merely logged.
std::optional<Error> error_of(const TurnOutcome& lead, const Turn& turn) {
    using enum TurnOutcome::Status;
    switch (lead.status) {
        case spoken: return std::nullopt;
        case no_line:
            booth_log.warning("[COMMENTARY] lead generation failed: {}", lead.text);
            return Error::generation_failed;
        case voice_failed:
            if (turn.is_current()) {
                booth_log.warning("[COMMENTARY] lead voice failed: {}", lead.text);
                return Error::voice_failed;
            }
            booth_log.info("[COMMENTARY] lead turn superseded before it played: {}", lead.text);
            return std::nullopt;
        case skipped: booth_log.info("[COMMENTARY] lead turn skipped: {}", lead.text); return std::nullopt;
    }
    return std::nullopt;
}

}

// The configured voice is taken if it differs from the lead's. Otherwise the first in the list
// that shares no digit with the lead wins: beside "M12", M1 and M2 drop out and M3 is taken.
std::string analyst_voice(const settings::CommentaryConfig& config) {
    constexpr std::array<std::string_view, 15> voices{"M1",  "M2",  "M3",  "M4",  "M5",  "M12", "M13", "M14",
                                                      "M15", "M23", "M24", "M25", "M34", "M35", "M45"};
    if (config.analyst_voice != config.voice) return config.analyst_voice;
    const auto sounds_different = [&](std::string_view voice) {
        return voice != config.voice && config.voice.find_first_of(voice.substr(1)) == std::string::npos;
    };
    const auto found = std::ranges::find_if(voices, sounds_different);
    if (found != voices.end()) return std::string(*found);
    // Reached only if the lead's name contains all the digits 1 to 5. The list holds different
    // names, so one of them always differs and the result may be dereferenced.
    return std::string(*std::ranges::find_if(voices, [&](auto voice) { return voice != config.voice; }));
}

// transcript and calls are declared before parts_, so they are built first and read the parameter
// while it is still whole. Whatever is declared after parts_ has to read the member, as the
// parameter has been moved from by then.
Booth::Booth(Parts parts, Pools lines, ColourLineChecks checks, std::uint64_t seed)
    : transcript(parts.clock),
      calls(seed, parts.replay_requests),
      parts_(std::move(parts)),
      lines_(std::move(lines)),
      checks_(std::move(checks)),
      seed_(seed),
      air_{.clock = parts_.clock,
           .transcript = transcript,
           .audio = parts_.voice.parts.audio,
           .synthesize = [this](const voice::Announcement& line) { return make_speech(parts_.voice, line); }},
      shows_(parts_.clock),
      turns_(parts_.clock),
      speaks_aloud_(parts_.settings.get()->commentary.speak_aloud),
      memory_{.picker = LinePicker(lines_, seed)} {}

// Its thread waits no longer for the end of a line.
Booth::~Booth() {
    // thread_ is declared last and so destroyed first: it is asked to stop and joined while the
    // members it uses still exist.
    shows_.cut([] {});
    turns_.cut([] {});
}

// ---- on and off air ---------------------------------------------------------------------------------------

void Booth::go_live() {
    go_off_air();
    if (!thread_.joinable())
        thread_ = start_thread("commentary-booth", [this](const std::stop_token& stop) {
            // The timeout lets the thread notice a stop request even when no task arrives.
            while (!stop.stop_requested())
                if (const auto task = tasks_.second.receive_for(milliseconds(200))) work(*task);
        });
    // Taken after go_off_air has cut the earlier shows. Status and live_ are set before the load
    // is posted, or a quick load's result could be overwritten by loading_model.
    const Turn show = shows_.take();
    status_ = CommentaryStatus::loading_model;
    live_ = true;
    parts_.pool.run("commentary-model", [this, show] { load_model(show); });
}

void Booth::go_off_air() {
    shows_.cut([] {});
    turns_.cut([&] {
        live_ = false;
        status_ = CommentaryStatus::idle;
        last_error_ = std::nullopt;
        // The next task carries the new number, and work then starts with an empty memory.
        ++session_;
        stop_sound();
    });
    calls.reset();
    parts_.pool.run("commentary-model", [this] { unload_model(); });
}

// Who switches it off is about to speak himself.
void Booth::speak_aloud(bool yes) {
    // Only the change from on to off silences a line. Switching on takes effect with the next
    // task, as work reads the flag once for each exchange.
    const bool falls_silent = speaks_aloud_.exchange(yes) && !yes;
    if (!falls_silent || !live_) return;  // off air the sound is somebody else's
    turns_.cut([&] {
        // work turns a task away unless the status is waiting, so a cut line must not leave it at
        // speaking.
        if (status_ == CommentaryStatus::speaking) status_ = CommentaryStatus::waiting;
        stop_sound();
    });
}

void Booth::stop_sound() {
    interruptible_ = false;
    air_.until = Instant{};
    air_.audio.send(voice::Stop{});
}

void Booth::unload_model() {
    const std::lock_guard one_at_a_time(loading_);
    // This runs later, on the pool. If the booth has gone live again in the meantime, the model
    // belongs to the new show and stays.
    if (!live_) parts_.model.unload();
}

// Two loaded models may be more than the graphics card holds: the old one goes first.
void Booth::load_model(const Turn& show) {
    const std::lock_guard one_at_a_time(loading_);
    parts_.model.unload();
    if (!show.is_current()) return;
    Result<> loaded;
    // A throw leaves loaded as it was constructed, so success needs both checks below.
    const auto thrown = contain("commentary-model", [&] { loaded = parts_.model.load(); });
    if (loaded && !thrown) {
        // The show may have ended while the model was loading. Then nobody waits for it and it is
        // unloaded again.
        if (!show.if_current([&] { status_ = CommentaryStatus::waiting; })) parts_.model.unload();
        return;
    }
    if (thrown)
        booth_log.warning("[COMMENTARY] model load task failed: {}", *thrown);
    else
        booth_log.warning("[COMMENTARY] model load failed: {}", loaded.error().text);
    show.if_current([&] {
        last_error_ = thrown ? Error::model_load_task_failed : Error::model_load_failed;
        status_ = CommentaryStatus::error;
        live_ = false;
    });
}

// ---- the loop's tick --------------------------------------------------------------------------------------

bool Booth::may_start() const {
    const CommentaryStatus now = status_;
    // Speaking counts too, so that calls can put something more urgent in place of a line that may
    // be interrupted.
    return (now == CommentaryStatus::waiting || now == CommentaryStatus::speaking) && parts_.model.is_free();
}

// A new session also clears the last error and, through session_, the memory. For a replay the
// sound on air is left to run out and only closed to further interruption; the other cuts stop it.
void Booth::cut_short(const Turns::Floor& floor, CallsStep::Cut why) {
    using enum CallsStep::Cut;
    if (why == none) return;
    Turns::cut(floor, [&] {
        if (status_ == CommentaryStatus::speaking) status_ = CommentaryStatus::waiting;
        if (why == new_session) {
            ++session_;
            last_error_ = std::nullopt;
        }
        if (why == replay)
            interruptible_ = false;
        else
            stop_sound();
    });
}

void Booth::step(const RaceFacts& facts) {
    // The floor is held over the decision, the cut and the new turn, so that no line starts
    // between them.
    const Turns::Floor floor = turns_.try_hold();
    if (!floor) return;  // a line is just going on air: the next tick finds the same
    CallsStep next =
        calls.step(facts, {.live = live_, .may_start = may_start(), .interruptible = interruptible_});
    cut_short(floor, next.cut);
    if (!next.item) return;
    const auto* replay = std::get_if<Replay>(&*next.item);
    const Turn turn = turns_.take(floor, replay ? replay->deadline : std::nullopt);
    // session_ is read after cut_short, which may have raised it, so the first task of a new
    // session already carries its number.
    tasks_.first.send({*std::move(next.item), turn, next.turn, session_});
}

// ---- the booth's thread -----------------------------------------------------------------------------------

void Booth::work(const Task& task) {
    bool begins = false;  // not when the booth went off air, and live again, in the middle of the tick
    task.turn.if_current([&] {
        begins = status_ == CommentaryStatus::waiting;
        if (begins) status_ = CommentaryStatus::speaking;
    });
    // A task turned away is reported as done, too, so that calls does not go on waiting for it.
    if (!begins) return calls.turn_done(task.call, {});
    // session_of_memory_ begins at 0 and going live raises session_ to at least 1, so the first
    // task always builds a fresh memory, its picker seeded with seed_ + 1 or more.
    if (std::exchange(session_of_memory_, task.session) != task.session)
        memory_ = {.picker = LinePicker(lines_, seed_ + task.session)};

    // Read once, so that the output chosen and the error reported below agree even if the switch
    // is thrown during the exchange. Wanted but not ready means that the line is only written.
    const bool wants_voice = speaks_aloud_;
    const bool aloud = wants_voice && parts_.voice.status().state == voice::VoiceStatus::State::ready;
    ExchangeResult result;
    if (const auto thrown = contain("commentary-booth", [&] { result = speak(task, wants_voice, aloud); })) {
        booth_log.warning("[COMMENTARY] task failed: {}", *thrown);
        return finish(task, Error::task_failed, {});
    }
    booth_log.info(
        "[COMMENTARY] booth exchange: generation={}ms delivery={}ms added_analyst_delivery={}ms "
        "analyst_error={}",
        result.generation.count(), result.delivery.count(), result.analyst_delivery.count(),
        result.analyst_error ? name_of(*result.analyst_error) : "none");
    // The lead's error goes before the analyst's, and a missing voice is reported only if nothing
    // else failed.
    auto error = error_of(result.lead, task.turn);
    if (!error) error = result.analyst_error;
    if (!error && wants_voice && !aloud) error = Error::voice_unavailable;
    finish(task, error, result);
}

ExchangeResult Booth::speak(const Task& task, bool wants_voice, bool aloud) {
    const auto config = parts_.settings.get();
    WrittenOutput written(task.turn, transcript);
    SpokenOutput spoken(air_, task.turn, {config->commentary.voice, analyst_voice(config->commentary)});
    const FieldLooks looks = calls.looks();
    // Tied to the turn, so that an old exchange cannot open or close the line that follows it. The
    // result tells whether the turn is still current.
    const auto may_be_cut = [&](bool yes) { return task.turn.if_current([&] { interruptible_ = yes; }); };
    const ColourWriter writer{.checks = checks_,
                              .briefings = parts_.briefings,
                              .generate = parts_.model.generate,
                              .pool = parts_.pool,
                              .clock = parts_.clock};

    Exchange exchange{.memory = memory_,
                      .output = aloud ? static_cast<BoothOutput&>(spoken) : written,
                      .clock = parts_.clock,
                      .knows = {looks, parts_.briefings, config->commentary.car_naming, config->ui.units},
                      .banter = config->commentary.banter,
                      .analyst_can_speak = aloud || !wants_voice};
    exchange.finisher_called = [&](std::uint16_t car, std::uint16_t position) {
        calls.finisher_called(task.call, car, position);
    };
    exchange.newest_looks = [&] { return calls.looks(); };
    exchange.may_continue = [&](bool is_last_word) {
        // With a call waiting, the exchange ends here and interruptible_ stays as it was.
        // Otherwise only the last word is opened to interruption.
        return calls.queue_is_empty() && may_be_cut(is_last_word);
    };
    exchange.colour_line = [&](const Discussion& talk) {
        may_be_cut(true);  // nothing is on air yet, and beside a game the model may need half a minute
        Result<std::string> line = writer.colour_line(talk, task.turn);
        may_be_cut(false);
        return line;
    };
    return exchange.run(task.item);
}

void Booth::finish(const Task& task, std::optional<Error> error, const ExchangeResult& result) {
    // The game has gone back to the race before the line was over.
    const bool is_late = task.turn.is_late();
    // False if the turn was cut before: then the status and error set by whoever cut it stand.
    const bool was_mine = task.turn.finish([&] {
        interruptible_ = false;
        last_error_ = is_late ? Error::timeout : error;
        status_ = CommentaryStatus::waiting;
    });
    if (was_mine && is_late) turns_.cut([&] { stop_sound(); });
    calls.turn_done(task.call, result.lasted(), result.was_silent());
}

}
