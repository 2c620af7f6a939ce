#pragma once
#include "base/result.h"

namespace database {

// Error::code of whatever SQLite refuses is its primary result code. These are the ones that somebody tells
// apart, or gives.
namespace code {
inline constexpr int error = 1;  // of the statement, or of the tables that it names
inline constexpr int aborted = 4;
inline constexpr int busy = 5;
inline constexpr int locked = 6;
inline constexpr int read_only = 8;
inline constexpr int interrupted = 9;
inline constexpr int input_output = 10;
inline constexpr int corrupt = 11;
inline constexpr int full = 13;
inline constexpr int cannot_open = 14;
inline constexpr int constraint = 19;
inline constexpr int mismatch = 20;  // also: a stored value that does not fit the record it is read into
inline constexpr int not_a_database = 26;
}

inline bool is_held_elsewhere(const Error& error) {
    return error.code == code::busy || error.code == code::locked;
}
inline bool is_damaged(const Error& error) {
    return error.code == code::corrupt || error.code == code::not_a_database;
}

}
