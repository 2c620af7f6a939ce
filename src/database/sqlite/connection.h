#pragma once
#include "database/sqlite/error.h"
#include "database/sqlite/sql.h"
#include "database/sqlite/statement.h"

#include <chrono>
#include <memory>

struct sqlite3;

namespace database {

class Connection;

// Undone when it ends without a commit.
class Transaction {
public:
    Transaction(Transaction&& other) noexcept : connection_(std::exchange(other.connection_, nullptr)) {}
    Transaction& operator=(Transaction&&) = delete;
    ~Transaction();

    Result<> commit();

private:
    friend Connection;
    explicit Transaction(Connection& connection) : connection_(&connection) {}
    Connection* connection_;
};

// Stops what a connection is doing, from another thread. Harmless after the connection has closed.
class Interrupter {
public:
    void interrupt() const;

private:
    friend Connection;
    struct Target;
    explicit Interrupter(std::shared_ptr<Target> target) : target_(std::move(target)) {}
    std::shared_ptr<Target> target_;
};

// One connection to a database file, for one thread at a time.
class Connection {
public:
    // Creates the file when it is missing. Until fold_log_on_close(true), closing leaves the write-ahead log
    // beside the file as it is: of a file that turns out to be damaged it holds the newest rows.
    static Result<Connection> open(const std::string& file, std::chrono::milliseconds busy_timeout);
    Connection(Connection&&) noexcept;
    Connection& operator=(Connection&&) noexcept;
    ~Connection();

    void fold_log_on_close(bool fold);
    void set_busy_timeout(std::chrono::milliseconds time);

    // All rows; one that does not read fails the call.
    template <class... Columns, class... Values>
    Result<std::vector<RowOf<Columns...>>> rows(const Sql& sql, const Values&... values) {
        auto statement = TRY(query(sql, values...));
        std::vector<RowOf<Columns...>> rows;
        while (auto row = TRY(statement.template next<Columns...>())) rows.push_back(std::move(*row));
        return rows;
    }
    // All rows but those that do not read.
    template <class... Columns, class... Values>
    Result<std::vector<RowOf<Columns...>>> readable_rows(const Sql& sql, const Values&... values) {
        auto statement = TRY(query(sql, values...));
        std::vector<RowOf<Columns...>> rows;
        while (TRY(statement.step()))
            if (auto row = read_row<Columns...>(statement.row())) rows.push_back(std::move(*row));
        return rows;
    }
    // The same, and the log says what was wrong with the others, after `complaint`.
    template <class... Columns, class... Values>
    Result<std::vector<RowOf<Columns...>>> readable_rows_logged(std::string_view complaint, const Sql& sql,
                                                                const Values&... values) {
        auto statement = TRY(query(sql, values...));
        std::vector<RowOf<Columns...>> rows;
        while (TRY(statement.step())) {
            if (auto row = read_row<Columns...>(statement.row()))
                rows.push_back(std::move(*row));
            else
                log_unreadable_row(complaint, row.error());
        }
        return rows;
    }
    // The first row, or none.
    template <class... Columns, class... Values>
    Result<std::optional<RowOf<Columns...>>> first_row(const Sql& sql, const Values&... values) {
        return TRY(query(sql, values...)).template next<Columns...>();
    }
    // The first row; an error when there is none.
    template <class... Columns, class... Values>
    Result<RowOf<Columns...>> row(const Sql& sql, const Values&... values) {
        auto row = TRY(first_row<Columns...>(sql, values...));
        if (!row) return fail("Query returned no rows");
        return std::move(*row);
    }

    template <class... Values>
    Result<> run(const Sql& sql, const Values&... values) {
        return TRY(prepare(sql)).run(values...);
    }
    // An INSERT, UPDATE or DELETE: the number of rows that it changed.
    template <class... Values>
    Result<std::int64_t> change(const Sql& sql, const Values&... values) {
        TRY(run(sql, values...));
        return changed_rows();
    }
    // An INSERT: the id of the new row.
    template <class... Values>
    Result<std::int64_t> insert(const Sql& sql, const Values&... values) {
        TRY(run(sql, values...));
        return last_inserted_id();
    }
    // Several statements in one text, without values.
    Result<> run_script(const Sql& sql);

    template <class... Values>
    Result<Statement> query(const Sql& sql, const Values&... values) {
        auto statement = TRY(prepare(sql));
        TRY(statement.bind(values...));
        return statement;
    }
    // Statements whose text is a constant are kept, and prepared once for each connection.
    Result<Statement> prepare(const Sql& sql);

    Result<Transaction> begin();
    // Takes the right to write at once, so that another program that holds the file is noticed here.
    Result<Transaction> begin_writing();
    [[nodiscard]] Interrupter interrupter() const;
    [[nodiscard]] sqlite3* handle() const;  // for what the C interface alone can do

private:
    struct Core;
    explicit Connection(std::unique_ptr<Core> core);
    static void log_unreadable_row(std::string_view complaint, const Error& error);
    [[nodiscard]] std::int64_t changed_rows() const;
    [[nodiscard]] std::int64_t last_inserted_id() const;
    std::unique_ptr<Core> core_;
};

}
