/*
 * Fills records from YAML in a single pass over the libyaml events, steered by their descriptions
 * and without a tree in between. The reader holds one event ahead: a read method starts on the
 * first event of its value and ends on the one behind it, so lists and records can call back into
 * read() for their contents. Errors travel up through TRY and stop the reading, which may leave
 * the value partly filled.
 */
#include "telemetry/iracing/yaml.h"

#include "base/numbers.h"

#include <yaml.h>

#include <bitset>
#include <cstring>

namespace telemetry::iracing {
namespace {

using records::Kind, records::Type;

// Builds the record straight from the parser's events: the text is long and read within a frame.
class Reader {
public:
    // The parser keeps a pointer to `text` and does not copy it, so the text must outlive the
    // Reader.
    explicit Reader(std::string_view text) {
        yaml_parser_initialize(&parser_);
        yaml_parser_set_encoding(&parser_, YAML_UTF8_ENCODING);
        yaml_parser_set_input_string(&parser_, reinterpret_cast<const unsigned char*>(text.data()),
                                     text.size());
    }
    ~Reader() {
        yaml_event_delete(&event_);
        yaml_parser_delete(&parser_);
    }
    // A copy would free the same parser and event a second time.
    Reader(const Reader&) = delete;
    Reader& operator=(const Reader&) = delete;

    Result<> read_document(const Type& type, void* value) {
        // event_ starts zeroed, as YAML_NO_EVENT, so the loop begins by fetching an event. Reading
        // ends with the first document.
        while (event_.type != YAML_DOCUMENT_START_EVENT) {
            if (event_.type == YAML_STREAM_END_EVENT) return fail("there is no document");
            TRY(next());
        }
        TRY(next());
        return read(type, value);
    }

private:
    Result<> next() {
        // Frees the bytes that scalar() points to: whoever needs them must use or copy them before
        // this call.
        yaml_event_delete(&event_);
        if (yaml_parser_parse(&parser_, &event_)) return {};
        return fail("{} at line {}", parser_.problem ? parser_.problem : "unreadable",
                    parser_.problem_mark.line + 1);
    }

    // Each leaves the event behind the value.
    Result<> read(const Type& type, void* value) {
        switch (type.kind) {
            case Kind::optional:
                // A null leaves the optional empty; otherwise add() provides the element and
                // read() fills it.
                if (is_null()) return next();
                return read(*type.element, type.add(value, {}));
            case Kind::list: return read_list(type, value);
            case Kind::record: return read_record(type, value);
            default: return read_scalar(type, value);
        }
    }

    Result<> read_scalar(const Type& type, void* value) {
        if (event_.type != YAML_SCALAR_EVENT || !store(type, value)) return wrong_type(type);
        return next();
    }

    [[nodiscard]] bool store(const Type& type, void* value) const {
        // The description vouches for the type behind the void pointer: a whole number is written
        // as 32 bits, and the size in bytes tells float from double.
        const auto number = [&]<class T>(T) {
            const auto parsed = number_from<T>(scalar());
            if (parsed) std::memcpy(value, &*parsed, sizeof(T));
            return parsed.has_value();
        };
        if (type.kind == Kind::text) return static_cast<std::string*>(value)->assign(scalar()), true;
        if (type.kind == Kind::whole) return number(std::int32_t{});
        return type.bytes == sizeof(float) ? number(float{}) : number(double{});
    }

    Result<> read_list(const Type& type, void* value) {
        if (event_.type != YAML_SEQUENCE_START_EVENT) return wrong_type(type);
        TRY(next());
        while (event_.type != YAML_SEQUENCE_END_EVENT) TRY(read(*type.element, type.add(value, {})));
        return next();
    }

    Result<> read_record(const Type& type, void* value) {
        if (event_.type != YAML_MAPPING_START_EVENT) return wrong_type(type);
        TRY(next());
        // One bit a field, so a record can describe no more than 32.
        std::bitset<32> seen;
        while (event_.type != YAML_MAPPING_END_EVENT) {
            // The key is looked up before skip() frees its text. An unknown key is passed over
            // together with its value, nested or not; a known key that comes twice is an error.
            const std::size_t index = field_named(type);
            TRY(skip());
            if (index == type.fields.size()) {
                TRY(skip());
                continue;
            }
            const records::Field& field = type.fields[index];
            if (seen[index]) return fail("{} stands there twice at line {}", field.key, line());
            seen.set(index);
            TRY(read(*field.type, field.member(value)));
        }
        for (std::size_t i = 0; i < type.fields.size(); ++i)
            if (type.fields[i].required && !seen[i])
                return fail("{} is missing before line {}", type.fields[i].key, line());
        return next();
    }

    [[nodiscard]] std::size_t field_named(const Type& type) const {
        std::size_t index = 0;
        while (index < type.fields.size()
               && (event_.type != YAML_SCALAR_EVENT || type.fields[index].key != scalar()))
            ++index;
        // The number of fields stands for an unknown key, also for one that is not a scalar.
        return index;
    }

    Result<> skip() {
        constexpr int deepest = 32;  // the parser takes ever longer for what is nested more deeply
        int depth = 0;
        // A scalar passes in one turn. For {a: [1]} the depth runs 1, 1, 2, 2, 1, 0, and the loop
        // ends behind the closing brace.
        do {
            if (event_.type == YAML_SEQUENCE_START_EVENT || event_.type == YAML_MAPPING_START_EVENT) ++depth;
            if (depth > deepest) return fail("nested too deeply at line {}", line());
            if (event_.type == YAML_SEQUENCE_END_EVENT || event_.type == YAML_MAPPING_END_EVENT) --depth;
            TRY(next());
        } while (depth > 0);
        return {};
    }

    [[nodiscard]] std::string_view scalar() const {
        return {reinterpret_cast<const char*>(event_.data.scalar.value), event_.data.scalar.length};
    }
    // Quoted text is no null: somebody who calls himself "null" or "~" keeps that name once it
    // stands in quotes.
    [[nodiscard]] bool is_null() const {
        if (event_.type != YAML_SCALAR_EVENT || event_.data.scalar.style != YAML_PLAIN_SCALAR_STYLE)
            return false;
        return scalar().empty() || scalar() == "~" || scalar() == "null";
    }
    [[nodiscard]] std::size_t line() const { return event_.start_mark.line + 1; }
    [[nodiscard]] tl::unexpected<Error> wrong_type(const Type& type) const {
        return fail("expected {} at line {}", type.name, line());
    }

    yaml_parser_t parser_{};
    yaml_event_t event_{};
};

}

Result<> yaml_detail::read(const Type& type, void* value, std::string_view text) {
    return Reader(text).read_document(type, value);
}

}
