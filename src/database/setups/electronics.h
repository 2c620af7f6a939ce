#pragma once
#include "database/database.h"

namespace database {

extern const Sql electronics_tables;

// The levels that the driver chose, for the next setup that is exported. The names are stored as they are.
struct ElectronicsKey {
    std::string track;
    std::string car;
    std::string weather;
    std::string session_type;
};
constexpr auto description(Of<ElectronicsKey>) {
    using R = ElectronicsKey;
    return record("ElectronicsKey", field<&R::track>(), field<&R::car>(), field<&R::weather>(),
                  field<&R::session_type>());
}
struct ElectronicsLevels {
    std::int32_t tc = 0, tc2 = 0, abs = 0, ecu_map = 0;
};
constexpr auto description(Of<ElectronicsLevels>) {
    using R = ElectronicsLevels;
    return record("ElectronicsLevels", field<&R::tc>(), field<&R::tc2>(), field<&R::abs>(),
                  field<&R::ecu_map>());
}

// Those of the newest session of another kind, if there was none of this one.
Result<std::optional<ElectronicsLevels>> get_electronics_preference(Database& db, const ElectronicsKey& key);
// Not when no car has such levels, or TC or ABS is off.
[[nodiscard]] bool can_be_preferred(const ElectronicsLevels& levels);
// False: they cannot.
Result<bool> save_electronics_preference(Database& db, const ElectronicsKey& key,
                                         const ElectronicsLevels& levels);

// The brake bias that the driver chose, in every kind of session.
Result<std::optional<float>> get_brake_bias_preference(Database& db, const ElectronicsKey& key);
Result<> save_brake_bias_preference(Database& db, const ElectronicsKey& key, float front_percent);

}
