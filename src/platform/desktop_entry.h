#pragma once
#include "base/result.h"

#include <filesystem>
#include <string>

namespace platform {

// Before the first window: by this the desktop knows what belongs to the program's entry in its menu.
[[nodiscard]] Result<> identify_process(const std::string& identifier);

// Tells the desktop which windows belong to this entry of its menu. Only an entry that starts `program` is
// touched, and only when it says something else.
Result<> set_window_class(const std::filesystem::path& entry, const std::filesystem::path& program,
                          const std::string& window_class);

// Where the desktop finds an entry, installed for all users: on Windows by its name in the product's folder,
// on Linux by the identifier.
Result<std::filesystem::path> installed_entry(const std::string& product, const std::string& name,
                                              const std::string& identifier);

}
