/*
 * Fills the values that a handler names as its parameters from a request's JSON body, its query or
 * the end of its path. `prepare` calls these readers in the order of the parameters and stops at
 * the first that returns a response, which is then the answer. Body and query share the record
 * reader; a query is first made into a JSON tree for it.
 */
#include "broadcast/server/handler.h"

#include "base/numbers.h"
#include "base/record/json_tree.h"
#include "base/text.h"
#include "base/url_escapes.h"

#include <algorithm>

namespace broadcast::detail {
namespace {

bool is_json_type(std::string_view content_type) {
    // Parameters are cut off: "Application/JSON; charset=utf-8" becomes "application/json".
    // Without a semicolon `find` gives npos, and the whole text is taken.
    const std::string type = lower_ascii(trim(content_type.substr(0, content_type.find(';'))));
    return type == "application/json" || (type.starts_with("application/") && type.ends_with("+json"));
}

std::string form_text(std::string_view escaped) {
    // Plus signs go first, or an escaped one would become a space too: "a+b%2Bc" must give "a
    // b+c".
    return repair_utf8(decode_url_escapes(replace_all(escaped, "+", " ")));
}

// In a query everything is text: the record says what is meant as a number.
Result<Json> tree_of(std::string_view query, const records::Type& type) {
    Json tree = Json::object();
    for (const std::string_view pair : split(query, '&')) {
        const std::size_t equals = pair.find('=');
        const std::string key = form_text(pair.substr(0, equals));
        const std::string value = equals == pair.npos ? "" : form_text(pair.substr(equals + 1));
        const auto field = std::ranges::find(type.fields, key, &records::Field::key);
        // An unknown key is passed over before the test for duplicates, so it may come twice.
        if (field == type.fields.end()) continue;
        if (tree.contains(key)) return fail("duplicate field `{}`", key);
        const auto number = number_from<std::int64_t>(value);
        // "7" for a whole field becomes a number and for a text field stays "7". "x" for a whole
        // field stays text, for the record reader to judge.
        tree[key] = number && field->type->kind == records::Kind::whole ? Json(*number) : Json(value);
    }
    return tree;
}

}

// The readers' texts may quote what was sent: they are answered, and never logged.
std::optional<Response> read_body(const records::Type& type, void* value, const Request& request) {
    if (!is_json_type(request.header("Content-Type").value_or("")))
        return text_response(415, "Expected request with `Content-Type: application/json`");
    const Result<Json> tree = parse_json(request.body);
    if (!tree) return text_response(400, "Failed to parse the request body as JSON: " + tree.error().text);
    if (const Result<> read = records::read_json(type, value, *tree); !read)
        return text_response(
            422, "Failed to deserialize the JSON body into the target type: " + read.error().text);
    return std::nullopt;
}

std::optional<Response> read_query(const records::Type& type, void* value, const Request& request) {
    const Result<> read = tree_of(request.query, type).and_then([&](const Json& tree) {
        return records::read_json(type, value, tree);
    });
    if (!read) return text_response(400, "Failed to deserialize query string: " + read.error().text);
    return std::nullopt;
}

// Split first, then decoded: "%2F" is a part of the name.
std::optional<Response> read(PathName& name, const Request& request) {
    // Without a slash, npos + 1 wraps to 0 and the whole path is the name.
    name.text = decode_url_escapes(std::string_view(request.path).substr(request.path.rfind('/') + 1));
    if (!is_utf8(name.text)) return text_response(400, "Invalid URL: Invalid UTF-8 in `name`");
    return std::nullopt;
}

}
