#include "account/account_file.h"

#include "account/log.h"
#include "base/random.h"
#include "base/record/json.h"
#include "platform/read_file.h"
#include "platform/replace_file.h"
#include "platform/seal.h"

namespace fs = std::filesystem;

namespace account {
namespace {

constexpr std::string_view file_name = "cxm_account.enc", key_file_name = "cxm_account.key";
constexpr std::size_t key_bytes = 32, nonce_bytes = 12, tag_bytes = 16;

Result<std::string> stored_key(const fs::path& folder) {
    const auto key = platform::read_file(folder / key_file_name);
    if (!key) return fail("{}: {}", key_file_name, key.error().text);
    return key->size() == 2 * key_bytes ? key : fail("{} is damaged", key_file_name);
}

Result<std::string> stored_or_new_key(const fs::path& folder) {
    if (auto key = stored_key(folder)) return key;
    const std::string key = random_hex(key_bytes);
    TRY(platform::replace_private_file(folder / key_file_name, key));
    return key;
}

Result<std::string> decrypted(const fs::path& folder, std::string_view sealed) {
    if (sealed.size() < nonce_bytes + tag_bytes)
        return fail("Encrypted payload too small (need 12B nonce + 16B tag + ciphertext)");
    const auto key = stored_key(folder);
    if (!key) return fail("Failed to decrypt: {}", key.error().text);
    if (auto text = platform::unseal(sealed, *key)) return std::move(*text);
    return fail("Failed to decrypt: the file is damaged, or from another machine");
}

}

Result<> save_to_encrypted_file(const fs::path& data_folder, const CxmAccountData& account) {
    const fs::path file = data_folder / file_name;
    const auto key = stored_or_new_key(data_folder);
    if (!key) return fail("Failed to encrypt: {}", key.error().text);
    const auto written = platform::replace_private_file(file, platform::seal(to_json(account), *key));
    if (!written) return fail("Failed to write encrypted file: {}", written.error().text);
    account_log.info("Saved CXM account to encrypted file: {}", file.string());
    return {};
}

Result<std::optional<CxmAccountData>> load_from_encrypted_file(const fs::path& data_folder) {
    const fs::path file = data_folder / file_name;
    std::error_code ignored;
    if (!fs::exists(file, ignored)) return std::nullopt;
    const auto sealed = platform::read_file(file);
    if (!sealed) return fail("Failed to read encrypted file: {}", sealed.error().text);
    if (sealed->size() <= nonce_bytes) {
        account_log.info("Encrypted file too small, deleting corrupted file");
        fs::remove(file, ignored);
        return std::nullopt;
    }
    const auto text = decrypted(data_folder, *sealed);
    if (!text) return fail("Failed to decrypt account data: {}", text.error().text);
    const auto account = from_json<CxmAccountData>(*text);
    if (!account)
        return fail("Failed to parse decrypted account data: {}", excerpt_for_log(account.error().text));
    account_log.info("Loaded CXM account from encrypted file");
    return *account;
}

Result<> delete_encrypted_file(const fs::path& data_folder) {
    std::error_code error, ignored;
    fs::remove(data_folder / key_file_name, ignored);  // with it goes what a backup may hold
    if (fs::remove(data_folder / file_name, error)) account_log.info("Deleted encrypted CXM account file");
    if (error) return fail("Failed to delete encrypted CXM account file: {}", error.message());
    return {};
}

}
