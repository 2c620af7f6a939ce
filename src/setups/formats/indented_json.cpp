#include "setups/formats/indented_json.h"

#include "base/numbers.h"
#include "base/record/json.h"
#include "base/text.h"

#include <cmath>

namespace setups {
namespace {

using records::Kind;
using records::Type;

// The fewest digits that read back the same: "0.00001", "1e-7", "1.5e+16"
std::string real_text(double value) {
    if (!std::isfinite(value)) return "null";
    if (const double size = std::abs(value); size == 0 || (size >= 1e-5 && size < 1e16))
        return number_text(value);
    std::array<char, 32> buffer{};
    char* end = std::to_chars(buffer.begin(), buffer.end(), value, std::chars_format::scientific).ptr;
    return replace_all({buffer.data(), end}, "e-0", "e-");
}

std::string quoted(std::string_view text) {
    constexpr std::string_view escaped = "\"\\\n\r\t\b\f", letters = "\"\\nrtbf";
    std::string out = "\"";
    for (const char c : repair_utf8(text)) {
        if (const std::size_t at = escaped.find(c); at != std::string_view::npos)
            out.append({'\\', letters[at]});
        else if (static_cast<unsigned char>(c) < 0x20)
            out += fmt::format("\\u{:04x}", static_cast<int>(c));
        else
            out += c;
    }
    return out + '"';
}

class Writer {
public:
    void write(const Type& type, const void* value) {
        switch (type.kind) {
            case Kind::record: return write_record(type, value);
            case Kind::list: return write_list(type, value);
            case Kind::real:
                out += real_text(type.bytes == sizeof(double) ? *static_cast<const double*>(value)
                                                              : *static_cast<const float*>(value));
                return;
            case Kind::text: out += quoted(*static_cast<const std::string*>(value)); return;
            default: return records::write_json(type, value, out);
        }
    }

    std::string out;

private:
    void write_record(const Type& type, const void* value) {
        open('{');
        for (const records::Field& field : type.fields) {
            begin_member();
            out.append("\"").append(field.key).append("\": ");
            write(*field.type, field.member(const_cast<void*>(value)));
        }
        close('}');
    }

    void write_list(const Type& type, const void* value) {
        open('[');
        std::pair context{this, type.element};
        type.each(value, &context, [](void* given, std::string_view, const void* element) {
            const auto [writer, element_type] = *static_cast<decltype(context)*>(given);
            writer->begin_member();
            writer->write(*element_type, element);
        });
        close(']');
    }

    void open(char bracket) {
        out += bracket;
        ++depth_;
        is_empty_ = true;
    }
    void begin_member() {
        if (!std::exchange(is_empty_, false)) out += ',';
        new_line();
    }
    void close(char bracket) {
        --depth_;
        if (!std::exchange(is_empty_, false)) new_line();
        out += bracket;
    }
    void new_line() { out.append("\n").append(2 * depth_, ' '); }

    std::size_t depth_ = 0;
    bool is_empty_ = false;  // the innermost object or array, so far
};

}

std::string indented_json(const Type& type, const void* value) {
    Writer writer;
    writer.write(type, value);
    return std::move(writer.out);
}

}
