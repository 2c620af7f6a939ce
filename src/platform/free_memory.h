#pragma once

namespace platform {

// After work that needed much memory for a moment: the allocator would keep it for the rest of the run. Takes
// a few milliseconds.
void return_free_memory();

}
