#include "ai_coach/questions/electronics_request.h"

#include "coaching/queue/message_queue.h"
#include "coaching/trigger.h"
#include "database/setups/issues.h"
#include "setups/setup_action.h"

namespace ai_coach {
namespace {

using Moment = ElectronicsRequests::Moment;

const char* aid_name(AidStep step) { return step.tc ? "TC" : "ABS"; }

database::SetupIssueRecord issue_of(AidStep step, const Moment& moment, const std::string& words) {
    using enum setups::SetupParameter;
    const auto aid = step.tc ? TcLevel : AbsLevel;
    const setups::SetupAction action = step.up ? increase(aid) : decrease(aid);
    return {.session_id = moment.session,
            .issue_type = fmt::format("driver_{}_{}", name_of(aid), name_of(action.direction)),
            .severity = "low",  // a worse finding moves the lever by several steps
            .category = "electronics",
            .affected_area = aid_name(step),
            .description = words,
            .recommendation = words,
            .telemetry_evidence = fmt::format(R"({{"is_wet":{:d}}})", moment.is_wet),
            .confidence = 100,
            .lap_number = moment.lap,
            .source = "driver",
            .action_json = setup_action_to_json(action)};
}

}

Result<std::string> ElectronicsRequests::file(AidStep step, const Moment& now) const {
    std::string confirmation = texts.translate(step.confirmation_key());
    TRY(file_driver_request(*store.lock(), issue_of(step, now, confirmation)));
    return confirmation;
}

void ElectronicsRequests::apply_voice_electronics(AidStep step, const Moment& now) const {
    const auto confirmation = file(step, now);
    if (!confirmation)
        return log_warning("[SETUP] CVX-4617: could not record {} change: {}", aid_name(step),
                           confirmation.error().text);
    queue.lock()->push({.priority = coaching::Priority::high,
                        .expiry_s = 8,
                        .trigger = coaching::Trigger::requested,
                        .category = "setup",
                        .text = *confirmation,
                        .cooldown_exempt = true,
                        .standalone = true},
                       now.now);
}

}
