/*
 * Takes a page's call to the queue or thread its command asks for and settles it with one answer.
 * run refuses unknown commands, and secret ones from other windows, before anything is queued;
 * answer later runs the body there, times it and replies.
 */
#include "commands/run.h"

namespace commands {

Runner::Runner(Commands commands, Modules modules, Post post, const Clock& clock)
    : commands_(std::move(commands)),
      modules_(std::move(modules)),
      post_(std::move(post)),
      slow_calls_(clock) {}

void Runner::run(shell::PageCall call) {
    const Command* command = commands_.find(call.command);
    if (!command) return call.refuse(json_quoted(fmt::format("unknown command `{}`", call.command)));
    if (command->answers_secret && call.window != "main")
        return call.refuse(json_quoted(fmt::format("`{}` is only for the main window", call.command)));
    // The call is moved into the closure, so the switch below may read only command.
    auto work = [this, command, call = std::move(call)] { answer(*command, call); };
    switch (command->in) {
        case In::order: order_.run(command->name, std::move(work)); break;
        case In::pool: pool_.run(command->name, std::move(work)); break;
        case In::settings: settings_.run(command->name, std::move(work)); break;
        case In::window: post_(std::move(work)); break;
    }
}

void Runner::answer(const Command& command, const shell::PageCall& call) {
    Answer answer;
    const auto timed = slow_calls_.begin(command.name);
    const auto thrown = contain(command.name, [&] { answer = command.run(call, modules_); });
    // Comes after contain, so a body that threw is timed too.
    if (timed) slow_calls_.end(*timed);
    // Drops whatever the body had stored before it threw.
    if (thrown) answer = {false, json_quoted(*thrown)};
    (answer.succeeded ? call.succeed : call.refuse)(std::move(answer.json));
}

}
