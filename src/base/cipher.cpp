/*
 * Seals a text and opens it again with OpenSSL, each in a single call with a context of its own
 * that is freed on every return. The nonce travels in front of the result, so decrypt needs only
 * the key.
 */
#include "base/cipher.h"

#include <openssl/evp.h>

#include <memory>

namespace {

constexpr std::size_t nonce_size = CipherNonce{}.size(), tag_size = 16;
using Cipher = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;

const unsigned char* bytes(std::string_view text) {
    return reinterpret_cast<const unsigned char*>(text.data());
}
unsigned char* bytes(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }

}

std::string encrypt(std::string_view text, const CipherKey& key, const CipherNonce& nonce) {
    std::string sealed(nonce.begin(), nonce.end());
    // A text of 5 bytes takes 12 + 5 + 16 = 33.
    sealed.resize(nonce_size + text.size() + tag_size);
    const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    unsigned char* out = bytes(sealed) + nonce_size;
    int written = 0;
    EVP_EncryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, key.data(), nonce.data());
    EVP_EncryptUpdate(cipher.get(), out, &written, bytes(text), static_cast<int>(text.size()));
    EVP_EncryptFinal_ex(cipher.get(), out + written, &written);
    // The tag exists only after the final step. GCM adds no padding, so it belongs right behind as
    // many bytes as the text has.
    EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_GET_TAG, tag_size, out + text.size());
    return sealed;
}

std::optional<std::string> decrypt(std::string_view sealed, const CipherKey& key) {
    // Anything shorter than 28 bytes would make the subtraction below wrap around; exactly 28 is a
    // sealed empty text.
    if (sealed.size() < nonce_size + tag_size) return std::nullopt;
    std::string text(sealed.size() - nonce_size - tag_size, '\0');
    std::string tag(sealed.substr(sealed.size() - tag_size));

    const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    int written = 0;
    EVP_DecryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, key.data(), bytes(sealed));
    EVP_DecryptUpdate(cipher.get(), bytes(text), &written, bytes(sealed) + nonce_size,
                      static_cast<int>(text.size()));
    EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_SET_TAG, tag_size, tag.data());
    // The tag, set just before, is checked here. Until then the text is unverified, so it is
    // dropped on a mismatch.
    if (EVP_DecryptFinal_ex(cipher.get(), bytes(text) + written, &written) != 1) return std::nullopt;
    return text;
}
