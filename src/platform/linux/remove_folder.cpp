#include "platform/remove_folder.h"

namespace platform {

void remove_folder(const std::filesystem::path& folder, std::error_code& error) {
    std::filesystem::remove_all(folder, error);
}

}
