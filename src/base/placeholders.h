#pragma once
#include "base/texts.h"

// In one pass: what a value brings along is never filled in itself. An unknown {name} stays.
[[nodiscard]] std::string fill_placeholders(std::string_view text, const NamedValues& values);
