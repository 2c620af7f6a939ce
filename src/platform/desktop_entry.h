#pragma once
#include "base/result.h"

#include <filesystem>
#include <string>

namespace platform {

// Tells the desktop which windows belong to this entry of its menu. Only an entry that starts `program` is
// touched, and only when it says something else.
Result<> set_window_class(const std::filesystem::path& entry, const std::filesystem::path& program,
                          const std::string& window_class);

// Where the desktop finds the entry of that name, installed for all users.
Result<std::filesystem::path> installed_entry(const std::string& name);

}
