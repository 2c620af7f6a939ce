#pragma once
#include "base/assets.h"
#include "base/record/json.h"
#include "setups/log_target.h"

// The tables below assets/setups/. Some of them are made from the sheets there: tools/make_setup_tables.py.
namespace setups {

template <class Table>
[[nodiscard]] Result<Table> read_table(std::string_view name) {
    return from_json<Table>(TRY(asset(fmt::format("setups/{}.json", name))));
}

// One wrong value refuses a whole table, and the program goes on without it.
template <class Table>
[[nodiscard]] Table or_empty(Result<Table> table, std::string_view complaint) {
    if (table) return std::move(*table);
    setup_log.error("{}: {}", complaint, table.error().text);
    return {};
}

}
