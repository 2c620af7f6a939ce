/*
 * Moves values between C++ records and SQLite, guided by Type descriptions instead of code for
 * each record. On the way in, bind_all goes through the parameters and bind_value takes records
 * and lists apart into consecutive marks. On the way out, Row::read follows the description in the
 * same order and uses up one column for each plain value. When a Statement ends, GiveBack either
 * finalizes it or resets it for the next use.
 */
#include "database/sqlite/statement.h"

#include "database/sqlite/damage.h"
#include "database/sqlite/error.h"

#include <sqlite3.h>

#include <algorithm>
#include <cstring>
#include <limits>

namespace database {
namespace {

using records::Kind;
using records::Type;

// Copies bytes, because enumerations also come here as integers of their size, and reading them
// through a pointer to another type would be undefined.
template <class T>
T stored(const void* value) {
    T copy;
    std::memcpy(&copy, value, sizeof copy);
    return copy;
}

template <class T>
void store(void* value, T number) {
    std::memcpy(value, &number, sizeof number);
}

// ---- into a statement ----------------------------------------------------------------------------------

// Each by itself: a choice between int and unsigned would make 4294967295 of -1.
template <class Signed, class Unsigned>
std::int64_t whole(const Type& type, const void* value) {
    if (type.is_signed) return stored<Signed>(value);
    return static_cast<std::int64_t>(stored<Unsigned>(value));
}

std::int64_t whole(const Type& type, const void* value) {
    switch (type.bytes) {
        case 1: return whole<std::int8_t, std::uint8_t>(type, value);
        case 2: return whole<std::int16_t, std::uint16_t>(type, value);
        case 4: return whole<std::int32_t, std::uint32_t>(type, value);
        default: return stored<std::int64_t>(value);
    }
}

// The value itself is the index, so enumerators must count up from 0 in the order of their names.
std::size_t index_of(const Type& enumeration, const void* value) {
    return static_cast<std::size_t>(whole(enumeration, value));
}

// A null pointer would bind NULL instead of an empty text, and an empty string_view may hold one.
// SQLITE_TRANSIENT makes SQLite copy the text, so the caller's may end before the statement runs.
int bind_text(sqlite3_stmt* statement, int mark, std::string_view text) {
    return sqlite3_bind_text64(statement, mark, text.empty() ? "" : text.data(), text.size(),
                               SQLITE_TRANSIENT, SQLITE_UTF8);
}

int bind_value(sqlite3_stmt* statement, int& mark, const Type& type, const void* value);

int bind_each(sqlite3_stmt* statement, int& mark, const Type& type, const void* value) {
    struct Walk {
        sqlite3_stmt* statement;
        int& mark;
        const Type& element;
        int result = SQLITE_OK;
    } walk{statement, mark, *type.element};
    type.each(value, &walk, [](void* context, std::string_view, const void* element) {
        auto& w = *static_cast<Walk*>(context);
        // The callback has no way to stop the walk; after a failure it passes over the remaining
        // elements, and the first error survives.
        if (w.result == SQLITE_OK) w.result = bind_value(w.statement, w.mark, w.element, element);
    });
    return walk.result;
}

// Binds the value to the next mark; a record or a list to as many as it has values.
int bind_value(sqlite3_stmt* statement, int& mark, const Type& type, const void* value) {
    switch (type.kind) {
        case Kind::boolean: return sqlite3_bind_int(statement, ++mark, stored<bool>(value));
        case Kind::whole: return sqlite3_bind_int64(statement, ++mark, whole(type, value));
        case Kind::real:
            return sqlite3_bind_double(statement, ++mark,
                                       type.bytes == 4 ? stored<float>(value) : stored<double>(value));
        case Kind::text: return bind_text(statement, ++mark, *static_cast<const std::string*>(value));
        case Kind::json: return bind_text(statement, ++mark, static_cast<const JsonText*>(value)->text);
        case Kind::enumeration: return bind_text(statement, ++mark, type.names[index_of(type, value)]);
        case Kind::optional:
            if (type.size(value) > 0) return bind_each(statement, mark, type, value);
            // An empty optional still fills all its marks, or later values would slip forward: an
            // array of four gives four NULLs, a plain value one.
            for (std::size_t i = 0; i < std::max<std::size_t>(type.element->length, 1); ++i)
                if (const int result = sqlite3_bind_null(statement, ++mark)) return result;
            return SQLITE_OK;
        case Kind::list: return bind_each(statement, mark, type, value);
        case Kind::record:
            // In the order of description(), so a PressureKey fills three marks: car, track,
            // condition.
            for (const records::Field& field : type.fields) {
                const void* member = field.member(const_cast<void*>(value));  // NOLINT: only read
                if (const int result = bind_value(statement, mark, *field.type, member)) return result;
            }
            return SQLITE_OK;
        default: return SQLITE_MISMATCH;
    }
}

// ---- out of a row --------------------------------------------------------------------------------------

bool fits(const Type& type, std::int64_t number) {
    // Comes first because the arithmetic below has no room for 63 or 64 bits.
    if (type.bytes == 8) return type.is_signed || number >= 0;
    const int bits = type.bytes * 8 - (type.is_signed ? 1 : 0);
    // A signed byte has 7 bits for the number, so it takes -128 to 127; an unsigned one has 8 and
    // takes 0 to 255.
    const std::int64_t most = (std::int64_t{1} << bits) - 1;
    return number <= most && number >= (type.is_signed ? -most - 1 : 0);
}

void store_whole(const Type& type, void* value, std::int64_t number) {
    switch (type.bytes) {  // the bytes of a number are the same with and without a sign
        // An unsigned 200 passes through here as -56, which is the same byte.
        case 1: return store(value, static_cast<std::int8_t>(number));
        case 2: return store(value, static_cast<std::int16_t>(number));
        case 4: return store(value, static_cast<std::int32_t>(number));
        default: return store(value, number);
    }
}

// The text is fetched before its length, since fetching may convert the column to UTF-8 and the
// length must count the result. The view lasts only until the statement moves on, so callers copy
// what they keep.
std::string_view column_text(sqlite3_stmt* statement, int column) {
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement, column));
    return {text ? text : "", static_cast<std::size_t>(sqlite3_column_bytes(statement, column))};
}

std::string_view storage_class(int type) {
    switch (type) {
        case SQLITE_INTEGER: return "an integer";
        case SQLITE_FLOAT: return "a real number";
        case SQLITE_TEXT: return "a text";
        case SQLITE_NULL: return "NULL";
        default: return "a blob";
    }
}

// An unknown name leaves the value as it was, and Row::read turns the false into a mismatch error.
bool read_enumeration(const Type& type, void* value, std::string_view name) {
    for (std::size_t i = 0; i < type.names.size(); ++i)
        if (type.names[i] == name) {
            store_whole(type, value, static_cast<std::int64_t>(i));
            return true;
        }
    return false;
}

// False when what the column holds does not fit.
bool read_value(sqlite3_stmt* statement, int column, const Type& type, void* value) {
    // Asked before the value is fetched, since the answer is undefined after a conversion. The
    // checks below are needed because SQLite would convert without complaint, a text such as 'abc'
    // to the number 0.
    const int held = sqlite3_column_type(statement, column);
    switch (type.kind) {
        case Kind::optional:
            if (held != SQLITE_NULL) return read_value(statement, column, *type.element, type.add(value, {}));
            type.reset(value);
            return true;
        case Kind::boolean:
            if (held != SQLITE_INTEGER) return false;
            store(value, sqlite3_column_int64(statement, column) != 0);
            return true;
        case Kind::whole: {
            const std::int64_t number = sqlite3_column_int64(statement, column);
            if (held != SQLITE_INTEGER || !fits(type, number)) return false;
            store_whole(type, value, number);
            return true;
        }
        case Kind::real: {
            // A whole number is accepted too: a stored 80 reads as 80.0.
            if (held != SQLITE_FLOAT && held != SQLITE_INTEGER) return false;
            const double number = sqlite3_column_double(statement, column);
            type.bytes == 4 ? store(value, static_cast<float>(number)) : store(value, number);
            return true;
        }
        case Kind::text:
            if (held != SQLITE_TEXT) return false;
            *static_cast<std::string*>(value) = column_text(statement, column);
            return true;
        case Kind::json:
            if (held != SQLITE_TEXT) return false;
            static_cast<JsonText*>(value)->text = column_text(statement, column);
            return true;
        case Kind::enumeration:
            return held == SQLITE_TEXT && read_enumeration(type, value, column_text(statement, column));
        default: return false;
    }
}

}

Result<> Row::read(const Type& type, void* value) {
    if (type.kind == Kind::record) {
        for (const records::Field& field : type.fields) TRY(read(*field.type, field.member(value)));
        return {};
    }
    if (type.kind == Kind::list && type.length > 0) {
        for (std::size_t i = 0; i < type.length; ++i) TRY(read(*type.element, type.at(value, i)));
        return {};
    }
    if (type.kind == Kind::optional && type.element->length > 0) {
        const int end = column_ + static_cast<int>(type.element->length);
        // One NULL makes the whole list empty, but all its columns are used up: with four from
        // column 5 on and a NULL in 7, reading goes on at 9.
        for (int column = column_; column < end; ++column)
            if (sqlite3_column_type(statement_, column) == SQLITE_NULL) {
                column_ = end;
                type.reset(value);
                return {};
            }
        return read(*type.element, type.add(value, {}));
    }
    if (column_ >= sqlite3_data_count(statement_))
        return fail_with(code::mismatch, "The row has too few columns");
    const int column = column_++;
    if (read_value(statement_, column, type, value)) return {};
    return fail_with(
        code::mismatch,
        fmt::format("Column {} holds {} that does not read as {}", sqlite3_column_name(statement_, column),
                    storage_class(sqlite3_column_type(statement_, column)), type.name));
}

Result<> Row::end() const {
    // Catches a SELECT with a column too many; read has already refused one with too few.
    if (column_ == sqlite3_data_count(statement_)) return {};
    return fail_with(code::mismatch, "The row has more columns than are read");
}

void Statement::GiveBack::operator()(sqlite3_stmt* statement) const {
    if (!idle) {
        sqlite3_finalize(statement);
        return;
    }
    // The reset ends the statement's hold on the database, and clearing the bindings frees the
    // copied texts before it waits in the list.
    sqlite3_reset(statement);
    sqlite3_clear_bindings(statement);
    idle->push_back(statement);
}

Result<> Statement::bind_all(std::span<const Parameter> values) {
    // SQLite refuses to bind to a statement that is still running.
    sqlite3_reset(statement_.get());
    int mark = 0;
    for (const Parameter& value : values) {
        const int result = value.type_      ? bind_value(statement_.get(), mark, *value.type_, value.value_)
                           : value.is_text_ ? bind_text(statement_.get(), ++mark, value.text_)
                                            : sqlite3_bind_null(statement_.get(), ++mark);
        if (result != SQLITE_OK) return last_error(sqlite3_db_handle(statement_.get()));
    }
    // SQLite answers with the highest mark number, so a repeated ?4 counts once: saving a pressure
    // reference gives 15 values from the record, one for the rain and one for the game, for 17
    // marks. Without this check, marks that got no value would count as NULL.
    if (mark == sqlite3_bind_parameter_count(statement_.get())) return {};
    return fail_with(SQLITE_RANGE, fmt::format("The statement has {} marks and was given {} values",
                                               sqlite3_bind_parameter_count(statement_.get()), mark));
}

Result<bool> Statement::step() {
    switch (sqlite3_step(statement_.get())) {
        case SQLITE_ROW: return true;
        case SQLITE_DONE: return false;
        // Busy, interrupted and damaged all end here, and last_error marks the files of a damaged
        // one.
        default: return last_error(sqlite3_db_handle(statement_.get()));
    }
}

}
