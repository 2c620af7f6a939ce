/*
 * Finds request headers by a scan in their order of arrival, and builds text and JSON responses.
 */
#include "broadcast/server/http.h"

#include "base/text.h"

namespace broadcast {

std::optional<std::string_view> Request::header(std::string_view name) const {
    for (const auto& [key, value] : headers)
        if (equal_ignoring_ascii_case(key, name)) return value;
    return std::nullopt;
}

Response text_response(int status, std::string_view text) {
    // The text may quote the request, so its bytes are made to fit the charset.
    return {status, {{"Content-Type", "text/plain; charset=utf-8"}}, repair_utf8(text)};
}

Response json_text_response(int status, std::string json) {
    return {status, {{"Content-Type", "application/json"}}, std::move(json)};
}

}
