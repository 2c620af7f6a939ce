#include "voice/engine.h"

#include "base/log.h"
#include "simulator/onnx_writer.h"
#include "voice/model/takes.h"
#include "voice/stand_ins.h"

#include <gmock/gmock.h>

#include <cmath>

namespace voice {
namespace {

using simulator::OnnxWriter;
using simulator::read_speech;
using testing::HasSubstr;

struct Engine : testing::Test, VoiceFolder {
    Result<Clip> say(const Utterance& utterance) {
        return TRY(TtsEngine::load(model, cache)).synthesize(utterance);
    }
    std::string error_of(const Utterance& utterance = {"Box now.", "M13"}) {
        const auto clip = say(utterance);
        return clip ? "none" : clip.error().text;
    }
    LogCapture log;
};

TEST_F(Engine, speaks_the_normalised_text_sentence_by_sentence) {
    const Clip clip = say({"Final lap. P2!", "M13"}).value();
    EXPECT_EQ(read_speech(*clip), "<en>Final lap.</en><en>P two!</en>");
    // A tagged character lasts 882 frames: "<en>Final lap.</en>" has 19 characters and "<en>P
    // two!</en>" has 15. The 13,230 frames between the sentences are 0.3 s at 44,100 Hz.
    EXPECT_EQ(clip->size(), ((19 + 15) * 882 + 13'230) * frame_bytes);
    EXPECT_EQ(read_speech(*say({"1 Runde", "M13", "de"}).value()), "<de>eine Runde.</de>");
    // Empty text still gives a clip, and an unknown language falls back to English.
    EXPECT_EQ(read_speech(*say({"", "M13", "xx"}).value()), "<en></en>");
}

TEST_F(Engine, expression_moves_a_voice_away_from_the_average) {
    for (const auto& [expression, offset] : {std::pair{0.0F, 4}, {1.0F, 6}, {9.0F, 9}, {-1.0F, 4}, {NAN, 4}})
        EXPECT_EQ(read_speech(*say({"Go.", "M5", "en", 1.1F, expression}).value(), offset), "<en>Go.</en>");
}

TEST_F(Engine, what_was_spoken_once_comes_from_the_disk) {
    const auto file = cache / "f3f2597757975a2f9b933f3f8f56f8ce065b039192c76df7993095b27eae556b.pcm";
    create_directories(cache);
    // Three bytes are no whole number of 4-byte frames, so this entry has to be replaced. The new
    // size is 17 tagged characters x 882 frames x 4 bytes = 59,976.
    std::ofstream(file) << "odd";
    const Clip first = say({"Box now.", "M13"}).value();
    EXPECT_EQ(file_size(file), 59'976U);
    // Without its style the voice can't be rendered any more, so a clip that still comes must come
    // from the disk. The missing full stop, "ko" and speed 2.0 lead to the same entry; speed 1.04
    // has its own and fails.
    remove(model / "voice_styles/M13.json");
    EXPECT_EQ(*say({"Box now", "M13", "ko", 2.0F}).value(), *first);
    EXPECT_THAT(error_of({"Box now.", "M13", "en", 1.04F}),
                HasSubstr("TTS voice 'M13' not found: open voice style"));
}

TEST_F(Engine, speaks_without_a_cache) {
    // tts.json is a regular file, so no folder can be made beneath it.
    cache = model / "onnx/tts.json/cache";
    EXPECT_EQ(error_of(), "none");
    EXPECT_TRUE(log.has("[TTS] Disk cache unavailable at "));
}

TEST_F(Engine, pruning_takes_the_oldest_clips_and_older_generations) {
    create_directories(cache / "folder");
    create_directories(root / "supertonic2/a");
    for (int age = 0; age < 6; ++age) {
        const auto file = cache / std::to_string(age);
        std::ofstream(file).close();
        resize_file(file, 100'000'000);
        // This has to follow resize_file, which sets the write time to now.
        last_write_time(file, last_write_time(file) - std::chrono::hours(age));
    }
    prune_speech_cache(cache);
    // The first call brings 600 MB down to the budget of 500 MB by deleting "5", the oldest. The
    // second finds nothing over budget, hence one log line.
    prune_speech_cache(cache);
    EXPECT_EQ(log.count("[TTS] Pruned "), 1U);
    EXPECT_TRUE(log.has("Pruned 100 MB from disk cache (was 600 MB, budget 500 MB)"));
    EXPECT_TRUE(exists(cache / "4") && exists(cache / "folder"));
    EXPECT_FALSE(exists(cache / "5") || exists(root / "supertonic2"));
}

TEST_F(Engine, a_voice_id_is_never_a_path) {
    // From inside voice_styles the first id would lead to an existing file, and joining a path
    // with an absolute one drops the left side. Both have to end like an unknown voice.
    for (const std::string& id : {std::string("../voice_styles/M13"), std::string("/dev/zero"), std::string(),
                                  (model / "voice_styles/M1.json").string()})
        EXPECT_THAT(error_of({"Go.", id}), HasSubstr("' not found: open voice style"));
}

TEST_F(Engine, an_endless_sentence_is_refused) {
    EXPECT_THAT(error_of({std::string(100'000, 'a'), "M13"}), HasSubstr("more than 2000 characters"));
}

TEST_F(Engine, bad_files_are_errors) {
    // Doubled braces are literal ones for fmt. The size goes into two fields, so a huge one also
    // tests their product.
    const auto config = [](std::string_view rate, std::string_view size) {
        return fmt::format(R"({{"ae":{{"sample_rate":{0},"base_chunk_size":147}},)"
                           R"("ttl":{{"chunk_compress_factor":{1},"latent_dim":{1}}}}})",
                           rate, size);
    };
    // Fewer numbers than the dims ask for get past the parser: two for 1 x 2 x 5 reach the
    // duration, while two for 1 x 1 x 1 are refused.
    const auto style = [](std::string_view data, std::string_view dims) {
        return fmt::format(R"({{"style_ttl":{{"data":[[[0]]],"dims":[1,3,4],"type":""}},)"
                           R"("style_dp":{{"data":[[[{}]]],"dims":[{}],"type":""}}}})",
                           data, dims);
    };
    const auto vocoder = [](const char* input, OnnxWriter::Type type, const char* output) {
        OnnxWriter m;
        m.output(output, m.input(input, {1, 12, OnnxWriter::any_size}, type), type);
        return m.bytes();
    };
    // In the dims case, 4294967296 squared is 2^64, which wraps to 0 in 64 bits, so the product
    // must be checked before it is used. Two values of 3e38 add up to more than a float holds,
    // about 3.4e38, hence the infinite duration.
    const std::array<std::string, 3> cases[] = {
        {"onnx/tts.json", config("44100.0", "6"), "Failed to load Supertonic TTS: tts.json: "},
        {"onnx/tts.json", R"({"ae":{}})", "sample_rate"},
        {"onnx/tts.json", config("44100", "0"), "TTS synthesis failed: "},
        {"onnx/tts.json", config("-1", "6"), "TTS synthesis failed: "},
        {"onnx/tts.json", config("44100", "2147483647"), "too large"},
        {"onnx/unicode_indexer.json", "[1,", "line 1"},
        {"onnx/vocoder.onnx", "\x08", "Failed to load Supertonic TTS: "},
        {"onnx/vocoder.onnx", vocoder("other", OnnxWriter::float32, "wav_tts"), "'latent'"},
        {"onnx/vocoder.onnx", vocoder("latent", OnnxWriter::int64, "wav_tts"), "'latent'"},
        {"onnx/vocoder.onnx", vocoder("latent", OnnxWriter::float32, "other"), "wav_tts"},
        {"voice_styles/M13.json", style("1", "1,2"), "three entries"},
        {"voice_styles/M13.json", style("1", "1,4294967296,4294967296"), "too large"},
        {"voice_styles/M13.json", style("1,2", "1,1,1"), "data has 2 numbers"},
        {"voice_styles/M13.json", style("1", "1,2,6"), "style_dp"},
        {"voice_styles/M13.json", style("1e4", "1,2,5"), "'duration' is "},
        {"voice_styles/M13.json", style("3e38,3e38", "1,2,5"), "'duration' is inf"}};
    for (const auto& [file, content, error] : cases) {
        // Writes the whole model again, so that the bad file of the previous case can't cause this
        // error.
        simulator::write_voice_model(model);
        write(file, content);
        EXPECT_THAT(error_of(), HasSubstr(error)) << content;
    }
    remove(model / "onnx/text_encoder.onnx");
    EXPECT_THAT(error_of(), HasSubstr("text_encoder.onnx` does not exist"));
}

// Loud, and then so many dB quieter, but below what counts as loud
std::vector<float> falling_by(float db) {
    std::vector<float> samples(880, 0.005F);
    // A fall of 20 dB is a factor of 10: from 0.05 to 0.005.
    std::fill_n(samples.begin(), 440, 0.005F * std::pow(10.0F, db / 20));
    return samples;
}

TEST(Takes, the_first_clean_one_or_the_least_bad_is_kept) {
    EXPECT_EQ(tts_tail_artifact_db(std::vector<float>(100)), 0);
    // Silence has no cliff at all, while a take that is still loud at its very end is the worst
    // there can be.
    EXPECT_EQ(tts_tail_artifact_db(std::vector<float>(100, 0.5F)), INFINITY);
    // Cliffs of the takes in order, the one kept, and the log text. 19 dB passes at once and
    // without a word; 25 dB is not clean.
    const std::tuple<std::vector<float>, float, std::string> cases[] = {
        {{19}, 19, ""},
        {{30, 15}, 15, "Go. rendered at seed 21 (tail cliff 15.0 dB)"},
        {{30, 28, 25, 25}, 25, "seed 256 (tail cliff 25.0 dB, no seed was clean, kept the lowest)"},
        {{30}, 30, "seed 1000 (tail cliff 30.0 dB, no"}};  // the second take fails
    for (const auto& [cliffs, kept, told] : cases) {
        const LogCapture log;
        std::size_t made = 0;
        const auto take =
            best_take("Go.", [&, &cliffs = cliffs](std::uint64_t) -> Result<std::vector<float>> {
                if (made == cliffs.size()) return fail("no more");
                return falling_by(cliffs[made++]);
            });
        EXPECT_NEAR(tts_tail_artifact_db(take.value()), kept, 0.01);
        EXPECT_EQ(log.count("CVX-5229"), told.empty() ? 0U : 1U);
        EXPECT_THAT(log.text(), HasSubstr(told));
    }
}

TEST(Clips, samples_are_clamped) {
    // 2 is held at 1 and gives 32767, minus infinity gives -32767, and NaN becomes silence. Each
    // sample is written to both channels, and the length is given because the literal contains
    // zero bytes.
    EXPECT_EQ(pcm_of(std::vector<float>{2, -INFINITY, NAN}),
              std::string("\xff\x7f\xff\x7f\x01\x80\x01\x80\0\0\0\0", 12));
}

TEST(Clips, long_speech_is_cut_between_sentences) {
    const std::string sentence(4'000'000, 'a'), gap(sentence_gap_frames * frame_bytes, '\0');
    std::vector<std::size_t> sizes;
    for (const Clip& piece :
         playable_pieces(std::make_shared<std::string>(sentence + gap + sentence + sentence)))
        sizes.push_back(piece->size());
    // The first cut falls in the gap, which is dropped. The next 8,000,000 bytes have no gap, so
    // they are cut at the limit of 1,440,000 frames x 4 bytes = 5,760,000.
    EXPECT_THAT(sizes, testing::ElementsAre(4'000'000, 5'760'000, 2'240'000));
}

}
}
