#pragma once
#include "base/result.h"

#include <functional>
#include <string>
#include <string_view>
#include <vector>

// The two forms in which most simulators keep their options.
namespace performance {

struct IniLine {
    std::string_view section, key, value;  // the last two trimmed
};
// Every "key=value" that is no comment. What follows a ";" is one, too.
void for_each_ini_line(std::string_view text, const std::function<void(const IniLine&)>& take);

struct XmlElement {
    std::string_view name;
    std::string_view text;  // before its first child, trimmed
    std::vector<std::pair<std::string_view, std::string_view>> attributes;
};
struct XmlError {
    std::string text;
    std::ptrdiff_t position = 0;
};
// In the order of the document, which may be empty.
[[nodiscard]] tl::expected<void, XmlError> for_each_xml_element(
    std::string text, const std::function<void(const XmlElement&)>& take);

}
