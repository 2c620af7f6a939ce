/*
 * Gives coaching lines their identity and parts of their wording. fingerprint() hashes the lowered
 * and trimmed text to 64 bits, and about_corner() applies it to key and corner label together, so
 * that one piece of advice counts as another line at another corner. The remaining helpers shape
 * text for sentences and logs.
 */
#include "coaching/line.h"

#include "base/text.h"

#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/params.h>

#include <array>
#include <memory>

namespace coaching {

// SipHash-1-3 without a key: the database holds these numbers.
std::uint64_t fingerprint(std::string_view text) {
    static EVP_MAC* const siphash = EVP_MAC_fetch(nullptr, "SIPHASH", nullptr);
    const std::unique_ptr<EVP_MAC_CTX, decltype(&EVP_MAC_CTX_free)> context(EVP_MAC_CTX_new(siphash),
                                                                            EVP_MAC_CTX_free);
    std::size_t size = sizeof(std::uint64_t);
    unsigned compression_rounds = 1, final_rounds = 3;
    // The parameters hold pointers to these locals, which have to live until EVP_MAC_init has read
    // them.
    const std::array parameters{OSSL_PARAM_construct_size_t(OSSL_MAC_PARAM_SIZE, &size),
                                OSSL_PARAM_construct_uint(OSSL_MAC_PARAM_C_ROUNDS, &compression_rounds),
                                OSSL_PARAM_construct_uint(OSSL_MAC_PARAM_D_ROUNDS, &final_rounds),
                                OSSL_PARAM_construct_end()};
    const std::array<unsigned char, 16> no_key{};
    EVP_MAC_init(context.get(), no_key.data(), no_key.size(), parameters.data());

    std::string bytes(trim(lower(text)));
    // This byte is part of what is hashed; without it the numbers would no longer match the stored
    // ones.
    bytes.push_back('\xFF');
    EVP_MAC_update(context.get(), reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
    std::array<unsigned char, sizeof(std::uint64_t)> digest{};
    EVP_MAC_final(context.get(), digest.data(), &size, digest.size());
    std::uint64_t value = 0;
    // Lowest byte first on any machine: a digest of 34 12 and six zero bytes gives 0x1234.
    for (std::size_t i = digest.size(); i-- > 0;) value = value << 8 | digest[i];
    return value;
}

CoachingMessage about_corner(CoachingMessage line, const std::string& label) {
    line.fingerprint = fingerprint(line.key + ':' + label);
    line.category += ':' + label;
    line.corner_label = label;
    return line;
}

std::string strip_corner_prefix(std::string_view text, std::string_view corner) {
    // "Turn 31: lift" stays whole for the corner "Turn 3", because the rest begins with "1" and
    // not with a mark.
    const std::string_view rest = text.starts_with(corner) ? text.substr(corner.size()) : "";
    for (const std::string_view mark : {", ", ": "})
        if (rest.starts_with(mark)) return capitalised(rest.substr(mark.size()));
    return std::string(text);
}

std::string_view category_name(const CoachingMessage& line) {
    return line.category.empty() ? "unknown" : std::string_view(line.category);
}

}
