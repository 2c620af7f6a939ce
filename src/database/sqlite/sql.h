#pragma once
#include <array>
#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>

namespace database {

// The text of a statement, as it stands in the source: in one piece, or in several that others share.
//
//     "DELETE FROM laps WHERE lap_id = ?1"
//     {"SELECT", lap_columns, "FROM laps",
//      "WHERE session_id = ?1 AND", is_clean_lap}
//
// Only constants compile, so nothing from outside becomes part of a statement: values are bound.
class Sql {
public:
    template <std::convertible_to<std::string_view>... Parts>
    requires(sizeof...(Parts)
             > 0) consteval Sql(Parts... parts)  // NOLINT(google-explicit-constructor): a text is a statement
        : parts_{std::string_view(parts)...}, count_(sizeof...(Parts)) {}

    // For the few statements whose number of marks or whose table is known only at run time. The text must
    // outlive the call; names that come from a file go through quoted_name.
    static Sql assembled(std::string_view text) {
        Sql sql("");
        sql.parts_[0] = text;
        sql.constant_ = false;
        return sql;
    }

    [[nodiscard]] std::string text() const {
        std::string text(parts_[0]);
        for (std::size_t i = 1; i < count_; ++i) (text += ' ') += parts_[i];
        return text;
    }
    [[nodiscard]] bool is_constant() const { return constant_; }

private:
    std::array<std::string_view, 16> parts_;
    std::size_t count_;
    bool constant_ = true;
};

// A column or table name as SQL, whatever characters it holds.
[[nodiscard]] std::string quoted_name(std::string_view name);
// For a LIMIT that comes from outside: to SQLite a number below 0 means all rows.
[[nodiscard]] constexpr std::int64_t at_most(std::int64_t limit) { return limit < 0 ? 0 : limit; }
// "?,?,?"
[[nodiscard]] std::string marks(std::size_t count);

}
