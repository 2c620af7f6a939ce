#pragma once
#include "database/database.h"
#include "database/sqlite/in_list.h"

namespace database {

extern const Sql car_models_tables;

// A game may call a car after its entry, "TF Sport 2025 #81:LM", and tell its model only in the garage. Rows
// keep the name that they were driven under; this says which names are the same car.
// True: that is news.
Result<bool> remember_car_model(Database& db, const CarName& car, std::string_view model);

// The car of session `s`: the same under all its names.
inline constexpr std::string_view model_of_session =
    "IFNULL((SELECT model FROM car_models WHERE name = s.car_name), s.car_name)";

// All of them, as a list to bind. A name without a model is the only one.
Result<std::string> names_of_car(Database& db, std::string_view name);
// The same for a table that holds `CarName::key`, or `CarName::display_name_of_key`.
Result<std::string> keys_of_car(Database& db, const CarName& car);
Result<std::string> display_names_of_car(Database& db, const CarName& car);

}
