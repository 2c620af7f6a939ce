#include "ai_coach/models/made_files.h"

#include "ai_coach/models/download_error.h"
#include "ai_coach/models/mel_filters.h"
#include "base/record/json.h"
#include "platform/read_file.h"
#include "platform/replace_file.h"

#include <algorithm>

namespace ai_coach {
namespace {

namespace fs = std::filesystem;

struct StyleComponent {
    std::vector<std::vector<std::vector<float>>> data;
    std::vector<std::uint64_t> dims;
    std::string type;
};
constexpr auto description(Of<StyleComponent>) {
    using C = StyleComponent;
    return record("StyleComponent", field<&C::data>(required), field<&C::dims>(required),
                  field<&C::type>(required));
}
struct StyleFile {
    StyleComponent style_ttl, style_dp;
};
constexpr auto description(Of<StyleFile>) {
    return record("StyleFile", field<&StyleFile::style_ttl>(required), field<&StyleFile::style_dp>(required));
}

void blend(float& mean, float other) { mean = (mean + other) / 2; }
template <class Element>
void blend(std::vector<Element>& mean, std::vector<Element> other) {
    mean.resize(std::max(mean.size(), other.size()));  // what a file leaves out is zero
    other.resize(mean.size());
    for (std::size_t i = 0; i < mean.size(); ++i) blend(mean[i], std::move(other[i]));
}

Result<> write(const fs::path& file, std::string_view content) {
    if (const auto written = platform::replace_file(file, content); !written)
        return not_written("{}", written.error().text);
    return {};
}

}

Result<> make_voice_blends(const fs::path& voice_folder) {
    constexpr std::size_t voices_of_a_kind = 5;
    const auto file_of = [&](const std::string& voice) {
        return voice_folder / "voice_styles" / (voice + ".json");
    };
    for (const char kind : {'F', 'M'}) {
        std::vector<StyleFile> plain;
        for (std::size_t number = 1; number <= voices_of_a_kind; ++number) {
            auto style = platform::read_file(file_of(fmt::format("{}{}", kind, number)))
                             .and_then(from_json<StyleFile>);
            if (!style)
                return not_created("Failed to read the voice {}{}: {}", kind, number, style.error().text);
            plain.push_back(std::move(*style));
        }
        for (std::size_t a = 0; a < plain.size(); ++a) {
            for (std::size_t b = a + 1; b < plain.size(); ++b) {
                StyleFile mean = plain[a];
                blend(mean.style_ttl.data, plain[b].style_ttl.data);
                blend(mean.style_dp.data, plain[b].style_dp.data);
                TRY(write(file_of(fmt::format("{}{}{}", kind, a + 1, b + 1)), to_json(mean)));
            }
        }
    }
    return {};
}

Result<> make_mel_filters(const fs::path& speech_folder) {
    return write(speech_folder / "mel_filters.npy", mel_filters_npy());
}

}
