#pragma once

namespace platform {

// At once, whatever its threads are doing. No library gets a word in: engines and graphics drivers would wait
// for threads that have ended already.
[[noreturn]] void end_process(int exit_code);

}
