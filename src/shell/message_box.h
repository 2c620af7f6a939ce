#pragma once
#include <string>

namespace shell {

// Stands until the user closes it. Without a screen the text goes to standard error.
void show_error_box(const std::string& caption, const std::string& text);

}
