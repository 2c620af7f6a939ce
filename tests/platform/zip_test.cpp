#include "platform/zip.h"

#include <gtest/gtest.h>

#include <vector>

using namespace platform;

namespace {

Result<std::string> listing(std::string_view archive) {
    std::string all;
    auto zip = TRY(ZipReader::of_bytes(archive));
    while (const auto entry = TRY(zip.next())) {
        all += entry->name + "=";
        TRY(zip.read([&](std::string_view block) -> Result<> {
            all += block;
            return {};
        }));
        all += ";";
    }
    return all;
}

TEST(Zip, reads_what_it_wrote_and_refuses_what_is_damaged) {
    const std::string large(200'000, 'x');
    const std::vector<ZipFile> files{{"Röt.png", "red"}, {"a/empty", ""}, {"large", large}};
    std::string archive = make_zip(files).value();
    EXPECT_LT(archive.size(), 2000U);
    EXPECT_EQ(listing(archive), "Röt.png=red;a/empty=;large=" + large + ";");
    EXPECT_EQ(listing(make_zip({}).value()), "");

    EXPECT_FALSE(listing(archive.substr(0, archive.size() / 2)));
    EXPECT_FALSE(listing("<html>Please log in</html>"));
    archive.replace(archive.find("large") + 100, 4, "fault", 4);
    EXPECT_FALSE(listing(archive));
}

TEST(Zip, a_name_never_leads_out_of_its_folder) {
    EXPECT_EQ(enclosed_name("./a/../b\\c"), "b/c");
    for (const std::string_view name : {"", "../x", "a/../../a/x", "..\\x", "/etc/x", "\\x", "C:\\x"})
        EXPECT_EQ(enclosed_name(name), std::nullopt) << name;
    EXPECT_EQ(enclosed_name(std::string_view("a\0b", 3)), std::nullopt);
}

}
