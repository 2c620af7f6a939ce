#include "base/byte_order_mark.h"
#include "base/numbers.h"
#include "base/record/json_tree.h"
#include "base/text.h"

#include <cmath>
#include <cstring>
#include <limits>
#include <list>
#include <set>

namespace records {
namespace {

template <class T>
T stored(const void* value) {
    T copy;
    std::memcpy(&copy, value, sizeof copy);
    return copy;
}

// ---- writing ------------------------------------------------------------------------------------------

template <class T>
void write_real(const void* value, std::string& out) {
    const T number = stored<T>(value);
    out += std::isfinite(number) ? number_text(number) : "null";
}

void write_whole(const Type& type, const void* value, std::string& out) {
    const auto put = [&](auto number) {
        char digits[24];
        out.append(digits, std::to_chars(digits, digits + sizeof digits, number).ptr);
    };
    switch (type.bytes) {
        case 1: return type.is_signed ? put(stored<std::int8_t>(value)) : put(stored<std::uint8_t>(value));
        case 2: return type.is_signed ? put(stored<std::int16_t>(value)) : put(stored<std::uint16_t>(value));
        case 4: return type.is_signed ? put(stored<std::int32_t>(value)) : put(stored<std::uint32_t>(value));
        default: return type.is_signed ? put(stored<std::int64_t>(value)) : put(stored<std::uint64_t>(value));
    }
}

void write_quoted(std::string_view text, std::string& out) {
    constexpr std::string_view hex = "0123456789abcdef";
    constexpr unsigned char delete_character = 0x7F;  // JSON would take it as it is, TOML does not
    std::string repaired;
    if (!is_utf8(text)) text = repaired = repair_utf8(text);
    out += '"';
    for (const char c : text) {
        if (c == '"' || c == '\\')
            (out += '\\') += c;
        else if (c == '\n')
            out += "\\n";
        else if (const auto code = static_cast<unsigned char>(c); code < 0x20 || code == delete_character)
            ((out += "\\u00") += hex[code >> 4U]) += hex[code & 15U];
        else
            out += c;
    }
    out += '"';
}

struct ElementWriter {
    const Type& element;
    std::string& out;
    bool keyed;
    bool first = true;

    static void write(void* self, std::string_view key, const void* value) {
        auto& writer = *static_cast<ElementWriter*>(self);
        if (!std::exchange(writer.first, false)) writer.out += ',';
        if (writer.keyed) {
            write_quoted(key, writer.out);
            writer.out += ':';
        }
        write_json(writer.element, value, writer.out);
    }
};

void write_choice(const Type& type, const void* value, std::string& out) {
    const std::size_t index = type.size(value);
    const Type* part = type.parts[index];
    if (!part) return write_quoted(type.names[index], out);
    out += '{';
    write_quoted(type.names[index], out);
    out += ':';
    ElementWriter writer{*part, out, false};
    type.each(value, &writer, ElementWriter::write);
    out += '}';
}

// ---- reading ------------------------------------------------------------------------------------------

std::string_view wanted(const Type& type, std::string& text) {
    switch (type.kind) {
        case Kind::record: return text = fmt::format("struct {}", type.name);
        case Kind::enumeration:
        case Kind::choice: return "string or map";
        default: return type.name;
    }
}

// The value as an error names it; of a secret only its type.
std::string found(const Json& json, bool hidden) {
    switch (json.type()) {
        case Json::value_t::null: return "null";
        case Json::value_t::boolean:
            return hidden ? "boolean" : fmt::format("boolean `{}`", json.get<bool>());
        case Json::value_t::number_integer:
        case Json::value_t::number_unsigned:
            return hidden ? "integer" : fmt::format("integer `{}`", json.dump());
        case Json::value_t::number_float:
            return hidden ? "floating point"
                          : fmt::format("floating point `{}`", number_text(json.get<double>()));
        case Json::value_t::string:
            return hidden ? "string" : "string " + json_quoted(json.get_ref<const std::string&>());
        case Json::value_t::array: return "sequence";
        case Json::value_t::object: return "map";
        default: return "datetime";
    }
}

// A text as a tree. Of a key that stands twice in one object a tree holds only the later value, so it is
// noted.
class Document final : public Json::json_sax_t {
public:
    Json root;
    std::string error;

    [[nodiscard]] bool is_doubled(const Json& object, const std::string& key) const {
        return !doubled_.empty() && doubled_.contains({object.get_ptr<const Json::object_t*>(), key});
    }

    bool null() override { return put(nullptr); }
    bool boolean(bool value) override { return put(value); }
    bool number_integer(number_integer_t value) override { return put(value); }
    bool number_unsigned(number_unsigned_t value) override { return put(value); }
    bool number_float(number_float_t value, const string_t&) override { return put(value); }
    bool string(string_t& value) override { return put(value); }
    bool binary(binary_t&) override { return false; }
    bool start_object(std::size_t) override { return open(Json::value_t::object); }
    bool start_array(std::size_t) override { return open(Json::value_t::array); }
    bool end_object() override { return close(); }
    bool end_array() override { return close(); }

    bool key(string_t& name) override {
        auto& object = open_.back()->get_ref<Json::object_t&>();
        const auto [member, is_new] = object.emplace(name, nullptr);
        member_ = &member->second;
        if (is_new) return true;
        doubled_.emplace(&object, name);
        replaced_.push_back(std::move(*member_));
        return true;
    }

    bool parse_error(std::size_t, const std::string&, const Json::exception& what) override {
        error = what.what();
        return false;
    }

private:
    Json& next() {
        if (open_.empty()) return root;
        return open_.back()->is_array() ? open_.back()->get_ref<Json::array_t&>().emplace_back() : *member_;
    }
    bool put(Json value) {
        next() = std::move(value);
        return true;
    }
    bool open(Json::value_t kind) {
        constexpr std::size_t deepest = 128;
        open_.push_back(&(next() = kind));
        if (open_.size() > deepest) error = "nested too deeply";
        return error.empty();
    }
    bool close() {
        open_.pop_back();
        return true;
    }

    std::vector<Json*> open_;
    Json* member_ = nullptr;
    std::set<std::pair<const Json::object_t*, std::string>> doubled_;
    std::list<Json> replaced_;  // kept, so that no later object gets the address of one of theirs
};

class Reader {
public:
    explicit Reader(FileNotes* notes, const Document* source = nullptr) : notes_(notes), source_(source) {}

    Result<> read(const Type& type, void* value, const Json& json, bool hidden = false) {
        switch (type.kind) {
            case Kind::boolean:
                if (!json.is_boolean()) return type_error(type, json, hidden);
                *static_cast<bool*>(value) = json.get<bool>();
                return {};
            case Kind::text:
                if (!json.is_string()) return type_error(type, json, hidden);
                *static_cast<std::string*>(value) = json.get_ref<const std::string&>();
                return {};
            case Kind::json:
                static_cast<JsonText*>(value)->text =
                    json.dump(-1, ' ', false, Json::error_handler_t::replace);
                return {};
            case Kind::whole: return read_whole(type, value, json, hidden);
            case Kind::real: return read_real(type, value, json, hidden);
            case Kind::optional:
                if (json.is_null()) return {};
                return read(*type.element, type.add(value, {}), json, hidden);
            case Kind::list: return read_list(type, value, json);
            case Kind::map: return read_map(type, value, json);
            case Kind::record:
                if (json.is_object()) return read_object(type, value, json);
                if (json.is_array()) return read_array(type, value, json);
                return type_error(type, json, hidden);
            case Kind::enumeration:
            case Kind::choice: return read_name(type, value, json);
        }
        return {};
    }

    Result<> read_field(const Field& field, void* record, const Json& json) {
        void* member = field.member(record);
        const bool is_number = field.type->kind == Kind::real;  // one that is skipped keeps its initialiser
        // The record around a member may have begun with other values than the member's own type does.
        if (!is_number) field.type->reset(member);
        if (Result<> done = read(*field.type, member, json, field.secret); !done) {
            if (notes_)
                notes_->refused_at.insert(0,
                                          std::string(field.key) + (notes_->refused_at.empty() ? "" : "."));
            return done;
        }
        if (field.secret && notes_) notes_->secrets.emplace_back(field.key);
        if (take_skipped()) {
            if (!is_number) field.type->reset(member);
            notes_->not_finite.emplace_back(field.key);
        }
        return {};
    }

    // Whether the last number read was inf or nan, and so was left at its default.
    bool take_skipped() { return std::exchange(skipped_, false); }

private:
    static Result<> type_error(const Type& type, const Json& json, bool hidden = false) {
        std::string text;
        return fail("invalid type: {}, expected {}", found(json, hidden), wanted(type, text));
    }

    template <class T>
    static bool store_whole(void* value, const Json& json) {
        if (json.is_number_unsigned()) {
            const auto number = json.get<std::uint64_t>();
            if (number > static_cast<std::uint64_t>(std::numeric_limits<T>::max())) return false;
            *static_cast<T*>(value) = static_cast<T>(number);
            return true;
        }
        const auto number = json.get<std::int64_t>();
        if (!std::in_range<T>(number)) return false;
        *static_cast<T*>(value) = static_cast<T>(number);
        return true;
    }

    static Result<> read_whole(const Type& type, void* value, const Json& json, bool hidden) {
        if (!json.is_number_integer()) return type_error(type, json, hidden);
        bool fits = false;
        switch (type.bytes) {
            case 1:
                fits = type.is_signed ? store_whole<std::int8_t>(value, json)
                                      : store_whole<std::uint8_t>(value, json);
                break;
            case 2:
                fits = type.is_signed ? store_whole<std::int16_t>(value, json)
                                      : store_whole<std::uint16_t>(value, json);
                break;
            case 4:
                fits = type.is_signed ? store_whole<std::int32_t>(value, json)
                                      : store_whole<std::uint32_t>(value, json);
                break;
            default:
                fits = type.is_signed ? store_whole<std::int64_t>(value, json)
                                      : store_whole<std::uint64_t>(value, json);
        }
        if (fits) return {};
        return fail("invalid value: {}, expected {}", found(json, hidden), type.name);
    }

    Result<> read_real(const Type& type, void* value, const Json& json, bool hidden) {
        if (!json.is_number()) return type_error(type, json, hidden);
        const auto number = json.get<double>();
        const bool fits = type.bytes == 4 ? std::isfinite(static_cast<float>(number)) : std::isfinite(number);
        if (!fits) {
            if (!notes_) return fail("invalid value: {}, expected {}", found(json, hidden), type.name);
            skipped_ = true;
            return {};
        }
        if (type.bytes == 4)
            *static_cast<float*>(value) = static_cast<float>(number);
        else
            *static_cast<double*>(value) = number;
        return {};
    }

    Result<> read_list(const Type& type, void* value, const Json& json) {
        if (!json.is_array()) return type_error(type, json);
        if (type.length != 0 && json.size() != type.length)
            return fail("invalid length {}, expected an array of length {}", json.size(), type.length);
        for (std::size_t i = 0; i < json.size(); ++i)
            TRY(read(*type.element, type.length != 0 ? type.at(value, i) : type.add(value, {}), json[i]));
        return {};
    }

    Result<> read_map(const Type& type, void* value, const Json& json) {
        if (!json.is_object()) return type_error(type, json);
        for (const auto& [key, element] : json.get_ref<const Json::object_t&>()) {
            TRY(read(*type.element, type.add(value, key), element));
            if (take_skipped()) {
                type.remove(value, key);
                notes_->not_finite.push_back(key);
            }
        }
        return {};
    }

    Result<> read_object(const Type& type, void* value, const Json& json) {
        std::vector<bool> seen(type.fields.size());
        for (const auto& [key, element] : json.get_ref<const Json::object_t&>()) {
            for (std::size_t i = 0; i < type.fields.size(); ++i) {
                const Field& field = type.fields[i];
                if (key != field.key && (field.also_read_as.empty() || key != field.also_read_as)) continue;
                if (seen[i] || (source_ && source_->is_doubled(json, key)))
                    return fail("duplicate field `{}`", field.key);
                seen[i] = true;
                TRY(read_field(field, value, element));
                break;
            }
        }
        for (std::size_t i = 0; i < type.fields.size(); ++i)
            if (!seen[i] && type.fields[i].required) return fail("missing field `{}`", type.fields[i].key);
        return {};
    }

    Result<> read_array(const Type& type, void* value, const Json& json) {
        const std::size_t members = type.fields.size();
        for (std::size_t i = 0; i < members; ++i) {
            if (i < json.size())
                TRY(read_field(type.fields[i], value, json[i]));
            else if (type.fields[i].required)
                return fail("invalid length {}, expected struct {} with {} elements", i, type.name, members);
        }
        if (json.size() > members)
            return fail("invalid length {}, expected fewer elements in array", json.size());
        return {};
    }

    static Result<std::size_t> variant_named(const Type& type, std::string_view name) {
        for (std::size_t i = 0; i < type.names.size(); ++i)
            if (type.names[i] == name) return i;
        std::string list;
        for (const std::string_view known : type.names) {
            if (!list.empty()) list += type.names.size() == 2 ? " or " : ", ";
            list.append("`").append(known).append("`");
        }
        return fail("unknown variant `{}`, expected {}{}", name, type.names.size() > 2 ? "one of " : "",
                    list);
    }

    // An enumeration or a choice: a bare name, or an object with that one key.
    Result<> read_name(const Type& type, void* value, const Json& json) {
        if (json.is_string()) {
            const std::size_t index = TRY(variant_named(type, json.get_ref<const std::string&>()));
            if (type.kind == Kind::choice && type.parts[index])
                return fail("invalid type: unit variant, expected struct variant");
            select(type, value, index);
            return {};
        }
        if (!json.is_object()) return type_error(type, json);
        if (json.size() != 1) return fail("invalid value: map, expected map with a single key");
        const auto& [name, data] = *json.get_ref<const Json::object_t&>().begin();
        const std::size_t index = TRY(variant_named(type, name));
        void* part = select(type, value, index);
        if (type.kind == Kind::choice && type.parts[index]) {
            if (!data.is_object())
                return fail("invalid type: {}, expected struct variant", found(data, false));
            return read_object(*type.parts[index], part, data);
        }
        const bool empty_in_toml = notes_ && data.is_structured() && data.empty();
        if (!data.is_null() && !empty_in_toml)
            return fail("invalid type: {}, expected unit", found(data, false));
        return {};
    }

    static void* select(const Type& type, void* value, std::size_t index) {
        if (type.kind == Kind::choice) return type.select(value, index);
        std::memcpy(value, &index, type.bytes);  // little-endian, as every machine that we run on
        return value;
    }

    FileNotes* notes_;  // null: read as JSON
    const Document* source_;
    bool skipped_ = false;
};

}

void write_json(const Type& type, const void* value, std::string& out) {
    switch (type.kind) {
        case Kind::boolean: out += *static_cast<const bool*>(value) ? "true" : "false"; return;
        case Kind::whole: return write_whole(type, value, out);
        case Kind::real:
            return type.bytes == 4 ? write_real<float>(value, out) : write_real<double>(value, out);
        case Kind::text: return write_quoted(*static_cast<const std::string*>(value), out);
        case Kind::json: out += static_cast<const JsonText*>(value)->text; return;
        case Kind::enumeration: {
            std::size_t index = 0;
            std::memcpy(&index, value, type.bytes);
            return write_quoted(type.names[index], out);
        }
        case Kind::choice: return write_choice(type, value, out);
        case Kind::optional: {
            if (type.size(value) == 0) {
                out += "null";
                return;
            }
            ElementWriter writer{*type.element, out, false};
            return type.each(value, &writer, ElementWriter::write);
        }
        case Kind::list:
        case Kind::map: {
            const bool keyed = type.kind == Kind::map;
            out += keyed ? '{' : '[';
            ElementWriter writer{*type.element, out, keyed};
            type.each(value, &writer, ElementWriter::write);
            out += keyed ? '}' : ']';
            return;
        }
        case Kind::record: {
            char before = '{';
            for (const Field& field : type.fields) {
                const void* member = field.member(const_cast<void*>(value));
                if (field.only_if_present && field.type->size(member) == 0) continue;
                ((out += before) += '"').append(field.key).append("\":");
                write_json(*field.type, member, out);
                before = ',';
            }
            out += before == '{' ? "{}" : "}";
        }
    }
}

Result<> read_json(const Type& type, void* value, const Json& json) {
    return Reader(nullptr).read(type, value, json);
}

Result<> read_json_member(const Field& field, void* record, const Json& json) {
    return Reader(nullptr).read_field(field, record, json);
}

Result<> read_toml_tree(const Type& type, void* value, const Json& json, FileNotes& notes) {
    return Reader(&notes).read(type, value, json);
}

Result<> read_json_text(const Type& type, void* value, std::string_view text) {
    if (without_byte_order_mark(text).size() != text.size()) return fail("a byte-order mark is no JSON");
    Document document;
    if (!Json::sax_parse(text, &document)) return fail("{}", document.error);
    return Reader(nullptr, &document).read(type, value, document.root);
}

Json to_tree(const Type& type, const void* value) {
    std::string text;
    write_json(type, value, text);
    return Json::parse(text);
}

}

std::string json_quoted(std::string_view text) {
    std::string quoted;
    records::write_quoted(text, quoted);
    return quoted;
}

Result<Json> parse_json(std::string_view text) {
    records::Document document;
    if (!Json::sax_parse(text, &document)) return fail("{}", document.error);
    return std::move(document.root);
}
