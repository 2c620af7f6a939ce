/*
 * Checks an Ed25519 signature with OpenSSL. Input that cannot be decoded or parsed gives false,
 * just as a wrong signature does.
 */
#include "base/signature.h"

#include "base/base64.h"

#include <openssl/evp.h>
#include <openssl/x509.h>

#include <memory>

namespace {

const unsigned char* bytes(std::string_view text) {
    return reinterpret_cast<const unsigned char*>(text.data());
}

}

bool is_signed(std::string_view text, std::string_view signature, std::string_view public_key) {
    const std::string key_bytes = from_base64(public_key).value_or(""),
                      signature_bytes = from_base64(signature).value_or("");
    // d2i_PUBKEY moves the pointer it is given, so it gets one of its own.
    const unsigned char* start = bytes(key_bytes);
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
        d2i_PUBKEY(nullptr, &start, static_cast<long>(key_bytes.size())), EVP_PKEY_free);
    if (!key || EVP_PKEY_id(key.get()) != EVP_PKEY_ED25519) return false;
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> check(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    // Ed25519 hashes by itself, so no digest is named and the text goes in with one call. Failure
    // can be 0 or negative, hence the comparison with 1.
    return EVP_DigestVerifyInit(check.get(), nullptr, nullptr, nullptr, key.get()) == 1
           && EVP_DigestVerify(check.get(), bytes(signature_bytes), signature_bytes.size(), bytes(text),
                               text.size())
                  == 1;
}
