#include "voice_model.h"

#include "onnx_writer.h"

#include <fmt/core.h>

#include <cstring>
#include <fstream>

namespace simulator {

namespace {

using Name = OnnxWriter::Name;
constexpr std::int64_t any = OnnxWriter::any_size, character_frames = 882,
                       spoken_character_frames = 3 * character_frames;

Name sum(OnnxWriter& m, const Name& value) { return m.op("ReduceSum", {value}, {{"keepdims", {0}}}); }

std::string duration_predictor(std::int64_t frames) {
    OnnxWriter m;
    m.input("text_ids", {1, any}, OnnxWriter::int64);
    const Name style = m.input("style_dp", {1, 2, 5}), mask = m.input("text_mask", {1, 1, any});
    const Name characters = m.op("Add", {sum(m, mask), m.floats({0.5F / static_cast<float>(frames)})});
    m.output("duration",
             m.op("Mul", {m.op("Mul", {characters, m.floats({static_cast<float>(frames) / 42'000})}),
                          sum(m, style)}));
    return m.bytes();
}

std::string text_encoder() {
    OnnxWriter m;
    const Name ids =
        m.op("Cast", {m.input("text_ids", {1, any}, OnnxWriter::int64)}, {{"to", {OnnxWriter::float32}}});
    const Name style = m.input("style_ttl", {1, 3, 4}), mask = m.input("text_mask", {1, 1, any});
    m.output("text_emb", m.op("Mul", {m.op("Add", {ids, sum(m, style)}), mask}));
    return m.bytes();
}

// The noise is gone only after the last step.
std::string vector_estimator() {
    OnnxWriter m;
    const Name noisy = m.input("noisy_latent", {1, 12, any}), text = m.input("text_emb", {1, 1, any});
    m.input("style_ttl", {1, 3, 4});
    m.input("text_mask", {1, 1, any});
    const Name mask = m.input("latent_mask", {1, 1, any}), one = m.floats({1});
    const Name step = m.op("Add", {m.input("current_step", {1}), one});
    const Name done = m.op("Div", {step, m.input("total_step", {1})});
    const auto length = [&](const Name& of) { return m.op("Gather", {m.op("Shape", {of}), m.wholes({2})}); };
    const Name lacking = m.op("Sub", {length(noisy), length(text)});
    const Name padded =
        m.op("Pad", {text, m.op("Concat", {m.wholes({0, 0, 0, 0, 0}), lacking}, {{"axis", {0}}})});
    const Name mixed =
        m.op("Add", {m.op("Mul", {noisy, m.op("Sub", {one, done})}), m.op("Mul", {padded, done})});
    m.output("denoised_latent", m.op("Mul", {mixed, mask}));
    return m.bytes();
}

std::string vocoder(std::int64_t frames) {
    OnnxWriter m;
    const Name mean = m.op("ReduceMean", {m.input("latent", {1, 12, any})}, {{"axes", {1}, true}});
    const Name level = m.op("Div", {m.op("Add", {mean, m.floats({0.5F})}), m.floats({32767})});
    const Name held = m.op("Expand", {m.op("Reshape", {level, m.wholes({-1, 1})}), m.wholes({1, frames})});
    m.output("wav_tts", m.op("Reshape", {held, m.wholes({1, -1})}));
    return m.bytes();
}

std::string style(const std::string& voice) {
    const int offset = voice == "F5" ? 20'000 : voice.size() == 2 && voice[0] == 'M' ? voice[1] - '1' : 0;
    return fmt::format(R"({{"style_ttl":{{"data":[[[{}]]],"dims":[1,3,4],"type":"float32"}},)"
                       R"("style_dp":{{"data":[[[1.0]]],"dims":[1,2,5],"type":"float32"}},"metadata":{{}}}})",
                       offset);
}

}

void write_voice_model(const std::filesystem::path& folder, bool takes_its_time) {
    const std::int64_t frames = takes_its_time ? spoken_character_frames : character_frames;
    const auto write = [&](const std::string& name, const std::string& content) {
        create_directories((folder / name).parent_path());
        std::ofstream(folder / name, std::ios::binary) << content;
    };
    write("onnx/tts.json",
          fmt::format(R"({{"version":"stand-in","ae":{{"sample_rate":44100,"base_chunk_size":{},"ldim":2}},)"
                      R"("ttl":{{"chunk_compress_factor":6,"latent_dim":2}}}})",
                      frames / 6));
    std::string index = "[0";
    for (int character = 1; character < 2432; ++character) index += fmt::format(",{}", character % 256);
    write("onnx/unicode_indexer.json", index + "]");
    for (const char set : {'F', 'M'})
        for (const int number : {1, 2, 3, 4, 5, 12, 13, 14, 15, 23, 24, 25, 34, 35, 45})
            write(fmt::format("voice_styles/{}{}.json", set, number),
                  style(fmt::format("{}{}", set, number)));
    write("onnx/duration_predictor.onnx", duration_predictor(frames));
    write("onnx/text_encoder.onnx", text_encoder());
    write("onnx/vector_estimator.onnx", vector_estimator());
    write("onnx/vocoder.onnx", vocoder(frames));
}

std::string read_speech(std::string_view pcm, int voice_offset) {
    std::string text;
    for (std::size_t at = 0; at + 4 <= pcm.size();) {
        std::int16_t sample = 0;
        std::memcpy(&sample, pcm.data() + at, sizeof sample);
        if (sample != 0) text += static_cast<char>(sample - voice_offset);
        at += 4 * (sample != 0 ? character_frames : 1);
    }
    return text;
}

}
