#pragma once
#include <algorithm>
#include <functional>
#include <utility>
#include <vector>

// As std::ranges::stable_sort, for records that are costly to move: each moves once, and none when they are
// in order already.
template <class Record, class Less = std::ranges::less, class Projection = std::identity>
void sort_large(std::vector<Record>& records, Less less = {}, Projection projection = {}) {
    if (std::ranges::is_sorted(records, less, projection)) return;
    std::vector<std::reference_wrapper<Record>> order(records.begin(), records.end());
    std::ranges::stable_sort(order, less,
                             [&](const Record& record) { return std::invoke(projection, record); });
    std::vector<Record> sorted;
    sorted.reserve(records.size());
    for (Record& record : order) sorted.push_back(std::move(record));
    records = std::move(sorted);
}
