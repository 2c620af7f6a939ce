#include "shell/linux/image.h"

#include <gdk-pixbuf/gdk-pixbuf.h>

namespace shell {

Result<Image> read_image(std::string_view file) {
    GBytes* bytes = g_bytes_new(file.data(), file.size());
    const Owned<GInputStream> stream(g_memory_input_stream_new_from_bytes(bytes));
    g_bytes_unref(bytes);
    GError* error = nullptr;
    const Owned<GdkPixbuf> read(gdk_pixbuf_new_from_stream(stream.get(), nullptr, &error));
    if (!read) {
        const std::unique_ptr<GError, decltype(&g_error_free)> owned(error, g_error_free);
        return fail("{}", error ? error->message : "This is no image");
    }
    const Owned<GdkPixbuf> with_alpha(gdk_pixbuf_add_alpha(read.get(), FALSE, 0, 0, 0));
    Image image{
        .width = gdk_pixbuf_get_width(read.get()), .height = gdk_pixbuf_get_height(read.get()), .rgba = ""};
    for (int y = 0; y < image.height; ++y) {
        const guint8* row =
            gdk_pixbuf_read_pixels(with_alpha.get()) + y * gdk_pixbuf_get_rowstride(with_alpha.get());
        image.rgba.append(reinterpret_cast<const char*>(row), static_cast<std::size_t>(image.width) * 4);
    }
    return image;
}

Owned<GdkPixbuf> pixbuf(const Image& image) {
    GBytes* pixels = g_bytes_new(image.rgba.data(), image.rgba.size());
    Owned<GdkPixbuf> made(gdk_pixbuf_new_from_bytes(pixels, GDK_COLORSPACE_RGB, TRUE, 8, image.width,
                                                    image.height, image.width * 4));
    g_bytes_unref(pixels);
    return made;
}

}
