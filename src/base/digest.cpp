/*
 * Computes digests and writes them as hexadecimal text. BLAKE3 runs through its own library in one
 * go, while SHA-256 and MD5 share Digest, which feeds an OpenSSL context: add as often as needed,
 * then finish_hex once.
 */
#include "base/digest.h"

#include <blake3.h>
#include <fmt/format.h>
#include <openssl/evp.h>

#include <array>
#include <span>

namespace {

std::string hex(std::span<const std::uint8_t> digest) {
    std::string text;
    // Always two digits, so 10 becomes "0a" and the text is twice as long as the digest.
    for (const std::uint8_t byte : digest) text += fmt::format("{:02x}", byte);
    return text;
}

}

std::string blake3_hex(std::string_view bytes) {
    blake3_hasher hasher;
    blake3_hasher_init(&hasher);
    blake3_hasher_update(&hasher, bytes.data(), bytes.size());
    std::array<std::uint8_t, BLAKE3_OUT_LEN> digest{};
    blake3_hasher_finalize(&hasher, digest.data(), digest.size());
    return hex(digest);
}

std::string sha256_hex(std::string_view bytes) {
    Digest digest(Digest::Kind::sha256);
    digest.add(bytes);
    return digest.finish_hex();
}

Digest::Digest(Kind kind) : context_(EVP_MD_CTX_new(), EVP_MD_CTX_free) {
    EVP_DigestInit_ex(context_.get(), kind == Kind::md5 ? EVP_md5() : EVP_sha256(), nullptr);
}

void Digest::add(std::string_view bytes) { EVP_DigestUpdate(context_.get(), bytes.data(), bytes.size()); }

std::string Digest::finish_hex() {
    // Room for the largest digest; `length` then tells how much was filled, 16 bytes for MD5 and
    // 32 for SHA-256.
    std::array<std::uint8_t, EVP_MAX_MD_SIZE> digest{};
    unsigned length = 0;
    EVP_DigestFinal_ex(context_.get(), digest.data(), &length);
    return hex(std::span(digest).first(length));
}
