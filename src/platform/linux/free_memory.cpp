#include "platform/free_memory.h"

#include <malloc.h>

namespace platform {

void return_free_memory() { malloc_trim(0); }

}
