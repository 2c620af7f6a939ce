/*
 * Turns described values into TOML text, and TOML text back into described values. For writing, a
 * table becomes a row of Entry items that point into the value; Writer puts out those that fit on
 * a line of their own, then recurses into those that are tables, and gathers text in out_ and a
 * refusal in error_. For reading, the parsed document is first copied into a Json tree, so that
 * read_toml_tree can apply the rules of the records to it. Entries own nothing: the value must
 * outlive the writing.
 */
#include "base/record/toml.h"

#include "base/numbers.h"
#include "base/record/json_tree.h"

#include <toml++/toml.h>

namespace records {
namespace {

// ---- writing ------------------------------------------------------------------------------------------

struct Entry {
    std::string_view key;
    const Type* type;
    const void* value;
    bool secret = false;
};

using Entries = std::vector<Entry>;

// What stands in an optional; null when it is absent.
void unwrap(Entry& entry) {
    // Optionals may be nested, so one layer is peeled each turn. `inner` stays null when each()
    // hands over no element; the entry then keeps its optional type with a null value, which
    // entries_of drops.
    while (entry.type->kind == Kind::optional) {
        const void* inner = nullptr;
        entry.type->each(entry.value, &inner, [](void* context, std::string_view, const void* element) {
            *static_cast<const void**>(context) = element;
        });
        entry.value = inner;
        if (!inner) return;
        entry.type = entry.type->element;
    }
}

Entries elements_of(const Type& element, const Type& container, const void* value) {
    struct Context {
        const Type& element;
        Entries entries;
    } context{element, {}};
    container.each(value, &context, [](void* self, std::string_view key, const void* item) {
        auto& into = *static_cast<Context*>(self);
        into.entries.push_back({key, &into.element, item});
    });
    // A member of a local is not moved on return by itself: without the move the vector would be
    // copied.
    return std::move(context.entries);
}

// The size of a choice is the index of the chosen alternative, and counts in `parts` and `names`
// alike. Null stands for an alternative without data.
const Type* chosen_part(const Type& choice, const void* value) { return choice.parts[choice.size(value)]; }

// The keys and values of anything that TOML writes as a table.
Entries entries_of(const Type& type, const void* value) {
    Entries entries;
    if (type.kind == Kind::record) {
        for (const Field& field : type.fields)
            entries.push_back({field.key, field.type, field.member(const_cast<void*>(value)), field.secret});
    } else if (type.kind == Kind::map) {
        entries = elements_of(*type.element, type, value);
    } else {
        // A choice becomes a table with one entry, whose key is the name of the alternative. The
        // alternative must have data, which is_table checks beforehand, because its part is
        // dereferenced here.
        entries = elements_of(*chosen_part(type, value), type, value);
        entries.front().key = type.names[type.size(value)];
    }
    // Unwrapping goes first, as it turns an absent optional into the null value that the next step
    // removes. The entries that remain have a value and no optional around it.
    for (Entry& entry : entries) unwrap(entry);
    std::erase_if(entries, [](const Entry& entry) { return !entry.value; });
    return entries;
}

bool is_table(const Type& type, const void* value) {
    return type.kind == Kind::record || type.kind == Kind::map
           || (type.kind == Kind::choice && chosen_part(type, value));
}
// An empty list does not count, since `[[key]]` always stands for one element; it is written as
// `key = []`. Lists of choices stay inline too, as an element without data is a mere name and no
// table.
bool is_list_of_tables(const Type& type, const void* value) {
    return type.kind == Kind::list && (type.element->kind == Kind::record || type.element->kind == Kind::map)
           && type.size(value) > 0;
}

// Quotes also keep a key with a point in one piece: `a.b` becomes `"a.b"`, where the bare form
// would mean a table `a` with a key `b`.
std::string key_text(std::string_view key) {
    const bool bare = !key.empty()
                      && key.find_first_not_of(
                             "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ"
                             "0123456789_-")
                             == std::string_view::npos;
    return bare ? std::string(key) : json_quoted(key);
}

class Writer {
public:
    Result<std::string> write(const Type& type, const void* value) {
        write_table(entries_of(type, value), "");
        if (!error_.empty()) return fail("{}", error_);
        return std::move(out_);
    }

private:
    void write_table(const Entries& entries, const std::string& path) {
        // Plain values must be out before the first sub-table: TOML counts each key after a
        // `[header]` to that header's table.
        for (const Entry& entry : entries) {
            if (is_table(*entry.type, entry.value) || is_list_of_tables(*entry.type, entry.value)) continue;
            out_ += key_text(entry.key) + " = " + plain(entry) + "\n";
        }
        for (const Entry& entry : entries) {
            // The full path from the root, because TOML headers are not relative to the one
            // before.
            const std::string inner = (path.empty() ? "" : path + ".") + key_text(entry.key);
            if (is_table(*entry.type, entry.value)) {
                const Entries nested = entries_of(*entry.type, entry.value);
                if (needs_header(nested)) header("[" + inner + "]");
                write_table(nested, inner);
            } else if (is_list_of_tables(*entry.type, entry.value)) {
                for (const Entry& element : elements_of(*entry.type->element, *entry.type, entry.value)) {
                    header("[[" + inner + "]]");
                    write_table(entries_of(*element.type, element.value), inner);
                }
            }
        }
    }

    // A table that holds only tables is named by them.
    static bool needs_header(const Entries& entries) {
        // An empty table needs its header, or nothing in the text would show that it is there. If
        // `a` holds just the table `b`, and `b` has plain values, `[a.b]` alone is written.
        return entries.empty() || std::ranges::any_of(entries, [](const Entry& entry) {
                   return !is_table(*entry.type, entry.value) && !is_list_of_tables(*entry.type, entry.value);
               });
    }

    void header(const std::string& text) {
        if (!out_.empty()) out_ += '\n';
        out_ += text + "\n";
    }

    std::string plain(const Entry& entry) {
        const Type& type = *entry.type;
        if (entry.secret) return "\"\"";
        if (type.kind == Kind::real)
            return number_text(type.bytes == 4 ? double{*static_cast<const float*>(entry.value)}
                                               : *static_cast<const double*>(entry.value));
        if (type.kind == Kind::list) return list(elements_of(*type.element, type, entry.value));
        if (is_table(type, entry.value)) return inline_table(entries_of(type, entry.value));
        // TOML integers are signed with 64 bits, so 9223372036854775807 still passes and one more
        // does not. The error is only noted here; writing runs on, and write() then returns the
        // error in place of the text.
        if (type.kind == Kind::whole && type.bytes == 8 && !type.is_signed
            && *static_cast<const std::uint64_t*>(entry.value) > std::uint64_t{INT64_MAX})
            error_ = fmt::format("`{}` is larger than TOML can hold", entry.key);
        std::string text;
        write_json(type, entry.value, text);  // booleans, integers, names and texts look the same in both
        return text;
    }

    std::string list(const Entries& elements) {
        if (elements.empty()) return "[]";
        if (elements.size() == 1) return "[" + plain(elements.front()) + "]";
        // From two elements on, each gets a line. TOML allows line breaks and a comma after the
        // last element in an array, so the loop needs no special case.
        std::string text = "[\n";
        for (const Entry& element : elements) text += "    " + plain(element) + ",\n";
        return text + "]";
    }

    std::string inline_table(const Entries& entries) {
        std::string text = "{";
        for (const Entry& entry : entries)
            text += (text.size() > 1 ? ", " : " ") + key_text(entry.key) + " = " + plain(entry);
        return text + " }";
    }

    std::string out_, error_;
};

// ---- reading ------------------------------------------------------------------------------------------

Json to_json_tree(const toml::node& node) {
    if (const auto* table = node.as_table()) {
        Json object = Json::object();
        for (const auto& [key, value] : *table) object[std::string(key.str())] = to_json_tree(value);
        return object;
    }
    if (const auto* array = node.as_array()) {
        Json list = Json::array();
        for (const auto& value : *array) list.push_back(to_json_tree(value));
        return list;
    }
    if (const auto* text = node.as_string()) return text->get();
    if (const auto* number = node.as_integer()) {
        // Json tells signed from unsigned by how it was given.
        if (number->get() >= 0) return static_cast<std::uint64_t>(number->get());
        return number->get();
    }
    if (const auto* number = node.as_floating_point()) return number->get();
    if (const auto* truth = node.as_boolean()) return truth->get();
    return Json::binary({});  // a date or a time: no record takes one
}

}

Result<std::string> write_toml(const Type& type, const void* value) { return Writer().write(type, value); }

Result<> read_toml(const Type& type, void* value, std::string_view text, FileNotes& notes) {
    Json tree;
    try {
        tree = to_json_tree(toml::parse(text));
    } catch (const toml::parse_error& error) {
        // Position only: the parser's own text may quote the line, and with it a secret.
        return fail("TOML syntax error at line {}, column {}", error.source().begin.line,
                    error.source().begin.column);
    }
    Result<> read = read_toml_tree(type, value, tree, notes);
    // The reader leaves the place of the refusal in `notes`; it is added to the message here, so
    // that a person can find the entry in the file.
    if (!read && !notes.refused_at.empty()) return fail("{} in `{}`", read.error().text, notes.refused_at);
    return read;
}

}
