/*
 * Reads the commentary assets into named pools of lines. A "[name]" line opens a pool and the
 * lines after it go there, up to the next such line or the end of the asset; text before the first
 * is ignored. The same name in two assets fills one pool.
 */
#include "broadcast/commentary/lines/pools.h"

#include "base/assets.h"
#include "base/text.h"

namespace commentary {

Result<Pools> Pools::read() {
    Pools all;
    for (const std::string_view name : asset_names("commentary/lines/")) {
        const std::string text = TRY(asset(name));
        constexpr std::string_view no_opinion = "~ ";
        // Stays valid while other pools are added, as a std::map does not move its elements.
        std::vector<Line>* pool = nullptr;
        for (std::string_view line : split(text, '\n')) {
            if (line.starts_with('['))
                pool = &all.pools_[std::string(line.substr(1, line.find(']') - 1))];
            else if (const bool is_marked = line.starts_with(no_opinion); pool && !line.empty())
                pool->push_back({std::string(line.substr(is_marked ? no_opinion.size() : 0)),
                                 !is_marked && line.find('{') != line.npos});
        }
    }
    return all;
}

const std::vector<Line>& Pools::lines(std::string_view pool) const {
    // Static, so that the returned reference outlives the call.
    static const std::vector<Line> none;
    const auto found = pools_.find(pool);
    return found == pools_.end() ? none : found->second;
}

std::vector<std::string_view> Pools::names() const {
    std::vector<std::string_view> names;
    // The views point at the map's own keys and live no longer than they do.
    for (const auto& [name, lines] : pools_) names.emplace_back(name);
    return names;
}

}
