#pragma once
#include "base/threads.h"
#include "commands/registry.h"
#include "commands/timing.h"

namespace commands {

// Answers the pages' calls, each as soon as it is ready. Whatever a body does, the page hears of it once.
class Runner {
public:
    using Post = std::function<void(std::function<void()>)>;  // to the thread that owns the windows

    Runner(Commands commands, Modules modules, Post post, const Clock& clock);

    void run(shell::PageCall call);  // only queues

private:
    void answer(const Command& command, const shell::PageCall& call);

    Commands commands_;
    Modules modules_;
    Post post_;
    SlowCalls slow_calls_;
    BlockingPool pool_, order_{1}, settings_{1};
};

}
