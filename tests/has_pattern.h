#pragma once
#include "base/pattern.h"

#include <gmock/gmock.h>

// GoogleTest's own patterns know next to nothing on Windows.
MATCHER_P(HasPattern, pattern, "") { return !Pattern(pattern).matches(arg).empty(); }
