#pragma once
#include "base/record/describe.h"

#include <concepts>
#include <utility>

namespace telemetry {

// What a game may leave out. Whoever reads it says what happens without it: on purpose there is no
// comparison, no `value_or` and no way back to a bare number.
//
//     const float* fuel = frame.fuel.if_told();
//     if (!fuel) return;
//
//     if (frame.abs_in_action.is(true)) ...      // told, and just this; the only question to a yes or no
template <class T>
class Told {
public:
    constexpr Told() = default;                                            // not told
    constexpr Told(T value) : value_(std::move(value)), is_told_(true) {}  // so readers write `= 0.4F`
    // Not told, but in the JSON: a page knows what to make of it.
    [[nodiscard]] static constexpr Told only_for_pages(T value) {
        Told shown(std::move(value));
        shown.is_told_ = false;
        return shown;
    }

    [[nodiscard]] constexpr const T* if_told() const
        requires(!std::same_as<T, bool>)  // the pointer would be taken for the answer
    {
        return is_told_ ? &value_ : nullptr;
    }
    [[nodiscard]] constexpr bool is(const T& value) const { return is_told_ && value_ == value; }
    [[nodiscard]] constexpr bool is_told() const { return is_told_; }

private:
    T value_{};  // first: the JSON is written from here
    bool is_told_ = false;
};

}

// In JSON the number that it was: 0 when not told.
template <class T>
struct records::TypeOf<telemetry::Told<T>> {
    static constexpr const Type& type = type_of<T>;
};
