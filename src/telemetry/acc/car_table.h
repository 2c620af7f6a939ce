/*
 * Keeps the records side by side in a vector, for walking through them in a steady order, and a
 * map from car index to place in that vector, for finding one. Both members must change together:
 * each place in the map has to point at the record of that car.
 */
#pragma once
#include <cstdint>
#include <unordered_map>
#include <utility>
#include <vector>

namespace telemetry::acc {

// One record a car, in the order in which the cars first appeared, found by the game's index of the car.
template <class Record>
class CarTable {
public:
    void put(Record record) {
        Record& place = (*this)[record.car_index];
        place = std::move(record);
    }
    // The car's record, a fresh one if there was none.
    Record& operator[](std::uint16_t car_index) {
        // The size before the insertion is the place the new record will get. The record comes
        // with its default car_index, which the caller has to fill in, and a reference from an
        // earlier call may dangle once the vector grows.
        const auto [place, is_new] = places_.try_emplace(car_index, records_.size());
        if (is_new) records_.emplace_back();
        return records_[place->second];
    }
    [[nodiscard]] const Record* find(std::int64_t car_index) const {
        // Checked before the cast, which would turn 65536 into 0 and find another car.
        if (car_index < 0 || car_index > UINT16_MAX) return nullptr;
        const auto place = places_.find(static_cast<std::uint16_t>(car_index));
        return place == places_.end() ? nullptr : &records_[place->second];
    }
    template <class Predicate>
    void erase_if(Predicate goes) {
        std::erase_if(records_, goes);
        // An erasure moves the later records forward, so all places are worked out again from the
        // car_index each record holds.
        places_.clear();
        for (std::size_t i = 0; i < records_.size(); ++i) places_.emplace(records_[i].car_index, i);
    }
    void clear() {
        records_.clear();
        places_.clear();
    }
    [[nodiscard]] std::size_t size() const { return records_.size(); }
    [[nodiscard]] bool empty() const { return records_.empty(); }
    [[nodiscard]] auto begin() const { return records_.begin(); }
    [[nodiscard]] auto end() const { return records_.end(); }
    [[nodiscard]] auto begin() { return records_.begin(); }
    [[nodiscard]] auto end() { return records_.end(); }

private:
    std::vector<Record> records_;
    std::unordered_map<std::uint16_t, std::size_t> places_;
};

}
