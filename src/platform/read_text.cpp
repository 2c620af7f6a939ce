#include "platform/read_text.h"

#include "base/byte_order_mark.h"
#include "platform/read_file.h"

#include <glib.h>

#include <memory>

namespace platform {

Result<std::string> read_text(const std::filesystem::path& path) {
    const std::string bytes = TRY(read_file(path));
    // Without a mark, UTF-16 shows in the zero byte of its first character
    const bool little = bytes.starts_with("\xFF\xFE") || (bytes.size() > 1 && bytes[1] == 0);
    const bool big = bytes.starts_with("\xFE\xFF") || bytes.starts_with('\0');
    if (!little && !big) return std::string(without_byte_order_mark(bytes));
    gsize size = 0;
    const std::unique_ptr<char, decltype(&g_free)> text(
        g_convert(bytes.data(), std::ssize(bytes), "UTF-8", little ? "UTF-16LE" : "UTF-16BE", nullptr, &size,
                  nullptr),
        g_free);
    if (!text) return fail("The file is not valid UTF-16");
    return std::string(without_byte_order_mark({text.get(), size}));
}

}
