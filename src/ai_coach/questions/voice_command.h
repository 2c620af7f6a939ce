#pragma once
#include "base/record/describe.h"
#include "base/result.h"

namespace ai_coach {

// One step of traction control, or else of ABS.
struct AidStep {
    bool tc = false, up = false;

    [[nodiscard]] std::string_view confirmation_key() const;
    bool operator==(const AidStep&) const = default;
};
constexpr auto description(Of<AidStep>) {
    return record("AidStep", field<&AidStep::tc>(required), field<&AidStep::up>(required));
}

// What the driver has asked for.
struct VoiceCommand {
    enum class Kind : std::uint8_t { status, focus, why_slow, corner, fuel, tires, free_form, electronics };

    Kind kind = Kind::status;
    // Each of one kind
    std::uint64_t corner = 0;
    std::string words;
    AidStep step;
    bool and_tires = false;           // "Fuel and tires?"
    std::optional<AidStep> and_step;  // "More TC. How's my fuel?"

    // "Why am I slow?" Its words may go on "at La Source".
    [[nodiscard]] bool is_on_his_driving() const {
        return kind == Kind::status || kind == Kind::focus || kind == Kind::why_slow;
    }
    [[nodiscard]] std::string question_text() const;
    [[nodiscard]] std::string log_label() const;  // never with the driver's words
    bool operator==(const VoiceCommand&) const = default;
};
constexpr auto description(Of<VoiceCommand::Kind>) {
    return enumeration("VoiceCommandKind", "Status", "Focus", "WhySlow", "Corner", "Fuel", "Tires",
                       "FreeForm", "Electronics");
}

// As the pages have it: {"kind":"Fuel"}, {"kind":"Corner","value":5}
struct TaggedVoiceCommand {
    VoiceCommand::Kind kind = VoiceCommand::Kind::status;
    std::optional<JsonText> value;
};
constexpr auto description(Of<TaggedVoiceCommand>) {
    return record("VoiceCommand", field<&TaggedVoiceCommand::kind>(required),
                  field<&TaggedVoiceCommand::value>(only_if_present));
}
[[nodiscard]] TaggedVoiceCommand tagged(const VoiceCommand& command);
[[nodiscard]] Result<VoiceCommand> untagged(const TaggedVoiceCommand& command);

}
