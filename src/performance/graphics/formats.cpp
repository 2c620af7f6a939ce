#include "performance/graphics/formats.h"

#include "base/text.h"

#include <pugixml.hpp>

namespace performance {
namespace {

XmlElement element_of(pugi::xml_node node) {
    XmlElement element{.name = node.name()};
    if (node.first_child().type() == pugi::node_pcdata) element.text = trim(node.first_child().value());
    for (const pugi::xml_attribute attribute : node.attributes())
        element.attributes.emplace_back(attribute.name(), attribute.value());
    return element;
}

}

void for_each_ini_line(std::string_view text, const std::function<void(const IniLine&)>& take) {
    std::string_view section;
    while (!text.empty()) {
        const std::string_view whole = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(whole.size() + 1, text.size()));
        const std::string_view line = trim(whole.substr(0, whole.find(';')));
        if (line.starts_with('#') || line.starts_with("//")) continue;
        if (line.starts_with('[') && line.ends_with(']'))
            section = line.substr(1, line.size() - 2);
        else if (const std::size_t sign = line.find('='); sign != std::string_view::npos)
            take({section, trim(line.substr(0, sign)), trim(line.substr(sign + 1))});
    }
}

tl::expected<void, XmlError> for_each_xml_element(std::string text,
                                                  const std::function<void(const XmlElement&)>& take) {
    pugi::xml_document document;
    const auto parsed =
        document.load_buffer_inplace(text.data(), text.size(), pugi::parse_default, pugi::encoding_utf8);
    if (!parsed && parsed.status != pugi::status_no_document_element)
        return tl::unexpected(XmlError{parsed.description(), parsed.offset});
    document.find_node([&](pugi::xml_node node) {  // walks without recursion, however deep the file is nested
        if (node.type() == pugi::node_element) take(element_of(node));
        return false;
    });
    return {};
}

}
