#include "base/signature.h"

#include <openssl/evp.h>
#include <openssl/x509.h>

#include <memory>
#include <vector>

namespace {

using Bytes = std::vector<unsigned char>;

const unsigned char* bytes(std::string_view text) {
    return reinterpret_cast<const unsigned char*>(text.data());
}

// Empty for what is no Base64.
Bytes from_base64(std::string_view text) {
    Bytes decoded(text.size());
    const int size = EVP_DecodeBlock(decoded.data(), bytes(text), static_cast<int>(text.size()));
    const std::size_t padding = text.size() - (text.find_last_not_of('=') + 1);
    if (size < 0 || padding > 2) return {};
    decoded.resize(static_cast<std::size_t>(size) - padding);
    return decoded;
}

}

bool is_signed(std::string_view text, std::string_view signature, std::string_view public_key) {
    const Bytes key_bytes = from_base64(public_key), signature_bytes = from_base64(signature);
    const unsigned char* start = key_bytes.data();
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
        d2i_PUBKEY(nullptr, &start, static_cast<long>(key_bytes.size())), EVP_PKEY_free);
    if (!key || EVP_PKEY_id(key.get()) != EVP_PKEY_ED25519) return false;
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> check(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    return EVP_DigestVerifyInit(check.get(), nullptr, nullptr, nullptr, key.get()) == 1
           && EVP_DigestVerify(check.get(), signature_bytes.data(), signature_bytes.size(), bytes(text),
                               text.size())
                  == 1;
}
