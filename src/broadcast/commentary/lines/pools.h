#pragma once
#include "base/result.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace commentary {

struct Line {
    std::string text;
    // Nobody says "exactly right" to a wish, a promise or a question ("~ Good luck to them."), nor to a
    // commonplace, which speaks of nobody.
    bool is_opinion = true;
};

// All lines of assets/commentary/lines, by the name of their pool.
class Pools {
public:
    [[nodiscard]] static Result<Pools> read();

    // Empty when there is no such pool
    [[nodiscard]] const std::vector<Line>& lines(std::string_view pool) const;
    [[nodiscard]] std::vector<std::string_view> names() const;

private:
    std::map<std::string, std::vector<Line>, std::less<>> pools_;
};

}
