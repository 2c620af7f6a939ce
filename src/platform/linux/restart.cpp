#include "platform/restart.h"

#include "platform/folders.h"

#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

namespace platform {

Error restart_program() {
    std::ifstream file("/proc/self/cmdline", std::ios::binary);
    std::string line{std::istreambuf_iterator<char>(file), {}};
    std::vector<char*> arguments;
    for (std::size_t at = 0; at < line.size(); at = line.find('\0', at) + 1) arguments.push_back(&line[at]);
    arguments.push_back(nullptr);
    execv(program_file().c_str(), arguments.data());
    execv("/proc/self/exe", arguments.data());  // it was moved away
    return {.text = std::strerror(errno)};
}

}
