#pragma once
#include "broadcast/server/http.h"

#include <tl/expected.hpp>

#include <tuple>

// A handler is a member function of one of the server's parts. It names what it needs as its parameters: the
// `Request`, the `PathName`, a `Query<Record>`, or any other record, which is read from the JSON body. It
// answers a record, which goes out as JSON, or a whole `Response`.
namespace commentary {
class Endpoints;
}

namespace broadcast {

class CameraControl;
class Pages;
class PinGuard;
class RaceControl;
class Stream;
using OverlayServerState =
    std::tuple<Pages&, Stream&, PinGuard&, RaceControl&, CameraControl&, commentary::Endpoints&>;

struct PathName {
    std::string text;  // what stands for ":name" in the route, decoded
};

template <class Record>
struct Query {
    Record asked;
};

// Reads what the handler needs from a request, or refuses that. The work itself is done later, and elsewhere.
using Work = std::function<Response(const OverlayServerState&)>;
using Handler = tl::expected<Work, Response> (*)(const Request&);

namespace detail {

// None: it was read.
[[nodiscard]] std::optional<Response> read_body(const records::Type& type, void* value,
                                                const Request& request);
[[nodiscard]] std::optional<Response> read_query(const records::Type& type, void* value,
                                                 const Request& request);
[[nodiscard]] std::optional<Response> read(PathName& name, const Request& request);

inline std::optional<Response> read(Request& copy, const Request& request) {
    copy = request;
    return std::nullopt;
}
template <class Record>
std::optional<Response> read(Query<Record>& query, const Request& request) {
    return read_query(records::type_of<Record>, &query.asked, request);
}
template <class Record>
std::optional<Response> read(Record& body, const Request& request) {
    return read_body(records::type_of<Record>, &body, request);
}

template <auto function, class Part, class... Needs>
tl::expected<Work, Response> prepare(const Request& request) {
    std::tuple<Needs...> needs;
    std::optional<Response> refusal;
    std::apply([&](auto&... need) { std::ignore = (... || (refusal = read(need, request)).has_value()); },
               needs);
    if (refusal) return tl::unexpected(std::move(*refusal));
    return [needs = std::move(needs)](const OverlayServerState& state) {
        auto answer = std::apply(
            [&](const auto&... need) { return (std::get<Part&>(state).*function)(need...); }, needs);
        if constexpr (std::is_same_v<decltype(answer), Response>)
            return answer;
        else
            return json_response(answer);
    };
}

template <auto function, class Answer, class Part, class... Needs>
constexpr Handler handler_of(Answer (Part::*)(const Needs&...)) {
    return prepare<function, Part, Needs...>;
}
template <auto function, class Answer, class Part, class... Needs>
constexpr Handler handler_of(Answer (Part::*)(const Needs&...) const) {
    return prepare<function, Part, Needs...>;
}

}

template <auto function>
inline constexpr Handler by = detail::handler_of<function>(function);

}
