#pragma once
#include <string>

namespace ai_coach {

// The speech model's filter bank as a NumPy file: 80 bands on Slaney's mel scale over the 201 frequencies of
// a 400-point Fourier transform at 16 kHz, as 32-bit floats, row by row.
[[nodiscard]] std::string mel_filters_npy();

}
