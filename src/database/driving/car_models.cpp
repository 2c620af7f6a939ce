/*
 * Keeps which names stand for the same car model, and turns one name into all names of that car,
 * as a JSON list for a query to bind. The lookups share one query and differ only in the form in
 * which they give the names.
 */
#include "database/driving/car_models.h"

#include "base/record/json.h"

namespace database {

constinit const Sql car_models_tables = R"sql(
CREATE TABLE IF NOT EXISTS car_models (
    name TEXT PRIMARY KEY,  -- as the game has it, and as sessions do
    model TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS idx_car_models ON car_models(model);
)sql";

namespace {

Result<std::vector<std::string>> names_of(Database& db, std::string_view name) {
    // UNION keeps the name itself in the list when the table does not know it, and drops the
    // duplicate when it does.
    return db.rows<std::string>(
        "SELECT ?1 UNION "
        "SELECT same.name FROM car_models this JOIN car_models same USING (model) WHERE this.name = ?1",
        name);
}

Result<std::string> keys(Database& db, const CarName& car, std::string (CarName::*key)() const) {
    auto names = TRY(names_of(db, car.text));
    for (std::string& name : names) name = (CarName{name}.*key)();
    return to_json(names);
}

}

Result<bool> remember_car_model(Database& db, const CarName& car, std::string_view model) {
    // A row that has this model already is left alone, so a repeated call changes 0 rows and gives
    // false.
    return TRY(db.change(
               "INSERT INTO car_models (name, model) VALUES (?1, ?3), (?2, ?3) "
               "ON CONFLICT (name) DO UPDATE SET model = excluded.model WHERE model <> excluded.model",
               car.text, car.display_name(), model))
           > 0;
}

Result<std::string> names_of_car(Database& db, std::string_view name) {
    return to_json(TRY(names_of(db, name)));
}

Result<std::string> keys_of_car(Database& db, const CarName& car) { return keys(db, car, &CarName::key); }

Result<std::string> display_names_of_car(Database& db, const CarName& car) {
    return keys(db, car, &CarName::display_name_of_key);
}

}
