#pragma once
#include "base/page_event.h"

#include <optional>
#include <string>

namespace coaching {

// A short notice in the window: `type` with its `message`, or the key of one of the pages' texts.
struct CoachingWarning {
    std::optional<std::string> type, message, message_key;
};
constexpr auto description(Of<CoachingWarning>) {
    using W = CoachingWarning;
    return record("CoachingWarning", field<&W::type>(only_if_present), field<&W::message>(only_if_present),
                  field<&W::message_key>(only_if_present));
}
inline constexpr PageEvent<CoachingWarning> coaching_warning{"coaching-warning"};

}
