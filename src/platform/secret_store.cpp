#include "platform/secret_store.h"

#include "base/record/json.h"
#include "base/threads.h"
#include "platform/replace_file.h"
#include "platform/seal.h"

#include <fcntl.h>
#include <libsecret/secret.h>
#include <unistd.h>

#include <fstream>

namespace platform {
namespace {

using namespace std::chrono_literals;

const SecretSchema schema{
    .name = "com.corvexdurevarudu.Secret",
    .flags = SECRET_SCHEMA_NONE,
    .attributes = {{"service", SECRET_SCHEMA_ATTRIBUTE_STRING}, {"account", SECRET_SCHEMA_ATTRIBUTE_STRING}}};

tl::unexpected<Error> refusal(GError* error) {
    const std::unique_ptr<GError, decltype(&g_error_free)> owned(error, g_error_free);
    return fail("{}", owned->message);
}

Result<std::optional<std::string>> read_from_keyring(const std::string& service, const std::string& name) {
    GError* error = nullptr;
    // Searched, not looked up: that would call an entry that stays locked a missing one.
    GList* found = secret_password_search_sync(
        &schema, static_cast<SecretSearchFlags>(SECRET_SEARCH_UNLOCK | SECRET_SEARCH_LOAD_SECRETS), nullptr,
        &error, "service", service.c_str(), "account", name.c_str(), nullptr);
    if (error) return refusal(error);
    if (!found) return std::nullopt;
    SecretValue* value =
        secret_retrievable_retrieve_secret_sync(SECRET_RETRIEVABLE(found->data), nullptr, &error);
    g_list_free_full(found, g_object_unref);
    if (error) return refusal(error);
    if (!value) return fail("The keyring is locked");
    gsize length = 0;
    const char* text = secret_value_get(value, &length);
    std::string secret(text, length);
    secret_value_unref(value);
    return secret;
}

Result<> write_to_keyring(const std::string& service, const std::string& name, const std::string& value) {
    GError* error = nullptr;
    secret_password_store_sync(&schema, SECRET_COLLECTION_DEFAULT, (service + ": " + name).c_str(),
                               value.c_str(), nullptr, &error, "service", service.c_str(), "account",
                               name.c_str(), nullptr);
    if (error) return refusal(error);
    return {};
}

Result<> remove_from_keyring(const std::string& service, const std::string& name) {
    GError* error = nullptr;
    secret_password_clear_sync(&schema, nullptr, &error, "service", service.c_str(), "account", name.c_str(),
                               nullptr);
    if (error) return refusal(error);
    return {};
}

// The answer of a call that may hang. One that does goes on alone, and until it ends no other is begun.
template <class Call>
std::invoke_result_t<Call&> in_time(const std::shared_ptr<std::atomic<bool>>& hangs, Call call) {
    if (*hangs) return fail("The keyring has not answered yet");
    const auto promise = std::make_shared<std::promise<std::invoke_result_t<Call&>>>();
    auto answer = promise->get_future();
    start_thread("keyring", [promise, hangs, call](const std::stop_token&) {
        promise->set_value(call());
        *hangs = false;
    }).detach();
    if (answer.wait_for(5s) == std::future_status::ready) return answer.get();
    *hangs = true;
    if (answer.wait_for(0s) != std::future_status::ready) return fail("The keyring does not answer");
    *hangs = false;
    return answer.get();
}

}

SystemSecretStore::SystemSecretStore(std::string service, std::string file)
    : service_(std::move(service)), file_(std::move(file)) {}

Result<std::optional<std::string>> SystemSecretStore::read(const std::string& name) {
    const std::lock_guard guard(mutex_);
    const Entries entries = TRY(read_file());
    if (const auto entry = entries.find(name); entry != entries.end())
        return entry->second.empty() ? std::nullopt : std::optional(entry->second);
    return in_time(keyring_hangs_, [=, service = service_] { return read_from_keyring(service, name); });
}

Result<> SystemSecretStore::write(const std::string& name, const std::string& value) {
    const std::lock_guard guard(mutex_);
    const auto kept =
        in_time(keyring_hangs_, [=, service = service_] { return write_to_keyring(service, name, value); });
    return change_file(name, kept ? std::nullopt : std::optional(value));
}

Result<> SystemSecretStore::remove(const std::string& name) {
    const std::lock_guard guard(mutex_);
    const auto removed =
        in_time(keyring_hangs_, [=, service = service_] { return remove_from_keyring(service, name); });
    return change_file(name, removed ? std::nullopt : std::optional<std::string>(""));
}

Result<SystemSecretStore::Entries> SystemSecretStore::read_file() const {
    std::ifstream file(file_, std::ios::binary);
    const std::string sealed{std::istreambuf_iterator<char>(file), {}};
    if (sealed.empty()) return Entries{};
    if (auto entries = from_json<Entries>(unseal(sealed, service_).value_or(""))) return entries;
    constexpr std::string_view reason = "The stored secrets are damaged, or from another machine";
    if (!set_aside(file_, reason, std::chrono::system_clock::now())) return fail("{}", reason);
    return Entries{};
}

Result<> SystemSecretStore::change_file(const std::string& name, const std::optional<std::string>& value) {
    Entries entries = TRY(read_file());
    if (!value && !entries.contains(name)) return {};
    if (value)
        entries[name] = *value;
    else
        entries.erase(name);
    // The first one makes the file the user's alone; replacing it keeps that.
    if (const int made = open(file_.c_str(), O_CREAT | O_EXCL | O_CLOEXEC, 0600); made >= 0) close(made);
    return replace_file(file_, seal(to_json(entries), service_));
}

}
