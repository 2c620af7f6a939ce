#pragma once
#include "account/keys.h"
#include "base/result.h"

#include <filesystem>

namespace account {

// The encrypted copy of the link in the data folder. Its key lies in a second file, made by chance at first
// use; both are the user's alone, and open only on this machine.
Result<> save_to_encrypted_file(const std::filesystem::path& data_folder, const CxmAccountData& account);
[[nodiscard]] Result<std::optional<CxmAccountData>> load_from_encrypted_file(
    const std::filesystem::path& data_folder);
Result<> delete_encrypted_file(const std::filesystem::path& data_folder);

}
