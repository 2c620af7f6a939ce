#pragma once

namespace setups {

// In the samples and in the history, 0 stands for what the game does not tell.
template <class T>
[[nodiscard]] T or_zero(const T* told) {
    return told ? *told : T{};
}

}
