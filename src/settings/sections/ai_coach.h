#pragma once
#include "settings/sections/bindings.h"

#include <string>
#include <vector>

namespace settings {

// Of the language model of that size, "1B" or "3B".
constexpr std::string_view llm_model_filename(std::string_view size) {
    return size == "3B" ? "llama-3.2-3b-instruct-Q4_K_M.gguf" : "llama-3.2-1b-instruct-Q4_K_M.gguf";
}
// As it stands in the settings: below the folder that holds their file.
inline std::string llm_model_path(std::string_view size) {
    return std::string("models/llama-3.2/").append(llm_model_filename(size));
}

// The driver's questions, and all buttons that do something.
struct AICoachConfig {
    bool enabled = false;
    std::string model_path = llm_model_path("3B");
    std::string model_size = "3B";
    std::string tts_voice = "M13";
    PttButtonBinding ptt_button = NoButton{};  // from before there were bindings
    std::vector<ActionBinding> action_bindings;
    bool force_cpu_mode = false;
    bool auto_start = false;
};
constexpr auto description(Of<AICoachConfig>) {
    using C = AICoachConfig;
    return record("AICoachConfig", field<&C::enabled>(required), field<&C::model_path>(required),
                  field<&C::model_size>(required), field<&C::tts_voice>(), field<&C::ptt_button>(),
                  field<&C::action_bindings>(), field<&C::force_cpu_mode>(), field<&C::auto_start>());
}

}
