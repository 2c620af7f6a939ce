/*
 * Runs changes to the store in a transaction under its lock, and keeps those that must not get
 * lost in a list for later. `retry_what_is_due` has to be called again and again, as nothing here
 * wakes up by itself.
 */
#include "setups/exporter/store_writer.h"

#include "setups/exporter/orders.h"
#include "setups/log_target.h"

namespace setups {

using namespace std::chrono_literals;

constexpr auto retry_after = 5s;

Result<> StoreWriter::write(const Work& work) {
    const auto db = store_.write.try_lock_for(2s);
    if (!db) return fail_with(store_busy, "the database is busy");
    auto transaction = db->begin_writing();
    if (!transaction) return fail_with(store_busy, transaction.error().text);
    // An error of the work returns before the commit and keeps its own code.
    TRY(work(*db));
    return transaction->commit();
}

void StoreWriter::write_or_retry(std::string label, Work work) {
    const Result<> written = write(work);
    if (written) return;
    step_log.info("[SETUP] {} failed, it will be tried again: {}", label, written.error().text);
    retries_.push_back({std::move(label), std::move(work), clock_.now() + retry_after});
}

void StoreWriter::retry_what_is_due() {
    constexpr int most_attempts = 5;
    // The list is emptied first, so that what is still waiting can be put back during the loop.
    for (Retry& retry : std::exchange(retries_, {})) {
        if (retry.due <= clock_.now()) {
            ++retry.attempts;
            if (write(retry.work)) {
                step_log.info("[SETUP] CVX-6091 {} succeeded on retry {}", retry.label, retry.attempts);
                continue;
            }
            // Counts retries only: the first write makes it six tries.
            if (retry.attempts == most_attempts) {
                step_log.info("[SETUP] CVX-6091 {} failed {} times, giving up", retry.label, retry.attempts);
                continue;
            }
            retry.due = clock_.now() + retry_after;
        }
        retries_.push_back(std::move(retry));
    }
}

}
