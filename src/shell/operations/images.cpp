#include "base/base64.h"
#include "platform/read_file.h"
#include "shell/operations/operations.h"

#include <algorithm>
#include <filesystem>

namespace shell {
namespace {

using Call = const OperationCall&;
using Answer = Result<std::string>;

struct Pixels {
    std::string rgba;  // as an Image has them, in Base64
    int width = 0, height = 0;
};
constexpr auto description(Of<Pixels>) {
    return record("Pixels", field<&Pixels::rgba>(required), field<&Pixels::width>(required),
                  field<&Pixels::height>(required));
}
struct ImageFile {
    std::string file;  // its path, or its content as Base64
};
constexpr auto description(Of<ImageFile>) { return record("ImageFile", field<&ImageFile::file>(required)); }

Answer keep(Call call, Image image) {
    return to_json(call.window.objects().keep(std::make_shared<const Image>(std::move(image))));
}

Answer create(Call call) {
    const Pixels pixels = TRY(from_json<Pixels>(call.arguments));
    constexpr int largest = 8192;
    auto rgba = from_base64(pixels.rgba);
    const bool fits =
        rgba && std::clamp(pixels.width, 1, largest) == pixels.width
        && std::clamp(pixels.height, 1, largest) == pixels.height
        && rgba->size() == std::size_t(pixels.width) * static_cast<std::size_t>(pixels.height) * 4;
    if (!fits) return fail("An image has four bytes for each of its pixels, and at most {0} by {0}", largest);
    return keep(call, {.width = pixels.width, .height = pixels.height, .rgba = std::move(*rgba)});
}

Answer from_bytes(Call call) {
    const auto file = from_base64(TRY(from_json<ImageFile>(call.arguments)).file);
    if (!file) return fail("This is no image");
    return keep(call, TRY(read_image(*file)));
}

Answer from_path(Call call) {
    const std::filesystem::path path = TRY(from_json<ImageFile>(call.arguments)).file;
    // A pipe would keep all windows waiting.
    std::error_code none;
    if (!std::filesystem::is_regular_file(path, none)) return fail("There is no such file");
    return keep(call, TRY(platform::read_file(path).and_then(read_image)));
}

Result<std::shared_ptr<const Image>> given_image(Call call) {
    return find_image(call, TRY(from_json<ObjectNumber>(call.arguments)).object);
}

Answer rgba(Call call) { return json_quoted(to_base64(TRY(given_image(call))->rgba)); }

Answer size(Call call) {
    const auto image = TRY(given_image(call));
    return to_json(Size{double(image->width), double(image->height)});
}

Answer close(Call call) {
    const int number = TRY(from_json<ObjectNumber>(call.arguments)).object;
    if (!call.window.objects().close(number)) return fail("There is no object {}", number);
    for (Window* window : call.shell.windows()) window->refresh_menu_bar();
    return "null";
}

}

Result<std::shared_ptr<const Image>> find_image(Call call, int number) {
    if (auto image = call.window.objects().find<const Image>(number)) return image;
    return fail("There is no image {}", number);
}

std::span<const Operation> image_operations() {
    static constexpr Operation operations[] = {
        {"images.create", create},       {"images.from_bytes", from_bytes},
        {"images.from_path", from_path}, {"images.rgba", rgba},
        {"images.size", size},           {"resources.close", close},
    };
    return operations;
}

}
