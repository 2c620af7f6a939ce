#include "ai_coach/answers/answer_question.h"

#include "ai_coach/answers/corner_answer.h"
#include "ai_coach/answers/spoken_answers.h"
#include "ai_coach/language_model/load.h"
#include "ai_coach/questions/phrases.h"
#include "base/log.h"
#include "base/texts.h"
#include "base/threads.h"
#include "driving/coaching_state.h"

namespace ai_coach {

Result<> Answers::answer(const VoiceCommand& asked, const Tell& tell) const {
    const auto corners = sources.coaching.segments.get();
    if (asks_by_name_not_on_list(asked, *corners, sources.texts))
        return tell(sources.texts.translate("voice.corners_have_numbers"));
    const VoiceCommand question = with_number_of_corner(asked, *corners, sources.texts);
    const auto facts = gather_facts(sources, question);
    if (!facts) return fail("Failed to build context: {}", facts.error().text);
    if (const auto text = answer_from_facts(question, *facts, sources.texts)) return tell(*text);

    const auto replied = free_questions.ask_language_model(question.question_text(), *facts);
    // What the facts tell he can be told without a model.
    if (!replied || !replied->is_the_models)
        if (const auto text = answer_on_topic(question, *facts, sources.texts)) return tell(*text);
    const Reply reply = TRY(replied);
    TRY(tell(reply.text));
    if (reply.is_the_models) free_questions.model.manager.remember({question.question_text(), reply.text});
    return {};
}

void Answers::process_voice_command(const VoiceCommand& question) const {
    log_info("PTT: Processing voice command: {}", question.log_label());
    bool was_said = false;
    const auto say = [&](const std::string& text) {
        was_said = true;
        return speak(text);
    };
    if (const auto answered = answer(question, say)) {
        log_info("PTT: Command processed successfully");
    } else {
        log_error("Failed to process voice command: {}", answered.error().text);
        // Silence would not tell him whether he was heard. A voice that has failed is not tried again.
        if (!was_said && !only_acknowledges(question.words))
            std::ignore = speak(sources.texts.translate("cmd.answer_unavailable"));
    }
    // The next question may be a free one. It does not wait for that here: it may be a quick one, too.
    if (question.kind != VoiceCommand::Kind::free_form)
        free_questions.pool.run("llm-preload",
                                [&model = free_questions.model] { model.preload(LoadFor::question); });
}

Result<std::string> Answers::answer_in_writing(const VoiceCommand& question) const {
    std::string written;
    TRY(answer(question, [&](const std::string& text) -> Result<> {
        written = text;
        return {};
    }));
    return written;
}

}
