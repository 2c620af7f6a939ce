#pragma once
#include "base/result.h"

#include <atomic>
#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

namespace platform {

// Where passwords and tokens rest between runs.
class SecretStore {
public:
    virtual ~SecretStore() = default;
    // None: there is no such entry. An error: nobody could say.
    [[nodiscard]] virtual Result<std::optional<std::string>> read(const std::string& name) = 0;
    virtual Result<> write(const std::string& name, const std::string& value) = 0;
    virtual Result<> remove(const std::string& name) = 0;
};

// The entries that the user sees under this name in the desktop's keyring. Any call may hang, while the
// keyring asks the user to unlock it: make them through a Keyring.
[[nodiscard]] std::shared_ptr<SecretStore> desktop_keyring(std::string service);

// Entries of a keyring, and a limit to the waiting for them.
class Keyring {
public:
    // The code of an error that is not the job's own.
    enum Failure : std::uint8_t { silent = 1, job_failed };

    explicit Keyring(std::shared_ptr<SecretStore> entries,
                     std::chrono::milliseconds limit = std::chrono::seconds(5))
        : entries_(std::move(entries)), limit_(limit) {}

    // Other entries of the same keyring: when it hangs for the one, the other does not wait for it again.
    [[nodiscard]] Keyring beside(std::shared_ptr<SecretStore> entries) const;

    // The Result of `job(entries)`. A job that takes too long goes on alone, so it must own what it uses;
    // until it ends no other is begun.
    template <class Job>
    auto ask(Job job) const -> std::invoke_result_t<Job&, SecretStore&> {
        const auto answer = std::make_shared<std::invoke_result_t<Job&, SecretStore&>>();
        TRY(run([answer, job = std::move(job), entries = entries_] { *answer = job(*entries); }));
        return std::move(*answer);
    }

private:
    Result<> run(std::function<void()> job) const;

    std::shared_ptr<SecretStore> entries_;
    std::chrono::milliseconds limit_;
    std::shared_ptr<std::atomic<int>> overdue_ = std::make_shared<std::atomic<int>>(0);
};

}
