#pragma once
#include "base/text.h"
#include "driving/step_in_store.h"
#include "loop/telemetry_loop.h"

#include <map>

// The road of a frame as the program lays it, from a reader through the loop, the driving step, the store and
// the queue to a voice that takes its time. The other threads are done before each tick, so every run is the
// same.
struct CoachedDrive : StepInStore {
    static constexpr double tick_s = 0.033;

    struct Heard {
        std::string text, category, corner, evidence;
        std::int32_t lap = 0;  // the game's number
        float distance = 0;    // where it began
        double time = 0;       // of the game's frame

        // "loop.action.brake_later"; empty for a line of somebody else
        [[nodiscard]] std::string cause() const {
            const std::size_t from = evidence.find("cause=");
            return from == std::string::npos ? ""
                                             : evidence.substr(from + 6, evidence.find(' ', from) - from - 6);
        }
        [[nodiscard]] bool is(std::string_view kind) const { return category.starts_with(kind); }
    };
    std::vector<Heard> heard;
    std::map<std::string, int> unheard;  // lines of the corner coach, by kind and reason
    struct Fate {
        int heard = 0;
        std::map<std::string, int> refused;  // by reason
    };
    std::map<std::string, Fate> fates;  // of all lines, by their text's key
    telemetry::GameConnection connection;
    // Around the loop's own work: a benchmark measures it.
    std::function<void(loop::TelemetryLoop&)> run_loop = &loop::TelemetryLoop::tick;

    using MoreSteps = std::function<loop::Steps(CoachedDrive&)>;
    explicit CoachedDrive(tracks::SectionData sections = {}, MoreSteps more = {},
                          const std::filesystem::path& left_behind = {})
        : StepInStore(std::move(sections), driving::analysis_table(), left_behind),
          more_steps_(std::move(more)) {
        config->audio.voice_pack = "F2";
    }

    void connect(telemetry::ActiveReader reader) {
        config->telemetry.selected_game = names::game(reader.game).id;
        *connection.reader.lock() = std::move(reader);
        step.connected(clock.now());
    }
    // As when the driver leaves the game; the next one is there before the loop would look for it.
    void disconnect() {
        if (!step.finish_session()) std::abort();
        connection.reader.lock()->reset();
        constexpr double parting_words_s = 20;
        for (double passed = 0; passed < parting_words_s; passed += tick_s) tick();
        clock.advance(std::chrono::minutes(1));
    }

    void tick(std::chrono::milliseconds passed = std::chrono::milliseconds(33)) {
        clock.advance(passed);
        if (silent_at_ && clock.now() >= *silent_at_) {
            silent_at_.reset();
            voice.idle = true;
        }
        run_loop(loop_);
        for (const auto& job : std::exchange(voice_at_work_, std::exchange(voice_jobs_, {}))) job();
        wait_for_other_threads();
        while (const auto event = tips.second.try_receive())
            std::visit([&](const auto& tip) { note(tip); }, *event);
    }

private:
    loop::Steps steps() {
        loop::Steps steps = more_steps_ ? more_steps_(*this) : loop::Steps();
        steps.state_of_mind = step.state_of_mind_step();
        steps.driving = step.step();
        return steps;
    }
    static Result<coaching::Sound> sound_of(const std::string& text) {
        constexpr std::size_t bytes_per_second = 176'400, characters_per_second = 14;
        return std::make_shared<const std::string>(
            bytes_per_second / 2 + character_count(text) * (bytes_per_second / characters_per_second), '\0');
    }
    bool play(const coaching::Sound& sound, const std::optional<Sender<bool>>& played) {
        silent_at_ =
            clock.now()
            + std::chrono::duration_cast<std::chrono::nanoseconds>(Seconds(coaching::sound_seconds(*sound)));
        return !played || played->send(true);
    }
    loop::CoachParts coach_parts() {
        const auto synthesize = [](const auto& line) { return sound_of(line.text); };
        const coaching::Speaker speaker{
            .synthesize = synthesize,
            .play = [this](const auto& sound, const auto& played) { return play(sound, played); }};
        return {.profiler = profiler,
                .queue = queue,
                .texts = texts,
                .log = coaching_log,
                .coaching_state = coaching_state,
                .speak =
                    [=, this](const coaching::SpokenLine& line) {
                        voice_jobs_.emplace_back([=, this] { speak_line(line, queue, speaker, clock); });
                    },
                .prepare_speech =
                    [=, this](const coaching::PresynthesisLine& line) {
                        voice_jobs_.emplace_back([=, this] { presynthesize_line(line, queue, synthesize); });
                    },
                .stop_playback = [this] { silent_at_ = clock.now(); }};
    }

    void note(const coaching::TipQueued& event) { queued_[event.line_id] = event.tip; }
    void note(const coaching::TipRejected& event) { note_unheard(event.tip, event.reason); }
    void note(const coaching::TipSkipped& event) { note_unheard(queued_[event.line_id], event.reason); }
    void note(const coaching::TipPlayed& event) {
        const coaching::Tip& tip = queued_[event.line_id];
        ++fates[tip.key].heard;
        heard.push_back({event.text, tip.category, tip.corner_label, tip.evidence});
        if (const auto frame = connection.last_frame.get()->frame) {  // else the driver has left
            heard.back().lap = frame->lap_number;
            heard.back().distance = frame->distance;
            heard.back().time = frame->timestamp;
        }
    }
    void note_unheard(const coaching::Tip& tip, const std::string& reason) {
        if (reason == "consolidated_into_lead")
            ++fates[tip.key].heard;  // in one sentence with another
        else
            ++fates[tip.key].refused[reason];
        if (tip.category.starts_with("loop_"))
            ++unheard[tip.category.substr(0, tip.category.find(':')) + " " + reason];
    }

    MoreSteps more_steps_;
    std::optional<Instant> silent_at_;
    std::vector<std::function<void()>> voice_jobs_;  // the loop holds the queue while it hands them over
    std::vector<std::function<void()>>
        voice_at_work_;  // nobody is heard in the tick in which he is asked to speak
    std::map<std::uint64_t, coaching::Tip> queued_;
    Guarded<telemetry::PacketMonitor> packet_monitor_;
    loop::TelemetryLoop loop_{
        {.clock = clock,
         .profiler = profiler,
         .connection = connection,
         .packet_monitor = packet_monitor_,
         .settings = [this] { return config; },
         .change_settings = [](auto) {},
         .emit = [](std::string_view, const std::string&) {},
         .connector = loop::Connector(pool,
                                      [](auto, const auto&) -> loop::Connector::Connected {
                                          return tl::unexpected(telemetry::TelemetryError{
                                              telemetry::TelemetryError::Kind::NoNewData});
                                      }),
         .silence = loop::Silence(pool, [](names::GameKind) { return true; }),
         .coach = loop::Coach(coach_parts()),
         .steps = steps()}};
};
