#pragma once
#include <string_view>

// Whether the holder of the private key signed exactly this text (Ed25519). The signature is Base64; the
// public key is the one line of Base64 between the first and last line of the file that "openssl pkey
// -pubout" writes.
[[nodiscard]] bool is_signed(std::string_view text, std::string_view signature, std::string_view public_key);
