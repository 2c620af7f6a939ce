#pragma once
#include "base/record/describe.h"
#include "base/result.h"

#include <concepts>
#include <optional>
#include <string_view>
#include <tuple>

struct sqlite3_stmt;

namespace database {

// A value on its way into a statement: a number, a text, an optional one of these (none is NULL); or a list
// or a described record, which fill one mark for each of their values.
class Parameter {
public:
    Parameter(std::nullopt_t) {}
    template <std::convertible_to<std::string_view> Text>
    Parameter(const Text& text) : text_(text), is_text_(true) {}
    template <std::convertible_to<std::string_view> Text>
    Parameter(const std::optional<Text>& text) : text_(text ? *text : std::string_view()), is_text_(text) {}
    template <class T>
    Parameter(const T& value) : type_(&records::type_of<T>), value_(&value) {}

private:
    friend class Statement;
    std::string_view text_;
    bool is_text_ = false;
    const records::Type* type_ = nullptr;
    const void* value_ = nullptr;
};

// The row on which a statement stands, read column by column into typed values. SQLite would turn a text or
// a NULL into 0 without a word; here only what fits is read: NULL into an optional, a whole number into any
// number that can hold it, a real one into a real one.
class Row {
public:
    explicit Row(sqlite3_stmt* statement) : statement_(statement) {}

    // A record takes a column for each of its fields, a std::array one for each of its elements. An
    // optional array is there when none of its columns is NULL.
    Result<> read(const records::Type& type, void* value);
    Result<> end() const;  // an error when columns are left

private:
    sqlite3_stmt* statement_;
    int column_ = 0;
};

// rows<LapData>(...) gives records, rows<double>(...) values, rows<std::int64_t, std::string>(...) tuples.
template <class... Columns>
struct RowType {
    using type = std::tuple<Columns...>;
};
template <class Only>
struct RowType<Only> {
    using type = Only;
};
template <class... Columns>
using RowOf = typename RowType<Columns...>::type;

template <class... Columns>
Result<RowOf<Columns...>> read_row(Row row) {
    RowOf<Columns...> value{};
    Result<> done;
    const auto read = [&](auto& column) {
        done = row.read(records::type_of<std::remove_reference_t<decltype(column)>>, &column);
        return done.has_value();
    };
    if constexpr (sizeof...(Columns) == 1)
        read(value);
    else
        std::apply([&](auto&... columns) { (read(columns) && ...); }, value);
    if (done) done = row.end();
    if (!done) return tl::unexpected(std::move(done).error());
    return value;
}

}
