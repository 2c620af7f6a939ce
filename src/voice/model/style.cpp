/*
 * Loads voice styles from JSON and blends them. A file is parsed, and tensor_of() makes each of
 * its two components a tensor whose number of values matches its shape. combined() relies on that
 * match when it joins two styles number by number, for the average as well as for the
 * exaggeration.
 */
#include "voice/model/style.h"

#include "base/record/json.h"
#include "platform/read_file.h"

#include <algorithm>

namespace voice {

using platform::onnx::Tensor;

namespace {

// The first of the dims is ignored, as the tensor's first dimension is 1 in any case. Dims of 1,
// 2, 3 give six values: data with five gets a zero at the end, data with seven is refused.
Result<Tensor<float>> tensor_of(const StyleComponent& component, std::string_view name) {
    constexpr std::uint64_t most_values = 1 << 22;  // the real voices have 12,800
    if (component.dims.size() < 3) return fail("{}: dims needs three entries", name);
    const std::uint64_t rows = component.dims[1], columns = component.dims[2];
    // Each side is tested before the product, which then stays within 2^44 and cannot wrap around
    // to a small number.
    if (rows > most_values || columns > most_values || rows * columns > most_values)
        return fail("{}: dims of {} by {} are too large", name, rows, columns);

    Tensor<float> tensor{.shape = {1, static_cast<std::int64_t>(rows), static_cast<std::int64_t>(columns)}};
    for (const auto& plane : component.data)
        for (const auto& row : plane) tensor.values.insert(tensor.values.end(), row.begin(), row.end());
    if (tensor.values.size() > rows * columns)
        return fail("{}: data has {} numbers, dims allow {}", name, tensor.values.size(), rows * columns);
    tensor.values.resize(rows * columns);
    return tensor;
}

// Applies `combine` to each pair of numbers in both tensors. `style` is the caller's copy or a
// moved value, so it can be overwritten in place.
template <class Combine>
Result<Style> combined(Style style, const Style& other, Combine combine) {
    for (const auto part : {&Style::ttl, &Style::dp}) {
        if ((style.*part).shape != (other.*part).shape) return fail("the voice styles differ in shape");
        std::vector<float>& values = (style.*part).values;
        std::ranges::transform(values, (other.*part).values, values.begin(), combine);
    }
    return style;
}

}

bool is_voice_id(std::string_view text) {
    return !text.empty() && text.size() <= 32 && std::ranges::all_of(text, [](char c) {
        // Plain ranges, unlike isalnum(), do not depend on the locale.
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_'
               || c == '-';
    });
}

Result<Style> load_voice_style_file(const std::filesystem::path& file) {
    const auto text = platform::read_file(file);
    if (!text) return fail("open voice style: {}", text.error().text);
    const auto data = TRY(from_json<VoiceStyleData>(*text));
    Tensor<float> ttl = TRY(tensor_of(data.style_ttl, "style_ttl"));
    Tensor<float> dp = TRY(tensor_of(data.style_dp, "style_dp"));
    return Style{std::move(ttl), std::move(dp)};
}

Result<Style> load_voice_style(const std::filesystem::path& styles_folder, std::string_view voice_id) {
    // Must come before the path is built: an id that passes has no dot or slash, so it cannot lead
    // out of the folder.
    if (!is_voice_id(voice_id)) return fail("open voice style: not a voice id");
    return load_voice_style_file(styles_folder / fmt::format("{}.json", voice_id));
}

Result<Style> average_styles(std::span<const Style> styles) {
    // Guards front() below, which needs at least one style. A single style comes back as its own
    // average.
    if (styles.empty()) return fail("there is no voice style to average");
    Style sum = styles.front();
    for (const Style& other : styles.subspan(1)) sum = TRY(combined(std::move(sum), other, std::plus()));
    for (Tensor<float>* tensor : {&sum.ttl, &sum.dp})
        for (float& value : tensor->values) value /= static_cast<float>(styles.size());
    return sum;
}

Result<Style> exaggerate_style(const Style& voice, const Style& average, float factor) {
    // A factor of 0 leaves the voice as it is. With 0.5, a value of 3 against a mean of 1 becomes
    // 4.
    return combined(voice, average, [factor](float own, float mean) { return own + (own - mean) * factor; });
}

}
