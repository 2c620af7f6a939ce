/*
 * Writes described types as TypeScript. type() answers the text for one use of a type and, when it
 * meets a named type for the first time, stores its declaration in declared_, recursing through
 * the members. declarations() joins what has been stored, so it comes after the calls of type()
 * and arguments().
 */
#include "base/record/typescript.h"

#include "base/record/json.h"

using records::Field;
using records::Kind;
using records::Type;

namespace {

// Brackets keep a union together: `number | null` becomes `(number | null)[]`, whereas `number |
// null[]` would make an array of the null alone.
std::string list_of(const std::string& element) {
    return element.find('|') == std::string::npos ? element + "[]" : "(" + element + ")[]";
}

std::string tuple_of(const std::string& element, std::size_t length) {
    std::string text = "[" + element;
    for (std::size_t i = 1; i < length; ++i) text += ", " + element;
    return text + "]";
}

}

std::string TypeScript::type(const Type& type) {
    constexpr std::size_t longest_tuple = 4;
    switch (type.kind) {
        case Kind::boolean: return "boolean";
        case Kind::whole:
        case Kind::real: return "number";
        case Kind::text: return "string";
        case Kind::json: return "unknown";
        case Kind::optional: return this->type(*type.element) + " | null";
        case Kind::list: {
            const std::string element = this->type(*type.element);
            // Short fixed lengths are spelled out: length 3 gives `[number, number, number]`,
            // length 5 plain `number[]`.
            const bool is_tuple = type.length > 0 && type.length <= longest_tuple;
            return is_tuple ? tuple_of(element, type.length) : list_of(element);
        }
        case Kind::map: return "Record<string, " + this->type(*type.element) + ">";
        default: break;
    }
    std::string name(type.name);
    if (const auto known = declared_.find(name); known != declared_.end()) {
        // Descriptions are compared by address. A clash is only remembered here, as type() has no
        // way to fail; declarations() reports it.
        if (known->second.type != &type) twice_ = name;
        return name;
    }
    declared_[name].type = &type;  // before its members: a type may contain itself
    // Built apart from declared_, because the recursion below may store further declarations
    // meanwhile.
    std::string text;
    if (type.kind == Kind::record) {
        text = "export interface " + name + " {\n";
        for (const Field& field : type.fields)
            text += fmt::format("  {}{}: {};\n", field.key, field.only_if_present ? "?" : "",
                                this->type(*field.type));
        text += "}\n";
    } else {
        text = "export type " + name + " =";
        for (std::size_t i = 0; i < type.names.size(); ++i) {
            // An alternative without data is its quoted name, one with data an object with that
            // name as its only key: `"off" | { "fixed": { value: number } }`.
            const Type* part = type.kind == Kind::choice ? type.parts[i] : nullptr;
            const std::string quoted = json_quoted(type.names[i]);
            text += i == 0 ? " " : " | ";
            text += part ? "{ " + quoted + ": " + members(*part, false) + " }" : quoted;
        }
        text += ";\n";
    }
    declared_[name].text = text;
    return name;
}

std::string TypeScript::arguments(const Type& record) { return members(record, true); }

std::string TypeScript::members(const Type& record, bool may_miss) {
    std::string text = "{";
    for (const Field& field : record.fields) {
        text.append(text.size() > 1 ? "; " : " ").append(field.key);
        text.append(may_miss && field.type->kind == Kind::optional ? "?: " : ": ").append(type(*field.type));
    }
    return text + " }";
}

Result<std::string> TypeScript::declarations() const {
    if (!twice_.empty()) return fail("Two records are called {}: one of them needs another name", twice_);
    std::string text;
    for (const auto& [name, declaration] : declared_) text += declaration.text;
    return text;
}
