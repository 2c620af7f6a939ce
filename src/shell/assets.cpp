#include "shell/assets.h"

#include "base/url_escapes.h"

#include <brotli/decode.h>
#include <fmt/core.h>

#include <algorithm>
#include <array>
#include <memory>

namespace shell {

const Asset* AssetSet::find(std::string_view path) const {
    const auto found = std::ranges::lower_bound(files, path, {}, &Asset::path);
    return found != files.end() && found->path == path ? &*found : nullptr;
}

std::optional<std::string> AssetSet::get(std::string_view path) const {
    const Asset* asset = find(path);
    return asset ? unpack(*asset) : std::nullopt;
}

const Asset* AssetSet::answer_to(std::string_view request_path) const {
    if (request_path.ends_with('/')) request_path.remove_suffix(1);
    std::string path = decode_url_escapes(request_path);
    if (!path.starts_with('/')) path.insert(0, 1, '/');
    for (const std::string& candidate : {path, path + ".html", path + "/index.html"})
        if (const Asset* asset = find(candidate)) return asset;
    return find("/index.html");
}

std::optional<std::string> unpack(const Asset& asset) {
    const std::unique_ptr<BrotliDecoderState, decltype(&BrotliDecoderDestroyInstance)> decoder(
        BrotliDecoderCreateInstance(nullptr, nullptr, nullptr), BrotliDecoderDestroyInstance);
    if (!decoder) return std::nullopt;
    const auto* next = reinterpret_cast<const std::uint8_t*>(asset.packed.data());
    std::size_t left = asset.packed.size(), room = 0;
    std::string content;
    while (true) {
        const auto result =
            BrotliDecoderDecompressStream(decoder.get(), &left, &next, &room, nullptr, nullptr);
        std::size_t size = 0;
        const std::uint8_t* piece = BrotliDecoderTakeOutput(decoder.get(), &size);
        content.append(reinterpret_cast<const char*>(piece), size);
        if (result == BROTLI_DECODER_RESULT_SUCCESS) return content;
        if (result != BROTLI_DECODER_RESULT_NEEDS_MORE_OUTPUT) return std::nullopt;
    }
}

std::string_view content_type(std::string_view path) {
    struct Type {
        std::string_view ending, type;
    };
    constexpr std::array<Type, 11> types{{{".html", "text/html"},
                                          {".js", "text/javascript"},
                                          {".css", "text/css"},
                                          {".json", "application/json"},
                                          {".svg", "image/svg+xml"},
                                          {".png", "image/png"},
                                          {".jpg", "image/jpeg"},
                                          {".webp", "image/webp"},
                                          {".woff2", "font/woff2"},
                                          {".ttf", "font/ttf"},
                                          {".wasm", "application/wasm"}}};
    for (const Type& row : types)
        if (path.ends_with(row.ending)) return row.type;
    return "application/octet-stream";
}

std::string policy_for(std::string_view policy, const AssetSet& assets, const Asset& page) {
    std::string admitted(policy);
    const std::size_t scripts = admitted.find("script-src ");
    if (scripts == std::string::npos) return admitted;
    std::string hashes;
    for (const std::string_view list : {page.script_hashes, assets.script_hashes})
        if (!list.empty()) hashes.append(" ").append(list);
    return admitted.insert(std::min(admitted.find(';', scripts), admitted.size()), hashes);
}

}
