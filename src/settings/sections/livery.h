#pragma once
#include "base/record/describe.h"

#include <string>

namespace settings {

struct LiveryConfig {
    std::string id_salt;  // of this installation's livery identifiers; made at the first start
};
constexpr auto description(Of<LiveryConfig>) {
    return record("LiveryConfig", field<&LiveryConfig::id_salt>());
}

}
