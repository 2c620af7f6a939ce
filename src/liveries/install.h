#pragma once
#include "liveries/folders.h"
#include "liveries/service_records.h"

class Texts;

// A livery gets into the game whole or not at all: it is unpacked beside its place, and changes places with
// its former version by two renames. Only one of these functions may run at a time.
namespace liveries {

// With a car file that wears it. Answers its folder. `is_recorded`: the store knows it as installed. A folder
// of that name that neither the store nor a car file knows is the driver's own, and stays.
[[nodiscard]] Result<Path> install_livery_bundle(const Path& liveries, const RemoteLivery& livery,
                                                 std::string_view bundle, const Texts& texts,
                                                 bool is_recorded = false);

// Of installs that the program did not live to end. A former version that has no successor goes back.
void clear_leftovers(const Path& liveries);
[[nodiscard]] bool is_of_an_install(const Path& folder);

}
