#include "shell/windows/image.h"

#include "shell/windows/com_object.h"

#include <shlwapi.h>
#include <wincodec.h>

namespace shell {
namespace {

ComPtr<IWICImagingFactory> imaging() {
    ComPtr<IWICImagingFactory> factory;
    CoCreateInstance(CLSID_WICImagingFactory, nullptr, CLSCTX_INPROC_SERVER, IID_PPV_ARGS(&factory));
    return factory;
}

UINT bytes_of(int width, int height) { return static_cast<UINT>(width) * static_cast<UINT>(height) * 4; }

}

Result<Image> read_image(std::string_view file) {
    const auto factory = imaging();
    ComPtr<IStream> stream;
    stream.Attach(
        SHCreateMemStream(reinterpret_cast<const BYTE*>(file.data()), static_cast<UINT>(file.size())));
    ComPtr<IWICBitmapDecoder> decoder;
    ComPtr<IWICBitmapFrameDecode> first;
    ComPtr<IWICBitmapSource> pixels;
    UINT width = 0, height = 0;
    if (!factory || !stream
        || FAILED(
            factory->CreateDecoderFromStream(stream.Get(), nullptr, WICDecodeMetadataCacheOnDemand, &decoder))
        || FAILED(decoder->GetFrame(0, &first)) || FAILED(first->GetSize(&width, &height))
        || FAILED(WICConvertBitmapSource(GUID_WICPixelFormat32bppRGBA, first.Get(), &pixels)))
        return fail("This is no image");
    Image image{.width = static_cast<int>(width), .height = static_cast<int>(height), .rgba = ""};
    image.rgba.resize(bytes_of(image.width, image.height));
    if (FAILED(pixels->CopyPixels(nullptr, width * 4, static_cast<UINT>(image.rgba.size()),
                                  reinterpret_cast<BYTE*>(image.rgba.data()))))
        return fail("This image is damaged");
    return image;
}

HBITMAP bitmap(const Image& image, int width, int height) {
    const auto factory = imaging();
    std::string rgba = image.rgba;  // the system wants to be allowed to write there
    ComPtr<IWICBitmap> whole;
    ComPtr<IWICBitmapScaler> scaled;
    ComPtr<IWICBitmapSource> pixels;
    if (!factory
        || FAILED(factory->CreateBitmapFromMemory(
            static_cast<UINT>(image.width), static_cast<UINT>(image.height), GUID_WICPixelFormat32bppRGBA,
            static_cast<UINT>(image.width) * 4, static_cast<UINT>(rgba.size()),
            reinterpret_cast<BYTE*>(rgba.data()), &whole))
        || FAILED(factory->CreateBitmapScaler(&scaled))
        || FAILED(scaled->Initialize(whole.Get(), static_cast<UINT>(width), static_cast<UINT>(height),
                                     WICBitmapInterpolationModeFant))
        || FAILED(WICConvertBitmapSource(GUID_WICPixelFormat32bppPBGRA, scaled.Get(), &pixels)))
        return nullptr;
    BITMAPINFO rows{};
    rows.bmiHeader = {.biSize = sizeof rows.bmiHeader,
                      .biWidth = width,
                      .biHeight = -height,  // from top to bottom
                      .biPlanes = 1,
                      .biBitCount = 32,
                      .biCompression = BI_RGB};
    void* into = nullptr;
    const HBITMAP made = CreateDIBSection(nullptr, &rows, DIB_RGB_COLORS, &into, nullptr, 0);
    if (made)
        pixels->CopyPixels(nullptr, static_cast<UINT>(width) * 4, bytes_of(width, height),
                           static_cast<BYTE*>(into));
    return made;
}

HICON icon(const Image& image, int width, int height) {
    const HBITMAP picture = bitmap(image, width, height),
                  no_mask = CreateBitmap(width, height, 1, 1, nullptr);
    ICONINFO parts{.fIcon = TRUE, .xHotspot = 0, .yHotspot = 0, .hbmMask = no_mask, .hbmColor = picture};
    const HICON made = picture ? CreateIconIndirect(&parts) : nullptr;
    DeleteObject(picture);
    DeleteObject(no_mask);
    return made;
}

}
