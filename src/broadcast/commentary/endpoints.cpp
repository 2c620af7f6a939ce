/*
 * Answers the requests of the commentary page: the page itself, the transcript, the current state
 * and the switch for speaking aloud. Everything is read from the booth at the time of the request,
 * and the booth also keeps the switch. The texts for the page depend on the chosen language and
 * are looked up once for each language. The data answers all pass through one helper that forbids
 * caching.
 */
#include "broadcast/commentary/endpoints.h"

#include "base/text.h"
#include "base/texts.h"

namespace commentary {
namespace {

struct TranscriptAnswer {
    bool ai_generated = true;
    std::string generator = "Corvex Castora AI commentary (local language model)";
    std::vector<TranscriptLine> lines;
};
constexpr auto description(Of<TranscriptAnswer>) {
    using T = TranscriptAnswer;
    // The fields that go into the JSON answer. A new member has to be added here too, or it stays
    // out.
    return record("TranscriptAnswer", field<&T::ai_generated>(), field<&T::generator>(), field<&T::lines>());
}

struct SpeakAloudAnswer {
    bool speak_aloud = false;
};
constexpr auto description(Of<SpeakAloudAnswer>) {
    return record("SpeakAloudAnswer", field<&SpeakAloudAnswer::speak_aloud>());
}

template <class Answer>
broadcast::Response fresh(const Answer& answer) {
    broadcast::Response response = broadcast::json_response(answer);
    // The page asks again for data that changes, and a stored answer would show it an old state.
    response.headers.emplace_back("cache-control", "no-store");
    return response;
}

std::string html_escaped(std::string_view text) {
    // The ampersand has to go first. Done last, it would turn the "&lt;" made from a "<" into
    // "&amp;lt;".
    return replace_all(replace_all(replace_all(text, "&", "&amp;"), "<", "&lt;"), ">", "&gt;");
}

}

const CommentaryLabels& Endpoints::labels() const {
    const std::string language = texts_.language();
    // A language seen before is answered from the stored labels, and a change of language simply
    // leads to another entry.
    if (const auto known = labels_.find(language); known != labels_.end()) return known->second;
    const auto all = ui_texts_for_locale(language);
    const auto text = [&](const char* key) {
        const auto found = all.find(key);
        // A key without a text gives an empty label and no error. The page then keeps its own
        // title.
        return found == all.end() ? std::nullopt : std::optional(found->second);
    };
    return labels_[language] = {text("aicomm.overlay.ai_marker"), text("aicomm.overlay.live_commentary")};
}

// The page takes its first heading from its title, before it has asked for anything.
broadcast::Response Endpoints::page(const broadcast::Request& request) const {
    broadcast::Response response = pages_.file(request);
    const std::size_t title = response.body.find("<title>"), end = response.body.find("</title>");
    const auto& heading = labels().neutral;
    if (heading && end != std::string::npos)
        response.body.replace(title, end - title, "<title>" + html_escaped(*heading));
    return response;
}

broadcast::Response Endpoints::transcript() const {
    return fresh(TranscriptAnswer{.lines = booth_.transcript.snapshot()});
}

broadcast::Response Endpoints::state(const broadcast::Query<StateRequest>& query) const {
    const CommentaryStatus status = booth_.status();
    const bool live = booth_.is_live(),
               speaks = status == CommentaryStatus::waiting || status == CommentaryStatus::speaking;
    // The two flags can differ: a booth that is live but neither waiting nor speaking gives
    // go_live without ai_live. The request's own id goes back with the answer.
    return fresh(CommentaryState{.ai_live = live && speaks,
                                 .go_live = live,
                                 .labels = labels(),
                                 .request_id = query.asked.request_id,
                                 .speak_aloud = booth_.speaks_aloud(),
                                 .status = status});
}

broadcast::Response Endpoints::set_speak_aloud(const SpeakAloudRequest& request) const {
    booth_.speak_aloud(request.enabled);
    log_info("[OVERLAY SERVER] commentary speak_aloud set to {}", request.enabled);
    return fresh(SpeakAloudAnswer{request.enabled});
}

}
