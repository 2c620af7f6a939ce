#include "ai_coach/linux/language_model/stand_in_model.h"

#include <sys/resource.h>

Guarded<std::map<unsigned, int>> ai_coach::priorities_asked_for;

// In place of the system's: on a busy machine a thread of the lowest priority would take minutes for a reply.
extern "C" int setpriority(int, id_t thread, int priority) noexcept {
    (*ai_coach::priorities_asked_for.lock())[thread] = priority;
    return 0;
}
