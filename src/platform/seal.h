#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// Encrypts what is kept in files of our own (AES-256-GCM: 12 bytes nonce, the text, 16 bytes tag). The key
// follows from this machine's identifier and the purpose, so a copy of the file opens nowhere else. It keeps
// no secret from other users of this machine: the file must be the user's alone.
[[nodiscard]] std::string seal(std::string_view text, std::string_view purpose);
// None: damaged, or sealed on another machine or for another purpose.
[[nodiscard]] std::optional<std::string> unseal(std::string_view sealed, std::string_view purpose);

}
