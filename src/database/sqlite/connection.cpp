/*
 * Wraps an SQLite connection: opening, transactions, interruption from another thread and the
 * reuse of prepared statements. prepare hands out a Statement that remembers the idle list of its
 * text and goes back there when it ends, so Statements must end before their connection. The
 * Target is shared with the Interrupters and can outlive the connection, which clears the pointer
 * in it before closing.
 */
#include "database/sqlite/connection.h"

#include "base/log.h"
#include "base/text.h"
#include "database/sqlite/damage.h"

#include <sqlite3.h>

#include <mutex>
#include <unordered_map>

namespace database {
struct Interrupter::Target {
    std::mutex mutex;
    sqlite3* connection;
};

void Interrupter::interrupt() const {
    // Held across the call: the destructor of Core needs the same mutex before it closes the
    // handle, so the handle cannot go while SQLite uses it here.
    const std::lock_guard guard(target_->mutex);
    if (target_->connection) sqlite3_interrupt(target_->connection);
}

// Lives on the heap, so the idle lists keep their addresses when a Connection is moved; Statements
// point to them.
struct Connection::Core {
    sqlite3* handle = nullptr;
    bool fold_log = false;
    std::unordered_map<std::string, std::vector<sqlite3_stmt*>> idle;  // prepared before, by their text
    std::shared_ptr<Interrupter::Target> target = std::make_shared<Interrupter::Target>();

    Core() = default;
    Core(const Core&) = delete;
    Core& operator=(const Core&) = delete;
    // The order matters: first the Interrupters lose the handle, then the kept statements go, then
    // the log is folded while the handle is still open.
    ~Core() {
        {
            const std::lock_guard guard(target->mutex);
            target->connection = nullptr;
        }
        for (const auto& [text, statements] : idle)
            for (sqlite3_stmt* statement : statements) sqlite3_finalize(statement);
        if (fold_log)
            sqlite3_exec(handle, "PRAGMA main.wal_checkpoint(TRUNCATE);", nullptr, nullptr, nullptr);
        sqlite3_close_v2(handle);
    }
};

Connection::Connection(std::unique_ptr<Core> core) : core_(std::move(core)) {}
Connection::Connection(Connection&&) noexcept = default;
Connection& Connection::operator=(Connection&&) noexcept = default;
Connection::~Connection() = default;

Result<Connection> Connection::open(const std::string& file, std::chrono::milliseconds busy_timeout) {
    auto core = std::make_unique<Core>();
    const int flags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_URI | SQLITE_OPEN_NOMUTEX;
    if (sqlite3_open_v2(file.c_str(), &core->handle, flags, nullptr) != SQLITE_OK)
        return last_error(core->handle);
    core->target->connection = core->handle;
    Connection connection(std::move(core));
    connection.fold_log_on_close(false);
    connection.set_busy_timeout(busy_timeout);
    return connection;
}

void Connection::fold_log_on_close(bool fold) {
    core_->fold_log = fold;
    // The option works the other way round: 1 forbids the checkpoint that SQLite makes when the
    // last connection closes.
    sqlite3_db_config(core_->handle, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, fold ? 0 : 1, nullptr);
}

void Connection::set_busy_timeout(std::chrono::milliseconds time) {
    sqlite3_busy_timeout(core_->handle, static_cast<int>(time.count()));
}

Result<Statement> Connection::prepare(const Sql& sql) {
    const std::string text = sql.text();
    std::vector<sqlite3_stmt*>* idle = sql.is_constant() ? &core_->idle[text] : nullptr;
    if (idle && !idle->empty()) {
        // A statement in use is not in the list, so a second use of the same text meanwhile gets
        // one of its own, and both are kept afterwards.
        sqlite3_stmt* statement = idle->back();
        idle->pop_back();
        return Statement(Statement::Handle(statement, {idle}));
    }
    sqlite3_stmt* statement = nullptr;
    const char* rest = nullptr;
    if (sqlite3_prepare_v3(core_->handle, text.c_str(), static_cast<int>(text.size()),
                           idle ? SQLITE_PREPARE_PERSISTENT : 0, &statement, &rest)
        != SQLITE_OK)
        return last_error(core_->handle);
    // A blank text gives no statement, and whatever follows the first one would be left out
    // without a word.
    if (!statement || !trim(rest).empty()) {
        sqlite3_finalize(statement);
        return fail_with(SQLITE_MISUSE, "Not one statement: " + text);
    }
    return Statement(Statement::Handle(statement, {idle}));
}

Result<> Connection::run_script(const Sql& sql) {
    if (sqlite3_exec(core_->handle, sql.text().c_str(), nullptr, nullptr, nullptr) != SQLITE_OK)
        return last_error(core_->handle);
    return {};
}

Result<Transaction> Connection::begin() {
    TRY(run("BEGIN DEFERRED"));
    // Keeps the address of this Connection, which must not be moved while the transaction lasts.
    return Transaction(*this);
}

Result<Transaction> Connection::begin_writing() {
    TRY(run("BEGIN IMMEDIATE"));
    return Transaction(*this);
}

Interrupter Connection::interrupter() const { return Interrupter(core_->target); }
sqlite3* Connection::handle() const { return core_->handle; }
std::int64_t Connection::changed_rows() const { return sqlite3_changes64(core_->handle); }
std::int64_t Connection::last_inserted_id() const { return sqlite3_last_insert_rowid(core_->handle); }

Result<> Transaction::commit() {
    TRY(connection_->run("COMMIT"));
    // Only after success: when COMMIT fails, the destructor still rolls back.
    connection_ = nullptr;
    return {};
}

Transaction::~Transaction() {
    // SQLite ends a transaction by itself after some errors, such as a full disk; autocommit is
    // then on again and nothing is left to roll back.
    if (connection_ && sqlite3_get_autocommit(connection_->handle()) == 0)
        static_cast<void>(connection_->run("ROLLBACK"));
}

std::string quoted_name(std::string_view name) {
    std::string quoted = "\"";
    // A quote inside is doubled: a"b becomes "a""b".
    for (const char c : name) (quoted += c) += c == '"' ? "\"" : "";
    return quoted += '"';
}

std::string marks(std::size_t count) {
    std::string marks;
    for (std::size_t i = 0; i < count; ++i) marks += i == 0 ? "?" : ",?";
    return marks;
}

void Connection::log_unreadable_row(std::string_view complaint, const Error& error) {
    LogTarget{"corvex_lumora_lib::database"}.info("{}: {}", complaint, error.text);
}

}
