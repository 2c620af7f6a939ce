#pragma once
#include "database/sqlite/values.h"

#include <array>
#include <memory>
#include <span>
#include <vector>

namespace database {

// A prepared statement with its values. Most queries need only the one-line forms of Connection; this is for
// a statement that runs many times, and for rows that are too many to hold at once:
//
//     auto insert = TRY(db.prepare("INSERT INTO opponent_samples (lap_id, speed) VALUES (?1, ?2)"));
//     for (const Opponent& car : cars) TRY(insert.run(lap_id, car.speed));
//
//     auto samples = TRY(db.query("SELECT lap_id, speed FROM samples.telemetry_samples"));
//     while (const auto sample = TRY(samples.next<std::int64_t, double>())) ...
class Statement {
public:
    // Where a statement goes after use: to the others of its text, or to its end.
    struct GiveBack {
        std::vector<sqlite3_stmt*>* idle;
        void operator()(sqlite3_stmt* statement) const;
    };
    using Handle = std::unique_ptr<sqlite3_stmt, GiveBack>;
    explicit Statement(Handle statement) : statement_(std::move(statement)) {}

    // Starts again with these values, one for each mark.
    template <class... Values>
    Result<> bind(const Values&... values) {
        return bind_all(std::array<Parameter, sizeof...(Values)>{Parameter(values)...});
    }

    // Runs to the end.
    template <class... Values>
    Result<> run(const Values&... values) {
        TRY(bind(values...));
        while (TRY(step())) {}
        return {};
    }

    // The next row, or none after the last.
    template <class... Columns>
    Result<std::optional<RowOf<Columns...>>> next() {
        if (!TRY(step())) return std::nullopt;
        return TRY(read_row<Columns...>(Row(statement_.get())));
    }

    // The same in two steps, for a caller that goes on after a row that does not read.
    Result<bool> step();
    [[nodiscard]] Row row() const { return Row(statement_.get()); }
    [[nodiscard]] sqlite3_stmt* handle() const { return statement_.get(); }  // as that of Connection

private:
    Result<> bind_all(std::span<const Parameter> values);

    Handle statement_;
};

}
