#include "platform/standard_output.h"

namespace platform {

void have_standard_output() {}  // there always is one

}
