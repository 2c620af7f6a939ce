#pragma once
#include "base/record/describe.h"
#include "base/result.h"
#include "platform/onnx.h"

#include <filesystem>
#include <span>
#include <string_view>

// What makes one voice differ from another: voice_styles/<voice id>.json in the model's folder.
namespace voice {

struct StyleComponent {
    std::vector<std::vector<std::vector<float>>> data;
    std::vector<std::uint64_t> dims;
    std::string type;
};
constexpr auto description(Of<StyleComponent>) {
    return record("StyleComponent", field<&StyleComponent::data>(required),
                  field<&StyleComponent::dims>(required), field<&StyleComponent::type>(required));
}

struct VoiceStyleData {
    StyleComponent style_ttl, style_dp;
};
constexpr auto description(Of<VoiceStyleData>) {
    return record("VoiceStyleData", field<&VoiceStyleData::style_ttl>(required),
                  field<&VoiceStyleData::style_dp>(required));
}

// Both have the shape (1, rows, columns).
struct Style {
    platform::onnx::Tensor<float> ttl;  // how it sounds
    platform::onnx::Tensor<float> dp;   // how fast it speaks

    bool operator==(const Style&) const = default;
};

// 1 to 32 letters, digits, _ or -: ids come from outside and become file names.
[[nodiscard]] bool is_voice_id(std::string_view text);

[[nodiscard]] Result<Style> load_voice_style_file(const std::filesystem::path& file);
[[nodiscard]] Result<Style> load_voice_style(const std::filesystem::path& styles_folder,
                                             std::string_view voice_id);

// Both fail for styles of unlike shapes.
[[nodiscard]] Result<Style> average_styles(std::span<const Style> styles);
// Moves a voice away from the average one, which makes it livelier.
[[nodiscard]] Result<Style> exaggerate_style(const Style& voice, const Style& average, float factor);

}
