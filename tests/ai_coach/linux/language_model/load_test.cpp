/*
 * Checks the loading of a model and what a failed or interrupted load leaves behind: the error
 * text, the waiting time, the event for the pages, the report and the sentinel file. The sentinel
 * is written for a load and removed when it ends, so one found at the next start means that the
 * process died in between. The tests play such failures with files of a chosen size, a clock moved
 * by hand and sentinels written directly.
 */
#include "ai_coach/language_model/management.h"
#include "ai_coach/linux/language_model/stand_in_model.h"
#include "base/reports.h"
#include "base/text.h"

#include <sys/stat.h>

using namespace ai_coach;
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;
namespace fs = std::filesystem;

namespace {

struct Loading : WithStandInModel {
    const fs::path sentinel = fs::path(folder) / "ai_coach_load_sentinel.json";

    // Makes a file of the wanted size without writing that much: a few bytes that are no model,
    // then stretched. The shift by 20 turns megabytes into bytes.
    static void put(const fs::path& file, std::uintmax_t megabytes) {
        fs::create_directories(file.parent_path());
        std::ofstream(file) << "<html>";
        fs::resize_file(file, megabytes << 20);
    }
    // Moves the clock on first, because a load within 30 seconds of a failure would return the
    // waiting message and hide the one wanted.
    std::string failure_of(const std::string& path) {
        clock.advance(30s);
        configure([&](settings::AICoachConfig& config) { config.model_path = path; });
        const Result<> loaded = model.load(LoadFor::request);
        return loaded ? "loaded" : loaded.error().text;
    }
};

TEST_F(Loading, a_truncated_model_is_deleted_and_the_next_load_has_to_wait) {
    Texts real_texts(1);
    CoachModel coach(folder, *settings, real_texts, clock, pages);
    // One megabyte below the 350 that a model must have.
    put(model_file, 349);
    const std::string corrupt =
        "Model failed to load: Model file was corrupt (349 MB, expected 350+ MB). It has been deleted -- "
        "please "
        "re-download from Settings.";
    EXPECT_EQ(coach.load(LoadFor::request).error().text, corrupt);
    EXPECT_FALSE(exists(model_file));
    EXPECT_FALSE(exists(sentinel));
    EXPECT_THAT(events,
                ElementsAre(R"(ai_coach_load_failed{"retry_after_seconds":30,"error":")" + corrupt + "\"}"));

    // The steps add up, and the wait told is the whole seconds left plus one: after 1 ms 29.999 s
    // are left, told as 30; after 10 s exactly 20, told as 21; after 10.5 s 19.5, told as 20.
    for (const auto& [later, wait] :
         {std::pair{1ms, "in 30 seconds"}, {9'999ms, "in 21 seconds"}, {500ms, "in 20 seconds"}}) {
        clock.advance(later);
        EXPECT_THAT(coach.load(LoadFor::request).error().text, HasSubstr(wait));
    }
    // Completes the 30 seconds since the failure. The refused attempts didn't start the wait anew,
    // so this load looks for the file and finds it gone.
    clock.advance(19'500ms);
    EXPECT_EQ(coach.load(LoadFor::request).error().text, "Model not found at path: " + model_file.string());
}

TEST_F(Loading, no_file_outside_the_models_folder_is_deleted_and_none_hangs_the_load) {
    const fs::path own = fs::path(folder) / "thesis-1b.gguf";
    put(own, 349);
    put(model_file, 350);
    fs::create_directory_symlink(folder, fs::path(folder) / "models/link");
    // The same file by three ways: its full path, a step up out of the models folder and a link
    // inside it. A comparison of the path's beginning alone would let the last two through.
    for (const std::string& path :
         {own.string(), std::string("models/../thesis-1b.gguf"), std::string("models/link/thesis-1b.gguf")}) {
        EXPECT_THAT(failure_of(path), HasSubstr("could not be deleted"));
        EXPECT_TRUE(exists(own));
    }
    // Opening a pipe that nobody writes to blocks, so its kind has to be found out before it is
    // opened.
    mkfifo((folder + "/models/pipe").c_str(), 0600);
    EXPECT_THAT(failure_of("models/pipe"), HasSubstr("is not a file"));
    EXPECT_THAT(failure_of("models"), HasSubstr("is not a file"));
    EXPECT_THAT(failure_of(model_file), StartsWith("Model failed to load: Model load failed: "));
    // It was large enough and failed for its content, and that is no reason to delete it.
    EXPECT_TRUE(exists(model_file));
    EXPECT_EQ(model.manager.state(), EngineState::unloaded);
}

TEST_F(Loading, a_new_size_holds_from_the_next_load) {
    install("Fine.");
    EXPECT_EQ(set_ai_coach_model_size("3b", model, *settings, texts).error().text, "cmd.invalid_model_size");
    ASSERT_TRUE(model.load(LoadFor::request));
    EXPECT_TRUE(get_ai_coach_status(model, *settings).model_loaded);
    EXPECT_EQ(set_ai_coach_model_size("3B", model, *settings, texts), "reload_required");
    // Succeeds without a 3B file, because a model is still loaded; the new size matters only after
    // the unload below.
    EXPECT_TRUE(model.load(LoadFor::request));

    EXPECT_TRUE(disable_ai_coach(model, *settings));
    EXPECT_EQ(
        to_json(get_ai_coach_status(model, *settings)),
        R"({"enabled":true,"model_loaded":false,"model_path":"models/llama-3.2/llama-3.2-3b-instruct-Q4_K_M.gguf",)"
        R"("model_size":"3B","auto_start":false,"busy":false})");
    model.preload(LoadFor::request);
    EXPECT_TRUE(events.empty()) << "a model that was never downloaded is no failure";
    EXPECT_THAT(model.load(LoadFor::request).error().text, HasSubstr("3b-instruct"));
    // Nothing is loaded any more, so no reload is asked for.
    EXPECT_EQ(set_ai_coach_model_size("1B", model, *settings, texts), "updated");
}

TEST_F(Loading, a_sentinel_that_was_left_is_told_once_and_nothing_loads_by_itself) {
    put(model_file, 350);
    std::vector<Report> reports;
    set_report_listener([&](const Report& report) { reports.push_back(report); });
    // Stands for a process that died during its load, as nothing removes the file again.
    LoadSentinel(folder).write_sentinel({"a.gguf", "3B", false, 7, "unavailable", "linux"});
    const std::string left = content(sentinel);
    EXPECT_THAT(left, StartsWith("{\n  \"model_path\": \"a.gguf\",\n  \"model_size\""));

    CoachModel next_start(folder, *settings, texts, clock, pages);
    // The listener refers to the local list and has to go before that does.
    set_report_listener({});
    ASSERT_EQ(reports.size(), 1U);
    EXPECT_EQ(reports[0].tags.back().second, "native_abort_during_load");
    EXPECT_EQ(next_start.take_last_crash()->model_size, "3B");
    // Taking the crash clears it, so it is handed out once.
    EXPECT_FALSE(next_start.take_last_crash());
    // The file is there and large enough; the crash found at the start is what keeps the preload
    // from trying it.
    next_start.preload(LoadFor::request);
    EXPECT_FALSE(log.has("Loading model from"));

    // One is no JSON, the other lacks a field. Neither counts as a crash, but both files are
    // removed so that they aren't read again.
    for (const std::string& broken : {std::string("half"), replace_all(left, "\"os\"", "\"other\"")}) {
        std::ofstream(sentinel) << broken;
        EXPECT_FALSE(LoadSentinel(folder).take_sentinel());
        EXPECT_FALSE(exists(sentinel));
    }
}

TEST_F(Loading, one_that_a_question_started_fails_in_the_log_alone) {
    int reports = 0;
    set_report_listener([&](const Report&) { ++reports; });
    EXPECT_FALSE(model.load(LoadFor::question));
    EXPECT_EQ(reports, 0);
    EXPECT_TRUE(events.empty());
    // Lets the second load be tried instead of being refused for the wait.
    clock.advance(30s);
    EXPECT_FALSE(model.load(LoadFor::request));
    set_report_listener({});
    EXPECT_EQ(reports, 1);
    EXPECT_EQ(events.size(), 1U);
}

TEST_F(Loading, an_exit_leaves_no_sentinel_of_a_load_before_or_after_it_began) {
    LoadSentinel guard(folder);
    guard.write_sentinel({});
    ASSERT_TRUE(exists(sentinel));
    // Removes the sentinel that exists and blocks later writes until it is rearmed, so an orderly
    // exit during a load isn't taken for a crash at the next start.
    guard.disarm_sentinel_on_exit();
    EXPECT_FALSE(exists(sentinel));
    guard.write_sentinel({});
    EXPECT_FALSE(exists(sentinel));

    guard.rearm_sentinel();
    guard.write_sentinel({});
    EXPECT_TRUE(exists(sentinel));
}

}
