/*
 * Asks the language model for one sentence about the leading cars and returns it only if the
 * checks accept it. The facts serve both as the prompt and as the measure for the reply, so the
 * two cannot differ. The model runs on the pool while the caller waits and watches the turn and
 * the clock.
 */
#include "broadcast/commentary/colour_line/colour_line.h"

#include "base/threads.h"
#include "broadcast/commentary/colour_line/prompt.h"
#include "broadcast/commentary/output.h"

namespace commentary {
namespace {

using namespace std::chrono_literals;

constexpr auto time_limit = 30s;
constexpr std::size_t most_tokens = 60;
constexpr ai_coach::SamplingParams lively{.temperature = 0.95F, .top_p = 0.95F, .repeat_penalty = 1.3F};

}

Result<std::string> ColourWriter::colour_line(const Discussion& talk, const Turn& turn) const {
    const std::string facts = colour_line_facts(std::get<TopFiveRundown>(talk.pick).cars);
    const std::string reply = TRY(commentary_generate({.prompt = facts,
                                                       .max_tokens = most_tokens,
                                                       .system_prompt = std::string(colour_line_instruction),
                                                       .sampling = lively},
                                                      turn));
    return checks.check_colour_line(reply, facts, {talk.cars, find_track_briefing(briefings, talk.track)});
}

Result<std::string> ColourWriter::commentary_generate(ai_coach::Generation asked, const Turn& turn) const {
    if (!turn.is_current()) return commentary_cancelled();
    const Instant deadline = clock.now() + time_limit;
    // The copy that goes to the pool shares this flag, so setting it here reaches the running
    // model.
    asked.cancel_flag = std::make_shared<std::atomic<bool>>(false);
    auto reply = pool.run("commentary-generate", [this, asked] { return generate(asked); });
    // The loop does not leave at a cut or at the time limit. It only sets the flag and waits on
    // until the job has ended, because the job still uses this object.
    while (reply.wait_for(10ms) != std::future_status::ready)
        if (!turn.is_current() || clock.now() >= deadline) *asked.cancel_flag = true;
    // A model that was stopped may still answer the text so far.
    if (clock.now() >= deadline) return fail("Commentary generation timed out");
    if (!turn.is_current()) return commentary_cancelled();
    return reply.get();
}

}
