/*
 * Loads the mel filter weights from a NumPy file. The raw bytes are checked from the outside in:
 * the magic, the header's length, the header's text, then the amount of data against the shape.
 * Only a table that passes, with the expected number of columns, is copied into the bank.
 */
#include "ai_coach/speech/filter_bank.h"

#include "base/numbers.h"
#include "base/text.h"
#include "platform/read_file.h"

#include <bit>
#include <cstring>

namespace ai_coach {
namespace {

struct Matrix {
    std::size_t rows = 0, columns = 0;
    // A view into the file's content, which must outlive it.
    std::string_view bytes;
};

// The header is a Python dictionary: {'descr': '<f4', 'fortran_order': False, 'shape': (80, 201), }
Result<Matrix> shape_in(std::string_view written) {
    // Without blanks the searches don't depend on spacing: the shape above becomes
    // "'shape':(80,201)".
    const std::string header = replace_all(written, " ", "");
    if (header.find("'descr':'<f4'") == header.npos) return fail("the values are no 32-bit floats");
    if (header.find("'fortran_order':False") == header.npos)
        return fail("the values do not stand row by row");
    constexpr std::string_view key = "'shape':(";
    const std::size_t found = header.find(key);
    const auto rest = found == header.npos ? "" : std::string_view(header).substr(found + key.size());
    const auto sizes = split(rest.substr(0, rest.find(')')), ',');
    // What is no number counts as 0 and is refused below, where the count is checked before either
    // index is used.
    const auto size = [&](std::size_t i) { return number_from<std::uint32_t>(sizes[i]).value_or(0); };
    if (sizes.size() != 2 || size(0) == 0 || size(1) == 0) return fail("it is no table of two dimensions");
    return Matrix{size(0), size(1)};
}

Result<Matrix> parse_npy(std::string_view file) {
    static_assert(std::endian::native == std::endian::little);
    constexpr std::string_view magic = "\x93NUMPY";
    constexpr std::size_t length_at = magic.size() + 2;  // behind the version
    if (!file.starts_with(magic) || file.size() < length_at + 4) return fail("it is no NumPy file");
    // Version 1 writes the length in two bytes, later ones in four. Two bytes fill the low half of
    // the zeroed `length`, which is right only in little-endian order.
    const std::size_t length_bytes = file[magic.size()] == 1 ? 2 : 4;
    std::uint32_t length = 0;
    std::memcpy(&length, file.data() + length_at, length_bytes);
    file.remove_prefix(length_at + length_bytes);
    if (length > file.size()) return fail("its header is longer than the file");
    Matrix matrix = TRY(shape_in(file.substr(0, length)));
    matrix.bytes = file.substr(length);
    // 80 by 201 takes 16080 values, or 64320 bytes. The remainder catches a value cut short, which
    // the division would hide.
    if (matrix.bytes.size() % sizeof(float) != 0
        || matrix.bytes.size() / sizeof(float) != matrix.rows * matrix.columns)
        return fail("it does not hold {} by {} values", matrix.rows, matrix.columns);
    return matrix;
}

}

Result<FilterBank> read_filter_bank(const std::filesystem::path& file) {
    const auto content = platform::read_file(file);
    if (!content) return fail("mel filters {}: {}", file.string(), content.error().text);
    const auto matrix = parse_npy(*content);
    if (!matrix) return fail("parse mel filters: {}", matrix.error().text);
    if (matrix->columns != FilterBank::frequencies)
        return fail("mel filterbank has {} freq bins, expected {}", matrix->columns, FilterBank::frequencies);
    FilterBank bank{std::vector<float>(matrix->rows * matrix->columns)};
    // Copied bytewise, as the view needn't be aligned for floats. The size check in `parse_npy`
    // keeps this within `weights`.
    std::memcpy(bank.weights.data(), matrix->bytes.data(), matrix->bytes.size());
    return bank;
}

}
