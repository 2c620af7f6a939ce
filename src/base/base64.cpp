/*
 * Converts bytes to Base64 and back with OpenSSL's block functions, which fill strings sized
 * beforehand that are then cut to length.
 */
#include "base/base64.h"

#include <openssl/evp.h>

std::string to_base64(std::string_view bytes) {
    // Four bytes need (4 + 2) / 3 * 4 = 8 characters.
    std::string text((bytes.size() + 2) / 3 * 4 + 1, '\0');  // and a zero behind it
    const int length =
        EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()),
                        reinterpret_cast<const unsigned char*>(bytes.data()), static_cast<int>(bytes.size()));
    text.resize(static_cast<std::size_t>(length));
    return text;
}

std::optional<std::string> from_base64(std::string_view text) {
    std::string bytes(text.size(), '\0');
    const int size =
        EVP_DecodeBlock(reinterpret_cast<unsigned char*>(bytes.data()),
                        reinterpret_cast<const unsigned char*>(text.data()), static_cast<int>(text.size()));
    // OpenSSL counts padding as decoded bytes: "TQ==" gives size 3, less 2 leaves "M".
    const std::size_t padding = text.size() - (text.find_last_not_of('=') + 1);
    if (size < 0 || padding > 2) return std::nullopt;
    bytes.resize(static_cast<std::size_t>(size) - padding);
    return bytes;
}
