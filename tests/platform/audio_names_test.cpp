#include "platform/audio_names.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>

namespace platform {
namespace {

// As SDL keeps its list: who is gone stays in it, unseen, until somebody asks for the list.
class Sdl {
public:
    void plug(char device, const std::string& name) {
        const auto last = std::find_if(entries_.rbegin(), entries_.rend(),
                                       [&](const Entry& entry) { return entry.plain == name; });
        const int number = last == entries_.rend() ? 1 : last->number + 1;
        entries_.push_back({device, name, number, number == 1 ? name : fmt::format("{} ({})", name, number)});
    }
    bool unplug(char device) {
        const auto found = std::ranges::find(entries_, device, &Entry::device);
        if (found == entries_.end()) return false;
        found->device = gone;
        return true;
    }
    std::vector<std::string> list() {
        std::erase_if(entries_, [](const Entry& entry) { return entry.device == gone; });
        std::vector<std::string> names;
        std::ranges::transform(entries_, std::back_inserter(names), &Entry::name);
        return names;
    }
    [[nodiscard]] char device(const std::optional<std::string>& name) const {
        const auto found = std::ranges::find_if(
            entries_, [&](const Entry& entry) { return entry.device != gone && entry.name == name; });
        return found == entries_.end() ? gone : found->device;
    }

private:
    static constexpr char gone = '-';
    struct Entry {
        char device;
        std::string plain;
        int number;
        std::string name;
    };
    std::vector<Entry> entries_;
};

TEST(AudioNames, stay_with_their_devices) {
    struct Case {
        std::string_view plugs;          // A letter plugs its device in or out, a point looks at the list.
        std::string_view first, second;  // who is reached as "USB" and as "USB (2)" after each look
    };
    for (const auto& [plugs, first, second] : {
             Case{"A.AA.AAAA.A.A.AA.", "AAA-AA", "------"},  // the only one
             Case{"AB.AA.BB.AA.", "AAAA", "BBBB"},           // one of two, each in turn
             Case{"AB.A.A.B.B.AA.", "A-AAAA", "BBB-BB"},     // longer away
             Case{"AB.ABBA.", "A-", "B-"},                   // both: who is who?
             Case{"AB.A.BB.", "A--", "BB-"},                 // the first isn't there to tell
             Case{"AB.B.AA.", "AA-", "B--"},                 // nor the second
             Case{"AB.AB.A.B.", "A-AA", "B--B"},             // as when the program starts
         }) {
        Sdl sdl;
        AudioNames names;
        std::string as_first, as_second;
        for (const char step : plugs) {
            if (step != '.') {
                if (!sdl.unplug(step)) sdl.plug(step, "USB");
                continue;
            }
            const auto listed = names.follow(sdl.list());
            EXPECT_EQ(std::set(listed.begin(), listed.end()).size(), listed.size()) << plugs;
            as_first += sdl.device(names.sdl_name("USB"));
            as_second += sdl.device(names.sdl_name("USB (2)"));
        }
        EXPECT_EQ(as_first, first) << plugs;
        EXPECT_EQ(as_second, second) << plugs;
    }
}

TEST(AudioNames, may_end_with_a_number_of_their_own) {
    Sdl sdl;
    AudioNames names;
    sdl.plug('A', "Seat (2)");
    sdl.plug('B', "Speakers (Realtek)");
    const std::vector<std::string> both{"Seat (2)", "Speakers (Realtek)"};
    EXPECT_EQ(names.follow(sdl.list()), both);
    for (const auto& [device, name] : {std::pair{'A', "Seat (2)"}, {'B', "Speakers (Realtek)"}}) {
        sdl.unplug(device);
        sdl.plug(device, name);
    }
    EXPECT_EQ(names.follow(sdl.list()), both);
    EXPECT_EQ(sdl.device(names.sdl_name("Seat (2)")), 'A');
}

}
}
