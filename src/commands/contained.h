/*
 * Wraps the body of a command so that an exception becomes a failed answer, led by the words
 * given. The public function turns the body into a std::function, from which the inner one learns
 * its result and parameter types.
 */
#pragma once
#include "base/threads.h"

namespace commands {

namespace detail {
template <class Returned, class... Need>
auto contained(std::string_view failure, std::function<Returned(Need...)> body) {
    using Answer = typename JobAnswer<Returned>::type;
    // The words are held as a view, so their text must outlive the returned function, as a literal
    // does.
    return [failure, body = std::move(body)](Need... needs) -> Answer {
        Answer answer;
        const auto thrown = contain(failure, [&] {
            if constexpr (std::is_void_v<Returned>)
                body(needs...);
            else
                answer = body(needs...);
        });
        if (thrown) return fail("{}: {}", failure, *thrown);
        return answer;
    };
}
}

// The body of a command that puts these words in front of what it throws.
template <class Body>
auto contained(std::string_view failure, Body body) {
    // Deducing the signature needs one plain call operator; a lambda with auto parameters would
    // not compile here.
    return detail::contained(failure, std::function(std::move(body)));
}

}
