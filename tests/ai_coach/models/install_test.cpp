#include "ai_coach/models/install.h"

#include "ai_coach/models/download.h"
#include "ai_coach/models/fetch.h"
#include "ai_coach/speech/filter_bank.h"
#include "base/log.h"
#include "base/text.h"
#include "base/texts.h"
#include "platform/read_file.h"
#include "platform/zip.h"
#include "simulator/http_server.h"

#include <gmock/gmock.h>

#include <fstream>
#include <numeric>

using namespace ai_coach;
using simulator::HttpServer;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
namespace fs = std::filesystem;

namespace {

const std::string network_error = "A network error interrupted the download. Please try again.";

std::string md5(std::string_view bytes) {
    Digest digest(Digest::Kind::md5);
    digest.add(bytes);
    return digest.finish_hex();
}

std::string style(double value) {
    return fmt::format(
        R"({{"style_ttl":{{"data":[[[{},1.0]]],"dims":[1,3,4],"type":"float32"}},"style_dp":{{"data":[[[{}]]],"dims":[1,2,5],"type":"float32"}}}})",
        value, 10 * value);
}

// The real catalogue, with small files on a hub of this machine that sends each graph through a redirect.
struct Installing : testing::Test {
    fs::path data = fs::path(testing::TempDir()) / "installing";
    fs::path voice = data / "models/supertonic", speech = data / "models/whisper/whisper-small";
    Guarded<std::map<std::string, HttpServer::Answer>> offered;
    HttpServer hub{0, [this](const std::string& path) {
                       const auto answers = offered.lock();
                       return answers->contains(path) ? answers->at(path) : HttpServer::Answer{"none", 404};
                   }};
    Catalogue catalogue = built_in_catalogue("").value();
    Texts texts{1};
    ManualClock clock;
    std::vector<float> percentages;
    std::vector<std::string> statuses;
    std::function<void()> at_progress = [] {};
    std::optional<ModelInstaller> installer;

    Installing() {
        fs::remove_all(data);
        catalogue.hub = fmt::format("http://127.0.0.1:{}", hub.port());
        for (auto* entry : {&catalogue.voice, &catalogue.speech, &catalogue.language_1b}) {
            for (HubFile& file : entry->files) {
                const std::string content = file.path.starts_with("voice_styles/")
                                                ? style(file.path[14] - '1')
                                                : "all of " + file.path;
                file.bytes = content.size();
                file.sha256 = sha256_hex(content);
                offer(entry->repositories.front(), file.path, {content});
            }
        }
    }
    static std::string address(const Repository& repository, const std::string& path) {
        return fmt::format("/{}/resolve/{}/{}", repository.name, repository.revision, path);
    }
    void offer(const Repository& repository, const std::string& path, const HttpServer::Answer& answer) {
        const std::string at = address(repository, path);
        const auto answers = offered.lock();
        (*answers)["/store" + at] = answer;
        (*answers)[at] = path.ends_with(".onnx")
                             ? HttpServer::Answer{.status = 302, .header = "Location: /store" + at}
                             : answer;
    }

    // The maker's server, with that archive.
    HttpServer::Answer& serve(CatalogueEntry& entry, const std::vector<platform::ZipFile>& files) {
        catalogue.server = catalogue.hub;
        const std::string archive = platform::make_zip(files).value();
        entry.md5_checksum = md5(archive);
        return (*offered.lock())["/" + entry.filename] = {archive};
    }
    // Each holds its own name.
    static std::vector<platform::ZipFile> files_of(CatalogueEntry& entry, const std::string& folder = {}) {
        std::vector<platform::ZipFile> files;
        for (NeededFile& file : entry.contents) {
            file.md5 = md5(file.name);
            files.push_back({folder + file.name, file.name});
        }
        return files;
    }

    ModelInstaller& models() {
        if (!installer)
            installer.emplace(catalogue, data, texts, clock,
                              [this](EventName event, const std::string& json) {
                                  if (event.text != download_progress.name) return statuses.push_back(json);
                                  percentages.push_back(from_json<DownloadProgress>(json)->percentage);
                                  at_progress();
                              });
        return *installer;
    }
    // Since the last call, and without the redirects.
    std::vector<std::string> asked() {
        std::vector<std::string> files;
        for (const std::string& request : std::exchange(*hub.requests.lock(), {}))
            if (!request.starts_with("GET /store"))
                files.push_back(fs::path(split(request, ' ')[1]).filename().string());
        return files;
    }
    std::vector<std::string> files_below(const fs::path& folder) const {
        std::vector<std::string> names;
        for (const auto& entry : fs::recursive_directory_iterator(folder))
            if (!entry.is_directory())
                names.push_back(entry.path().lexically_relative(folder).generic_string());
        std::ranges::sort(names);
        return names;
    }
    static void put(const fs::path& file, std::string_view content) {
        fs::create_directories(file.parent_path());
        std::ofstream(file) << content;
    }
};

TEST_F(Installing, the_voice_comes_from_the_hub_with_its_blends_under_one_bar) {
    put(voice / "onnx/.tmpAb12Cd", "left by a program that was closed");
    EXPECT_FALSE(models().voice_info().installed);
    EXPECT_THAT(files_below(voice), IsEmpty());
    EXPECT_THAT(asked(), IsEmpty());

    EXPECT_EQ(models().download_voice(), "The voice is ready.");
    EXPECT_TRUE(std::ranges::is_sorted(percentages));
    EXPECT_EQ(percentages.back(), 100);
    EXPECT_THAT(
        statuses,
        ElementsAre(
            R"({"model_id":"kokoro","status":"ready","progress":100.0,"message":"Supertonic TTS model ready"})"));
    EXPECT_EQ(files_below(voice).size(), 36U + 2) << "with the licence and the list";
    EXPECT_THAT(*platform::read_file(voice / "voice_styles/M13.json"),
                HasSubstr(R"("style_ttl":{"data":[[[1.0,1.0)"));
    EXPECT_THAT(*platform::read_file(voice / "voice_styles/F45.json"),
                HasSubstr(R"("style_dp":{"data":[[[35.0)"));
    EXPECT_TRUE(models().voice_info().installed);
    EXPECT_TRUE(models().check_supertonic_models());
    EXPECT_EQ(models().download_voice(), "The voice is already there.");
}

TEST_F(Installing, a_second_attempt_goes_on_where_the_first_broke) {
    const Repository& repository = catalogue.voice.repositories[0];
    const std::string third = "onnx/vector_estimator.onnx";
    offer(repository, third, {.body = "all of " + third, .missing = 9});
    EXPECT_EQ(models().download_voice().error().text, network_error);
    EXPECT_THAT(statuses, ElementsAre(HasSubstr(R"("status":"error","progress":null)")));
    EXPECT_THAT(files_below(voice / "onnx"), ElementsAre("duration_predictor.onnx", "text_encoder.onnx",
                                                         "tts.json", "unicode_indexer.json"));
    EXPECT_FALSE(models().check_supertonic_models());

    for (const std::string& wrong : {"All of " + third, "all of " + third + " and more", std::string()}) {
        offer(repository, third, {wrong});
        EXPECT_EQ(models().download_voice().error().text, "Download interrupted");
    }
    offer(repository, third, {"all of " + third});
    asked();
    EXPECT_TRUE(models().download_voice());
    EXPECT_THAT(asked(), ElementsAre("vector_estimator.onnx", "vocoder.onnx"));
}

TEST_F(Installing, a_line_that_breaks_off_brings_the_rest_by_itself) {
    const Repository& repository = catalogue.voice.repositories[0];
    const std::string third = "onnx/vector_estimator.onnx", content = "all of " + third;
    const std::size_t there = content.size() - 9;
    const auto outcome = [&](const HttpServer::Answer& next) {
        offer(repository, third, {.body = content, .missing = 9});
        asked();
        at_progress = [&] {
            const auto requests = hub.requests.lock();
            if (!requests->empty() && requests->back().find(third) != std::string::npos)
                offer(repository, third, next);
        };
        const auto done = models().download_voice();
        return done ? *done : done.error().text;
    };
    const auto rest = [&](const std::string& body) {
        return HttpServer::Answer{.body = body,
                                  .status = 206,
                                  .header = fmt::format("Content-Range: bytes {}-{}/{}", there,
                                                        content.size() - 1, content.size())};
    };
    EXPECT_EQ(outcome({content}), network_error) << "a server that only knows whole files";
    EXPECT_EQ(outcome(rest("of others")), "Download interrupted");
    EXPECT_FALSE(fs::exists(voice / third));
    EXPECT_EQ(outcome(rest(content.substr(there))), "The voice is ready.");
    EXPECT_EQ(platform::read_file(voice / third), content);
}

TEST_F(Installing, a_canceled_download_ends_and_leaves_no_half_of_a_file) {
    at_progress = [this] { models().cancel_download(); };
    EXPECT_EQ(models().download_voice().error().text, "Download canceled");
    EXPECT_THAT(files_below(voice), IsEmpty());
    EXPECT_EQ(asked().size(), 1U) << "and no other repository";
    at_progress = [] {};
    EXPECT_TRUE(models().download_voice());
}

TEST_F(Installing, what_leaves_no_room_on_the_disk_is_not_even_begun) {
    const std::uint64_t free_mb = fs::space(testing::TempDir()).available >> 20;
    catalogue.language_1b.files[0].bytes = (free_mb - 50) << 20;
    const auto refused = [&] { return models().download_language("1B").error().text; };
    EXPECT_EQ(refused(), "GGUF download failed: There is not enough free space on the disk.");
    catalogue.server = catalogue.hub;
    catalogue.language_1b.size_mb = free_mb + 50;
    installer.reset();
    EXPECT_EQ(refused(), "GGUF download failed: There is not enough free space on the disk.");
    EXPECT_THAT(asked(), IsEmpty());
}

TEST_F(Installing, the_archive_is_asked_when_the_first_repository_is_gone) {
    auto& repositories = catalogue.voice.repositories;
    repositories[1] = repositories[0];
    repositories[0].name = "gone";
    EXPECT_TRUE(models().download_voice());
    EXPECT_EQ(asked().size(), catalogue.voice.files.size() + 1);
}

TEST_F(Installing, a_damaged_file_from_the_hub_is_repaired_and_nothing_is_deleted) {
    ASSERT_TRUE(models().download_voice());
    put(voice / "onnx/tts.json", "All of onnx/tts.json");
    EXPECT_FALSE(models().check_supertonic_models());
    EXPECT_EQ(files_below(voice).size(), 38U);
    asked();
    EXPECT_EQ(models().download_voice(), "The voice is ready.");
    EXPECT_THAT(asked(), ElementsAre("tts.json"));

    const std::string list = *platform::read_file(voice / "installed.json");
    for (const std::string& wrong : {std::string("<html>"), replace_all(list, "LICENSE", "../LICENSE")}) {
        put(voice / "installed.json", wrong);
        EXPECT_FALSE(models().check_supertonic_models());
    }
}

TEST_F(Installing, a_folder_put_there_by_hand_only_has_to_be_complete) {
    catalogue.server = catalogue.hub;  // whose digests nobody filled in
    for (const NeededFile& file : catalogue.voice.contents) put(voice / file.name, "mine");
    EXPECT_TRUE(models().check_supertonic_models());
    fs::remove(voice / "voice_styles/M5.json");
    EXPECT_FALSE(models().check_supertonic_models());
    EXPECT_FALSE(models().download_voice());
    EXPECT_EQ(files_below(voice).size(), 35U);
}

TEST_F(Installing, speech_and_language_come_from_the_hub) {
    EXPECT_EQ(models().download_speech(), "Speech recognition is ready.");
    EXPECT_THAT(files_below(speech),
                ElementsAre("decoder_model.onnx", "decoder_with_past_model.onnx", "encoder_model.onnx",
                            "installed.json", "mel_filters.npy", "tokenizer.json"));
    EXPECT_TRUE(models().check_whisper_folder());

    const std::vector<float> filters = read_filter_bank(speech / "mel_filters.npy").value().weights;
    ASSERT_EQ(filters.size(), 80U * 201);
    EXPECT_NEAR(filters[1], 0.02486259, 1e-8);
    EXPECT_NEAR(filters[40 * 201 + 43], 0.01473557, 1e-8);
    EXPECT_NEAR(filters[79 * 201 + 192], 0.00316471, 1e-8);
    EXPECT_NEAR(std::accumulate(filters.begin(), filters.end(), 0.0), 1.999024, 1e-6);

    EXPECT_EQ(models().download_language("3B").error().text, "GGUF download failed: " + network_error);
    EXPECT_EQ(models().download_language("3b"), "The language model is ready.");
    EXPECT_THAT(statuses.back(), HasSubstr(R"("model_id":"3b","status":"ready")"));
    EXPECT_THAT(files_below(data / "models/llama-3.2"), ElementsAre("llama-3.2-1b-instruct-Q4_K_M.gguf"));
    EXPECT_EQ(models().download_language("1B"), "The language model is already there.");

    put(data / "models/llama-3.2/llama-3.2-1b-instruct-Q4_K_M.gguf", "half");
    EXPECT_FALSE(models().language_info("1B").installed);
    EXPECT_EQ(models().download_language("1B"), "The language model is ready.");
    EXPECT_TRUE(models().language_info("1B").installed);
}

TEST_F(Installing, an_archive_of_the_server_stays_inside_its_folder) {
    auto files = files_of(catalogue.speech, "whisper-small/");
    files.insert(
        files.begin(),
        {{"../evil", "x"}, {(data / "absolute").string(), "x"}, {"whisper-small/tokenizer.json", "older"}});
    HttpServer::Answer& archive = serve(catalogue.speech, files);
    for (const auto& [status, missing] : {std::pair{404, std::size_t{0}}, {200, archive.body.size() / 2}}) {
        offered.with([&, status = status, missing = missing](auto&) {
            archive.status = status, archive.missing = missing;
        });
        EXPECT_EQ(models().download_speech().error().text, "The download failed: " + network_error);
        EXPECT_THAT(files_below(data), IsEmpty());
    }
    offered.with([&](auto&) { archive.missing = 0; });
    EXPECT_EQ(models().download_speech(), "Speech recognition is ready.");
    EXPECT_EQ(files_below(data).size(), 5U);
    EXPECT_TRUE(models().check_whisper_folder());

    fs::remove(speech / "decoder_model.onnx");
    EXPECT_FALSE(models().check_whisper_folder());
    EXPECT_EQ(models().download_speech(), "Speech recognition is ready.");
    put(speech / "tokenizer.json", "damaged");
    EXPECT_FALSE(models().check_whisper_folder());
    EXPECT_FALSE(fs::exists(speech));
}

TEST_F(Installing, during_a_download_its_check_touches_nothing_and_no_other_starts) {
    serve(catalogue.speech, files_of(catalogue.speech, "whisper-small/"));
    put(speech / "encoder_model.onnx", "damaged");
    at_progress = [&] {
        EXPECT_FALSE(models().check_whisper_folder());
        EXPECT_TRUE(fs::exists(speech));
        EXPECT_EQ(models().download_voice().error().text, "Download already running");
    };
    EXPECT_TRUE(models().download_speech());
    EXPECT_FALSE(percentages.empty());
}

TEST_F(Installing, a_voice_that_the_makers_digests_prove_wrong_is_deleted) {
    auto files = files_of(catalogue.voice);
    serve(catalogue.voice, files);
    put(voice / catalogue.voice.filename, "stale");
    EXPECT_EQ(models().download_voice(), "The voice is ready.");
    EXPECT_EQ(files_below(voice).size(), 36U);
    fs::remove(voice / "voice_styles/M5.json");
    EXPECT_FALSE(models().check_supertonic_models());
    EXPECT_FALSE(fs::exists(voice));

    files[3].content = "other";
    serve(catalogue.voice, files);
    installer.reset();
    EXPECT_THAT(models().download_voice().error().text,
                HasSubstr("The downloaded files are damaged: Checksum mismatch: expected "));
    EXPECT_FALSE(fs::exists(voice));
}

TEST_F(Installing, without_a_digest_the_size_has_to_fit) {
    catalogue.server = catalogue.hub;
    catalogue.language_1b.size_mb = 1;
    const auto is_taken = [&](std::size_t bytes) {
        (*offered.lock())["/" + catalogue.language_1b.filename] = {std::string(bytes, 'x')};
        return models().download_language("1B").has_value();
    };
    EXPECT_FALSE(is_taken(600)) << "the log-in page of a hotel";
    EXPECT_FALSE(is_taken((1 << 20) + 104'858));
    const LogCapture log;
    EXPECT_FALSE(is_taken(3 << 20));
    EXPECT_TRUE(log.has("Download stopped"));
    EXPECT_TRUE(is_taken((1 << 20) - 104'857));
}

TEST(ProgressBar, waits_a_quarter_of_an_hour_for_a_line_that_has_brought_something) {
    ManualClock clock;
    const Emit pages = [](EventName, const std::string&) {};
    const std::atomic<bool> is_cancelled = false;
    ProgressBar bar(clock, pages, is_cancelled);
    EXPECT_FALSE(bar.may_line_return());
    for (const std::uint64_t done : {1, 2}) {
        bar.show(done, 3, 1);
        clock.advance(std::chrono::hours(8));  // the computer slept
        EXPECT_TRUE(bar.may_line_return());
        clock.advance(std::chrono::minutes(14));
        EXPECT_TRUE(bar.may_line_return());
        clock.advance(std::chrono::minutes(2));
        EXPECT_FALSE(bar.may_line_return());
    }
}

TEST(ModelCatalogue, tells_source_size_and_licence) {
    const auto told = [](const Catalogue& catalogue, const CatalogueEntry& entry) {
        const ModelInfo info = model_info(catalogue, entry, false);
        return fmt::format("{} {} {}", info.url, info.size_mb, info.licence);
    };
    const Catalogue hub = built_in_catalogue("").value();
    EXPECT_EQ(told(hub, hub.voice), "https://huggingface.co/Supertone/supertonic-3 383 OpenRAIL-M");
    EXPECT_EQ(told(hub, hub.speech), "https://huggingface.co/onnx-community/whisper-small 374 Apache 2.0");
    EXPECT_THAT(told(hub, hub.llm_model_entry("3B")),
                HasSubstr("3B-Instruct-GGUF 1925 Llama 3.2 Community License"));
    const Catalogue maker = built_in_catalogue("https://maker.example/").value();
    EXPECT_EQ(told(maker, maker.speech), "https://maker.example/whisper-small-int8.zip 256 Apache 2.0");
}

TEST(ModelDownload, logs_no_address) {
    EXPECT_EQ(redact_urls("for (https://a/b?key=1): see http://c now http://d"),
              "for ([url]): see [url] now [url]");
}

}
