/*
 * Makes the files that the hub does not have: blended voices, computed from pairs of plain styles
 * on the disk, and the filter bank, which needs no input. The installer hands both functions to
 * the fetch from the hub. The blends need the plain styles in voice_styles to be there first, and
 * a failure ends the work but leaves the blends already written.
 */
#include "ai_coach/models/made_files.h"

#include "ai_coach/models/download_error.h"
#include "ai_coach/models/mel_filters.h"
#include "base/record/json.h"
#include "platform/replace_file.h"
#include "voice/model/style.h"

#include <array>

namespace ai_coach {
namespace {

namespace fs = std::filesystem;

// Reads one batch only, so shape[0] is taken to be 1. With the shape {1, 2, 3}, row 1 gets the
// values 3 to 5.
voice::StyleComponent as_component(const platform::onnx::Tensor<float>& tensor) {
    const auto rows = static_cast<std::size_t>(tensor.shape[1]),
               columns = static_cast<std::size_t>(tensor.shape[2]);
    voice::StyleComponent component{.data = {{}}, .dims = {1, rows, columns}, .type = "float32"};
    for (std::size_t row = 0; row < rows; ++row) {
        const auto values = std::span(tensor.values).subspan(row * columns, columns);
        component.data[0].emplace_back(values.begin(), values.end());
    }
    return component;
}

Result<std::string> blend_of(const fs::path& styles, const std::string& one, const std::string& other) {
    const voice::Style a = TRY(voice::load_voice_style(styles, one)),
                       b = TRY(voice::load_voice_style(styles, other));
    const voice::Style mean = TRY(voice::average_styles(std::array{a, b}));
    return to_json(voice::VoiceStyleData{as_component(mean.ttl), as_component(mean.dp)});
}

// Gives the platform's error the code not_written, as callers expect a DownloadError.
Result<> write(const fs::path& file, std::string_view content) {
    if (const auto written = platform::replace_file(file, content); !written)
        return not_written("{}", written.error().text);
    return {};
}

}

Result<> make_voice_blends(const fs::path& voice_folder) {
    const fs::path styles = voice_folder / "voice_styles";
    for (const char kind : {'F', 'M'}) {
        for (char a = '1'; a <= '5'; ++a) {
            // Counting down to just above `a` takes each pair once and no voice with itself: 4 + 3
            // + 2 + 1 + 0 = 10 names for each kind, from F15 to F45 and from M15 to M45.
            for (char b = '5'; b > a; --b) {
                const std::string name{kind, a, b};
                const auto blend = blend_of(styles, {kind, a}, {kind, b});
                if (!blend) return not_created("Failed to blend the voice {}: {}", name, blend.error().text);
                TRY(write(styles / (name + ".json"), *blend));
            }
        }
    }
    return {};
}

Result<> make_mel_filters(const fs::path& speech_folder) {
    return write(speech_folder / "mel_filters.npy", mel_filters_npy());
}

}
