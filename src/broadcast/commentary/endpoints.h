/*
 * Offers the commentary to the pages of the stream server: a page, the transcript, the current
 * state, and a switch for speaking aloud. Each record has a description() beside it that lists its
 * fields, so a new field has to be added in both places. Endpoints keeps references to the booth,
 * the texts and the pages, and builds its responses from const methods.
 */
#pragma once
#include "broadcast/commentary/booth.h"
#include "broadcast/server/pages.h"

class Texts;

namespace commentary {

struct CommentaryLabels {
    std::optional<std::string> ai, neutral;
};
constexpr auto description(Of<CommentaryLabels>) {
    return record("CommentaryLabels", field<&CommentaryLabels::ai>(), field<&CommentaryLabels::neutral>());
}

struct CommentaryState {
    bool ai_live = false, go_live = false;
    CommentaryLabels labels;
    std::optional<std::string> request_id;
    bool speak_aloud = false;
    CommentaryStatus status = CommentaryStatus::idle;
};
constexpr auto description(Of<CommentaryState>) {
    using S = CommentaryState;
    return record("CommentaryState", field<&S::ai_live>(), field<&S::go_live>(), field<&S::labels>(),
                  field<&S::request_id>(), field<&S::speak_aloud>(), field<&S::status>());
}

struct StateRequest {
    std::optional<std::string> request_id;
};
constexpr auto description(Of<StateRequest>) {
    return record("StateRequest", field<&StateRequest::request_id>());
}

struct SpeakAloudRequest {
    bool enabled = false;
};
constexpr auto description(Of<SpeakAloudRequest>) {
    // Marked as required, unlike the fields of the other records here, so the default of false
    // does not stand in for a choice.
    return record("SpeakAloudRequest", field<&SpeakAloudRequest::enabled>(required));
}

// The commentary as the stream server's pages see it. For the server's thread alone.
class Endpoints {
public:
    Endpoints(Booth& booth, const Texts& texts, const broadcast::Pages& pages)
        : booth_(booth), texts_(texts), pages_(pages) {}

    [[nodiscard]] broadcast::Response page(const broadcast::Request& request) const;
    [[nodiscard]] broadcast::Response transcript() const;
    [[nodiscard]] broadcast::Response state(const broadcast::Query<StateRequest>& query) const;
    [[nodiscard]] broadcast::Response set_speak_aloud(const SpeakAloudRequest& request) const;

private:
    [[nodiscard]] const CommentaryLabels& labels() const;

    // The three references are not owned: what they refer to must outlive this object.
    Booth& booth_;
    const Texts& texts_;
    const broadcast::Pages& pages_;
    // Mutable so that const methods can fill it. It has no lock, which is one reason to stay on a
    // single thread.
    mutable std::map<std::string, CommentaryLabels, std::less<>> labels_;  // by language: a page asks often
};

}
