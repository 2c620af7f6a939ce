#pragma once
#include "base/result.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace commentary {

// All lines of assets/commentary/lines, by the name of their pool.
class Pools {
public:
    [[nodiscard]] static Result<Pools> read();

    // Empty when there is no such pool
    [[nodiscard]] const std::vector<std::string>& lines(std::string_view pool) const;
    [[nodiscard]] std::vector<std::string_view> names() const;

private:
    std::map<std::string, std::vector<std::string>, std::less<>> pools_;
};

}
