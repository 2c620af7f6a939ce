#include "base/record/typescript.h"

#include "base/record/json.h"

using records::Kind;
using records::Type;

std::string TypeScript::type(const Type& type, bool answer) {
    switch (type.kind) {
        case Kind::boolean: return "boolean";
        case Kind::whole:
        case Kind::real: return "number";
        case Kind::text: return "string";
        case Kind::json: return "unknown";
        case Kind::optional: return this->type(*type.element, answer) + " | null";
        case Kind::list: {
            const std::string element = this->type(*type.element, answer);
            return element.find(' ') == std::string::npos ? element + "[]" : "(" + element + ")[]";
        }
        case Kind::map: return "Record<string, " + this->type(*type.element, answer) + ">";
        default: break;
    }
    std::string name(type.name);
    if (declared_.contains(name)) return name;
    declared_[name];  // a type may contain itself
    std::string text;
    if (type.kind == Kind::record) {
        text = "export interface " + name + " " + members(type, answer) + "\n";
    } else {
        for (std::size_t i = 0; i < type.names.size(); ++i) {
            const Type* part = type.kind == Kind::choice ? type.parts[i] : nullptr;
            const std::string quoted = json_quoted(type.names[i]);
            text += (text.empty() ? "" : " | ")
                    + (part ? "{ " + quoted + ": " + members(*part, answer) + " }" : quoted);
        }
        text = "export type " + name + " = " + text + ";\n";
    }
    declared_[name] = text;
    return name;
}

std::string TypeScript::members(const Type& record, bool answer) {
    std::string text = "{";
    for (const records::Field& field : record.fields) {
        const bool may_miss = !answer && !field.required;
        text.append(text.size() > 1 ? "; " : " ").append(field.key).append(may_miss ? "?: " : ": ");
        text += type(*field.type, answer);
    }
    return text + " }";
}

std::string TypeScript::declarations() const {
    std::string text;
    for (const auto& [name, declaration] : declared_) text += declaration;
    return text;
}
