#include "base/url_escapes.h"

#include <charconv>

std::string decode_url_escapes(std::string_view text) {
    std::string decoded;
    while (!text.empty()) {
        unsigned char byte = 0;
        if (text.front() == '%' && text.size() >= 3
            && std::from_chars(text.data() + 1, text.data() + 3, byte, 16).ptr == text.data() + 3) {
            decoded.push_back(static_cast<char>(byte));
            text.remove_prefix(3);
        } else {
            decoded.push_back(text.front());
            text.remove_prefix(1);
        }
    }
    return decoded;
}
