#include "platform/seal.h"

#include <openssl/evp.h>
#include <openssl/rand.h>

#include <array>
#include <fstream>
#include <memory>
#include <stdexcept>

namespace platform {
namespace {

constexpr std::size_t nonce_size = 12, tag_size = 16;
using Cipher = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;

const unsigned char* bytes(std::string_view text) {
    return reinterpret_cast<const unsigned char*>(text.data());
}
unsigned char* bytes(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }

std::array<unsigned char, 32> key_for(std::string_view purpose) {
    std::string material;
    std::getline(std::ifstream("/etc/machine-id"), material);
    material += purpose;
    std::array<unsigned char, 32> key{};
    EVP_Digest(material.data(), material.size(), key.data(), nullptr, EVP_sha256(), nullptr);
    return key;
}

}

std::string seal(std::string_view text, std::string_view purpose) {
    std::string sealed(nonce_size + text.size() + tag_size, '\0');
    unsigned char* nonce = bytes(sealed);
    if (RAND_bytes(nonce, nonce_size) != 1) throw std::runtime_error("The system gives no random numbers");

    const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    unsigned char* out = nonce + nonce_size;
    int written = 0;
    EVP_EncryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, key_for(purpose).data(), nonce);
    EVP_EncryptUpdate(cipher.get(), out, &written, bytes(text), static_cast<int>(text.size()));
    EVP_EncryptFinal_ex(cipher.get(), out + written, &written);
    EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_GET_TAG, tag_size, out + text.size());
    return sealed;
}

std::optional<std::string> unseal(std::string_view sealed, std::string_view purpose) {
    if (sealed.size() < nonce_size + tag_size) return std::nullopt;
    std::string text(sealed.size() - nonce_size - tag_size, '\0');
    std::string tag(sealed.substr(sealed.size() - tag_size));

    const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    int written = 0;
    EVP_DecryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, key_for(purpose).data(), bytes(sealed));
    EVP_DecryptUpdate(cipher.get(), bytes(text), &written, bytes(sealed) + nonce_size,
                      static_cast<int>(text.size()));
    EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_SET_TAG, tag_size, tag.data());
    if (EVP_DecryptFinal_ex(cipher.get(), bytes(text) + written, &written) != 1) return std::nullopt;
    return text;
}

}
