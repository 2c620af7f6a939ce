#include "broadcast/commentary/lines/pools.h"

#include "base/assets.h"
#include "base/text.h"

namespace commentary {

Result<Pools> Pools::read() {
    Pools all;
    for (const std::string_view name : asset_names("commentary/lines/")) {
        const std::string text = TRY(asset(name));
        std::vector<std::string>* pool = nullptr;
        for (const std::string_view line : split(text, '\n')) {
            if (line.starts_with('['))
                pool = &all.pools_[std::string(line.substr(1, line.find(']') - 1))];
            else if (pool && !line.empty())
                pool->emplace_back(line);
        }
    }
    return all;
}

const std::vector<std::string>& Pools::lines(std::string_view pool) const {
    static const std::vector<std::string> none;
    const auto found = pools_.find(pool);
    return found == pools_.end() ? none : found->second;
}

std::vector<std::string_view> Pools::names() const {
    std::vector<std::string_view> names;
    for (const auto& [name, lines] : pools_) names.emplace_back(name);
    return names;
}

}
