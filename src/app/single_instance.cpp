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
    std::error_code unreadable;
    std::string text = std::filesystem::current_path(unreadable).string();
    for (const char* argument : arguments) text.append(1, '\0').append(argument);
    if (edition_from_environment() == names::Edition::broadcast)
        text.append(1, '\0').append(broadcast_argument);
    return text;
}

// The other one listens as soon as its own start has come that far.
void call_forward(const std::filesystem::path& folder, Arguments arguments) {
    using enum platform::Delivery;
    const std::string text = greeting(arguments);
    const Instant latest = std::chrono::steady_clock::now() + 20s;
    auto delivery = unheard;
    while ((delivery = platform::send_message(meeting_point(folder), text, 10s)) == unheard) {
        if (std::chrono::steady_clock::now() > latest) {
            fmt::print("[SINGLE-INSTANCE] The running instance never published its window, exiting anyway\n");
            break;
        }
        std::this_thread::sleep_for(100ms);
    }
    if (delivery != answered)
        shell::show_error_box(fmt::format("{} does not respond", product_name),
                              "The program is already running, but it does not respond. Close its message if "
                              "one is open, or end it in the task manager, then start it again.");
}

}

bool claim_single_instance(Arguments arguments) {
    const auto folder = platform::private_runtime_folder();
    const Result<bool> ours =
        folder ? platform::lock_for_this_process(*folder / fmt::format("{}-cxl-startup", identifier))
               : tl::unexpected(folder.error());
    if (!ours) {
        fmt::print("[SINGLE-INSTANCE] Could not create the startup mutex, continuing: {}\n",
                   ours.error().text);
        return true;
    }
    if (*ours) return true;
    fmt::print("[SINGLE-INSTANCE] Already running, focusing the existing window and exiting\n");
    call_forward(*folder, arguments);
    std::fflush(stdout);  // the exit does not
    return false;
}

void hear_second_starts(SecondStart called) {
    const auto folder = platform::private_runtime_folder();
    if (!folder) return log_warning("[SINGLE-INSTANCE] Later starts go unheard: {}", folder.error().text);
    auto listener = platform::hear_messages(
        meeting_point(*folder),
        [called = std::move(called)](const std::string& text, std::function<void()> answer) {
            const auto arguments = split(text, '\0');
            const bool broadcasts = std::ranges::count(arguments, broadcast_argument) > 0;
            called(broadcasts ? names::Edition::broadcast : names::Edition::coaching, links_among(arguments),
                   std::move(answer));
        });
    if (!listener) return log_warning("[SINGLE-INSTANCE] Later starts go unheard: {}", listener.error().text);
    listener->detach();
}

std::vector<std::string> links_among(std::span<const std::string_view> arguments) {
    std::vector<std::string> links;
    for (const std::string_view argument : arguments)
        if (lower_ascii(argument.substr(0, 7)) == "corvex:") links.emplace_back(argument);
    return links;
}

}
