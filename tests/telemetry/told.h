#pragma once
#include "telemetry/frame/told.h"

#include <stdexcept>

namespace telemetry {

// What the frame has to tell. Where it does not, the test fails.
template <class T>
const T& told(const Told<T>& value) {
    const T* told = value.if_told();
    return told ? *told : throw std::logic_error("not told");
}

}
