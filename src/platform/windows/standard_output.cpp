#include "platform/standard_output.h"

#include <fcntl.h>
#include <io.h>

#include <cstdio>
#include <initializer_list>

namespace platform {

void have_standard_output() {
    for (std::FILE* output : {stdout, stderr})
        if (fileno(output) < 0) output->_file = _open("NUL", _O_WRONLY);  // freopen refuses such a one
}

}
