#include "ai_coach/answers/free_question.h"

#include "ai_coach/answers/figure_check.h"
#include "ai_coach/answers/prompts.h"
#include "ai_coach/language_model/load.h"
#include "base/log.h"
#include "base/text.h"
#include "base/texts.h"
#include "base/threads.h"

namespace ai_coach {
namespace {

constexpr std::size_t trivial_reply = 4;  // bytes

// Tokens. Hindi takes more than twice as many for the same words, and what to do comes last.
std::size_t longest_reply(std::string_view language) { return language == "hi" ? 280 : 120; }

// The error says why there is none. A generation that comes too late ends by itself, unheard.
Result<std::string> reply_in_time(const FreeQuestions& with, Generation asked) {
    asked.cancel_flag = std::make_shared<std::atomic<bool>>(false);
    auto generating = with.pool.run(
        "ptt-generate", [&manager = with.model.manager, asked] { return manager.generate(asked); });
    if (generating.wait_for(with.time_limit) != std::future_status::ready) {
        *asked.cancel_flag = true;
        return fail("generation timed out after {}s", with.time_limit / std::chrono::seconds(1));
    }
    Result<std::string> reply = generating.get();
    if (!reply) return fail("generation failed: {}", reply.error().text);
    if (trim(*reply).size() <= trivial_reply)
        return fail("returned trivial response ({} chars)", trim(*reply).size());
    return reply;
}

}

Result<Reply> FreeQuestions::ask_language_model(const std::string& question,
                                                const std::optional<SessionSummary>& session) const {
    if (!model.manager.has_model()) {
        log_info("PTT: Model not loaded, loading now...");
        if (const auto loaded = model.load(LoadFor::question); !loaded)
            return fail("Failed to load model: {}", loaded.error().text);
    }
    if (!session) log_info("PTT: Using general racing education prompt (no session)");
    const std::string language = texts.language();
    const std::string briefing =
        TRY(session ? build_session_summary_prompt(*session, language) : build_education_prompt(language));
    log_info("PTT: Prompt built ({} chars), generating response...", question.size());

    Result<std::string> reply = reply_in_time(
        *this, {.prompt = question, .max_tokens = longest_reply(language), .system_prompt = briefing});
    if (!reply) {
        log_warning("PTT: LLM {}, using fallback", reply.error().text);
        return Reply{texts.translate("cmd.answer_unavailable")};
    }
    if (const auto figure =
            first_unsupported_figure(*reply, answer_allowed_figures(session.value_or(SessionSummary{})))) {
        log_warning("PTT: answer rejected, spoke a figure absent from its data ({} chars, token len {})",
                    trim(*reply).size(), figure->size());
        return Reply{texts.translate("voice.numbers_not_verified")};
    }
    return Reply{.text = std::move(*reply), .is_the_models = true};
}

}
