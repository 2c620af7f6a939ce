/*
 * Lets one instance of the program run at a time and passes later starts on to it.
 * claim_single_instance tries a process lock; a start that finds it taken sends its folder and
 * arguments to the running instance, which receives them through hear_second_starts and answers
 * once it has come forward. Both sides meet at the path from meeting_point. While the other side
 * is silent the later start keeps trying the lock, so it can take over from an instance that is
 * ending.
 */
#include "app/single_instance.h"

#include "app/app_context.h"
#include "app/edition.h"
#include "base/log.h"
#include "base/text.h"
#include "platform/folders.h"
#include "platform/process_lock.h"
#include "platform/user_socket.h"
#include "shell/message_box.h"

#include <algorithm>
#include <filesystem>
#include <functional>
#include <thread>

namespace app {
namespace {

using namespace std::chrono_literals;

std::filesystem::path meeting_point(const std::filesystem::path& folder) {
    return folder / fmt::format("{}-siw", identifier);
}

// The folder where it was started and its arguments, separated by NUL. The edition is one of them, however it
// was chosen.
std::string greeting(Arguments arguments) {
    // If the current folder cannot be read its text is empty, but its place stays, so the
    // arguments still begin at the second field.
    std::error_code unreadable;
    std::string text = std::filesystem::current_path(unreadable).string();
    for (const char* argument : arguments) text.append(1, '\0').append(argument);
    if (edition_from_environment() == names::Edition::broadcast)
        text.append(1, '\0').append(broadcast_argument);
    return text;
}

void print_now(std::string_view text) {
    fmt::print("[SINGLE-INSTANCE] {}\n", text);
    std::fflush(stdout);  // the exit does not
}

// The other one listens as soon as its own start has come that far, and no more once it ends: then its place
// is free. Answers whether it was.
bool takes_place_or_calls_forward(const std::filesystem::path& folder, Arguments arguments,
                                  const std::function<bool()>& claim) {
    using enum platform::Delivery;
    const std::string text = greeting(arguments);
    // The deadline is looked at after a failed attempt, so the last one may end later than 20
    // seconds.
    const Instant latest = std::chrono::steady_clock::now() + 20s;
    auto delivery = unheard;
    while ((delivery = platform::send_message(meeting_point(folder), text, 10s)) == unheard) {
        // Tried before the deadline counts: an instance that ended without answering has freed the
        // lock, and this start becomes the running one.
        if (claim()) return true;
        if (std::chrono::steady_clock::now() > latest) {
            print_now("The running instance never published its window, exiting anyway");
            break;
        }
        std::this_thread::sleep_for(100ms);
    }
    if (delivery == answered) return false;
    // Reached when the message got no answer or the deadline passed: about 30 more tries, 100 ms
    // apart, before the user is told.
    for (const Instant end = std::chrono::steady_clock::now() + 3s; std::chrono::steady_clock::now() < end;
         std::this_thread::sleep_for(100ms))
        if (claim()) return true;  // it was about to end
    shell::show_error_box(fmt::format("{} does not respond", product_name),
                          "The program is already running, but it does not respond. If you have only just "
                          "started it, give it another minute. Otherwise close its message if one is open, "
                          "or end it in the task manager, then start it again.");
    return false;
}

}

bool claim_single_instance(Arguments arguments) {
    const auto folder = platform::private_runtime_folder();
    const auto claim = [&]() -> Result<bool> {
        if (!folder) return tl::unexpected(folder.error());
        return platform::lock_for_this_process(*folder / fmt::format("{}-cxl-startup", identifier));
    };
    const Result<bool> ours = claim();
    if (!ours) {
        fmt::print("[SINGLE-INSTANCE] Could not create the startup mutex, continuing: {}\n",
                   ours.error().text);
        // A lock that cannot be tried counts as ours, so the program starts even if another
        // instance runs.
        return true;
    }
    if (*ours) return true;
    print_now("Already running, focusing the existing window and exiting");
    // In these later tries a failure counts as taken, the opposite of the first try.
    return takes_place_or_calls_forward(*folder, arguments, [&] { return claim().value_or(false); });
}

void hear_second_starts(SecondStart called) {
    const auto folder = platform::private_runtime_folder();
    if (!folder) return log_warning("[SINGLE-INSTANCE] Later starts go unheard: {}", folder.error().text);
    auto listener = platform::hear_messages(
        meeting_point(*folder),
        [called = std::move(called)](const std::string& text, std::function<void()> answer) {
            // These are views into `text`; links_among copies the links into strings, which may
            // outlast it.
            const auto arguments = split(text, '\0');
            const bool broadcasts = std::ranges::count(arguments, broadcast_argument) > 0;
            called(broadcasts ? names::Edition::broadcast : names::Edition::coaching, links_among(arguments),
                   std::move(answer));
        });
    if (!listener) return log_warning("[SINGLE-INSTANCE] Later starts go unheard: {}", listener.error().text);
    // Nobody joins this thread, so `called` and what it refers to must last until the process
    // ends.
    listener->detach();
}

std::vector<std::string> links_among(std::span<const std::string_view> arguments) {
    std::vector<std::string> links;
    // Compares the first 7 characters without regard to case and keeps the argument as written, so
    // "CORVEX:Setup" passes unchanged.
    for (const std::string_view argument : arguments)
        if (lower_ascii(argument.substr(0, 7)) == "corvex:") links.emplace_back(argument);
    return links;
}

}
