#include "platform/install_update.h"

#include <archive.h>
#include <archive_entry.h>
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <map>

namespace fs = std::filesystem;

namespace {

struct Entry {
    std::string name, content;
    std::string link_to = {};
};

std::string archive_of(const std::vector<Entry>& entries) {
    std::string packed(1 << 16, '\0');
    std::size_t size = 0;
    archive* writer = archive_write_new();
    archive_write_set_format_pax_restricted(writer);
    archive_write_add_filter_zstd(writer);
    archive_write_open_memory(writer, packed.data(), packed.size(), &size);
    for (const auto& [name, content, link_to] : entries) {
        archive_entry* entry = archive_entry_new();
        archive_entry_set_pathname(entry, name.c_str());
        archive_entry_set_filetype(entry, link_to.empty() ? AE_IFREG : AE_IFLNK);
        if (!link_to.empty()) archive_entry_set_symlink(entry, link_to.c_str());
        archive_entry_set_size(entry, std::ssize(content));
        archive_entry_set_perm(entry, 0755);
        archive_write_header(writer, entry);
        archive_write_data(writer, content.data(), content.size());
        archive_entry_free(entry);
    }
    archive_write_free(writer);
    packed.resize(size);
    return packed;
}

struct Update : testing::Test {
    fs::path home = fs::temp_directory_path() / "update", folder = home / "program";

    Update() {
        fs::create_directories(folder / "resources");
        write("program", "old");
        write("settings.toml", "the user's");
        write("resources/hook", "old");
    }
    ~Update() override { fs::remove_all(home); }

    void write(const char* name, std::string_view content) const { std::ofstream(folder / name) << content; }
    // Every file around the program, with its content.
    [[nodiscard]] std::map<std::string, std::string> files() const {
        std::map<std::string, std::string> all;
        for (const auto& entry : fs::recursive_directory_iterator(home)) {
            std::ifstream file(entry.path());
            if (entry.is_regular_file())
                all[entry.path().lexically_relative(folder).string()] = {std::istreambuf_iterator<char>(file),
                                                                         {}};
        }
        return all;
    }
};

TEST_F(Update, replaces_what_it_brings_and_leaves_the_rest) {
    fs::create_directory(folder / ".update-0123456789abcdef");
    write(".update-0123456789abcdef/program", "of an update that a power cut ended");
    const auto done =
        platform::install_update(archive_of({{"./program", "new"}, {"./pages/index", "new"}}), folder);
    ASSERT_TRUE(done) << done.error().text;
    EXPECT_EQ(files(), (std::map<std::string, std::string>{{"program", "new"},
                                                           {"pages/index", "new"},
                                                           {"settings.toml", "the user's"},
                                                           {"resources/hook", "old"}}));
    EXPECT_EQ(fs::status(folder / "program").permissions(), fs::perms(0755));
}

TEST_F(Update, happens_as_a_whole_or_not_at_all) {
    fs::create_directory(folder / "zone");
    write("zone/file", "in the way");
    const auto before = files();
    const std::string whole = archive_of({{"program", "new"}, {"text", std::string(3000, 'x')}});
    const std::pair<const char*, std::string> cases[] = {
        {"no archive", "MZ"},
        {"half an archive", whole.substr(0, whole.size() / 2)},
        {"a way out", archive_of({{"program", "new"}, {"../outside", "x"}})},
        {"a way out further on", archive_of({{"program", "new"}, {"a/../../outside", "x"}})},
        {"an absolute path", archive_of({{"program", "new"}, {(home / "outside").string(), "x"}})},
        {"a link", archive_of({{"program", "new"}, {"link", "", "/tmp"}})},
        {"a folder in the way", archive_of({{"program", "new"}, {"new", "new"}, {"zone", "new"}})},
    };
    for (const auto& [what, archive] : cases) {
        EXPECT_FALSE(platform::install_update(archive, folder)) << what;
        EXPECT_EQ(files(), before) << what;
    }
    EXPECT_FALSE(platform::install_update(whole, "/proc")) << "cannot be written";
    EXPECT_TRUE(platform::can_update(folder) && !platform::can_update("/proc"));
}

}
