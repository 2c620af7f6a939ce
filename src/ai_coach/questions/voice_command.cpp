/*
 * Puts a voice command into other forms: an English question, a label for the log, and the tagged
 * form, which `untagged` reads back. The kind decides which payload counts, so `tagged` and
 * `untagged` must agree on the kinds that carry a value. `and_tires` and `and_step` enter none of
 * these forms, so a round trip drops them.
 */
#include "ai_coach/questions/voice_command.h"

#include "base/record/json.h"
#include "base/text.h"

namespace ai_coach {

using enum VoiceCommand::Kind;

std::string_view AidStep::confirmation_key() const {
    if (tc) return up ? "setup.voice_tc_up" : "setup.voice_tc_down";
    return up ? "setup.voice_abs_up" : "setup.voice_abs_down";
}

std::string VoiceCommand::question_text() const {
    switch (kind) {
        case status: return "How am I doing?";
        case focus: return "What should I focus on?";
        case why_slow: return "Why am I slow?";
        // With its `Kind::`, because inside the class the bare name is the field, which hides the
        // enumerator.
        case Kind::corner: return fmt::format("How is my Turn {}?", corner);
        case fuel: return "How is my fuel?";
        case tires: return "How are my tires?";
        case electronics: return fmt::format("{} {}.", step.up ? "More" : "Less", step.tc ? "TC" : "ABS");
        case free_form: break;
    }
    return words;
}

std::string VoiceCommand::log_label() const {
    const std::string_view name = name_of(kind);
    if (kind == Kind::corner) return fmt::format("{}({})", name, corner);
    if (kind == free_form) return fmt::format("{}({} chars)", name, character_count(words));
    if (kind == electronics) return fmt::format("{} {{ tc: {}, up: {} }}", name, step.tc, step.up);
    return std::string(name);
}

TaggedVoiceCommand tagged(const VoiceCommand& command) {
    TaggedVoiceCommand form{command.kind};
    if (command.kind == corner) form.value = {to_json(command.corner)};
    if (command.kind == free_form) form.value = {to_json(command.words)};
    if (command.kind == electronics) form.value = {to_json(command.step)};
    return form;
}

Result<VoiceCommand> untagged(const TaggedVoiceCommand& form) {
    VoiceCommand command{form.kind};
    // The field's type picks how the value is parsed. Only the three kinds below need one:
    // "Corner" without a value fails, while a value beside "Fuel" is ignored.
    const auto read = [&]<class T>(T& payload) -> Result<> {
        if (!form.value) return fail("missing field `value`");
        payload = TRY(from_json<T>(form.value->text));
        return {};
    };
    if (form.kind == corner) TRY(read(command.corner));
    if (form.kind == free_form) TRY(read(command.words));
    if (form.kind == electronics) TRY(read(command.step));
    return command;
}

}
