#include "base/packed_assets.h"

#include "base/cipher.h"
#include "base/text.h"

#include <blake3.h>
#include <zstd.h>

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>

namespace {

CipherKey asset_key() {
    constexpr const char* context = "corvex-lumora 2026-03-14 packed data of the program, no secrets!";
    constexpr std::string_view material = "texts, tracks, baselines: whatever is in assets/";
    blake3_hasher hasher;
    blake3_hasher_init_derive_key(&hasher, context);
    blake3_hasher_update(&hasher, material.data(), material.size());
    CipherKey key;
    blake3_hasher_finalize(&hasher, key.data(), key.size());
    return key;
}

// From the content, so that the same files always make the same program.
CipherNonce nonce_for(std::string_view content) {
    blake3_hasher hasher;
    blake3_hasher_init(&hasher);
    blake3_hasher_update(&hasher, content.data(), content.size());
    CipherNonce nonce;
    blake3_hasher_finalize(&hasher, nonce.data(), nonce.size());
    return nonce;
}

std::string compress(std::string_view content) {
    std::string compressed(ZSTD_compressBound(content.size()), '\0');
    compressed.resize(
        ZSTD_compress(compressed.data(), compressed.size(), content.data(), content.size(), 19));
    return compressed;
}

// The size that the frame claims is not asked: what comes out is what it takes.
std::optional<std::string> decompress(std::string_view compressed) {
    const std::unique_ptr<ZSTD_DCtx, decltype(&ZSTD_freeDCtx)> stream(ZSTD_createDCtx(), ZSTD_freeDCtx);
    std::string content, piece(ZSTD_DStreamOutSize(), '\0');
    ZSTD_inBuffer in{compressed.data(), compressed.size(), 0};
    ZSTD_outBuffer out{piece.data(), piece.size(), 0};
    std::size_t missing = 0;
    do {
        out.pos = 0;
        missing = ZSTD_decompressStream(stream.get(), &out, &in);
        if (ZSTD_isError(missing)) return std::nullopt;
        content.append(piece, 0, out.pos);
    } while (in.pos < in.size || (missing > 0 && out.pos > 0));
    return missing == 0 ? std::optional(std::move(content)) : std::nullopt;
}

void append_number(std::string& out, std::size_t value, int bytes) {
    for (; bytes > 0; --bytes, value >>= 8) out += static_cast<char>(value & 0xFF);
}

// Reads from the front of a text; none when it is too short.
class Bytes {
public:
    explicit Bytes(std::string_view text) : rest_(text) {}

    std::optional<std::string_view> text(std::size_t size) {
        if (rest_.size() < size) return std::nullopt;
        const std::string_view taken = rest_.substr(0, size);
        rest_.remove_prefix(size);
        return taken;
    }
    std::optional<std::uint32_t> number(std::size_t size) {
        const auto taken = text(size);
        if (!taken) return std::nullopt;
        std::uint32_t value = 0;
        for (std::size_t i = size; i-- > 0;) value = value << 8 | static_cast<unsigned char>((*taken)[i]);
        return value;
    }

private:
    std::string_view rest_;
};

}

std::string pack_asset(std::string_view content) {
    return encrypt(compress(content), asset_key(), nonce_for(content));
}

std::string pack_asset(const StringTable& table) {
    std::string content;
    append_number(content, table.size(), 4);
    for (const auto& [key, value] : table) {
        append_number(content, key.size(), 2);
        content += key;
        append_number(content, value.size(), 4);
        content += value;
    }
    return pack_asset(content);
}

Result<std::string> decipher_embedded_blob(std::string_view blob) {
    if (blob.size() < CipherNonce{}.size()) return fail("ED-1002");
    const auto compressed = decrypt(blob, asset_key());
    if (!compressed) return fail("ED-1004");
    auto content = decompress(*compressed);
    if (!content) return fail("ED-1005");
    return std::move(*content);
}

Result<std::string> open_embedded_asset(std::string_view blob) {
    std::string text = TRY(decipher_embedded_blob(blob));
    if (!is_utf8(text)) return fail("ED-1006");
    return text;
}

Result<StringTable> decrypt_embedded_asset(std::string_view blob) {
    const std::string content = TRY(decipher_embedded_blob(blob));
    Bytes bytes(content);
    const auto count = bytes.number(4);
    if (!count) return fail("ED-2001");
    StringTable table;
    for (std::uint32_t i = 0; i < *count; ++i) {
        const auto key_length = bytes.number(2);
        if (!key_length) return fail("ED-3002");
        const auto key = bytes.text(*key_length);
        if (!key) return fail("ED-2002:{}", i);
        if (!is_utf8(*key)) return fail("ED-2003:{}", i);
        const auto value_length = bytes.number(4);
        if (!value_length) return fail("ED-3001");
        const auto value = bytes.text(*value_length);
        if (!value) return fail("ED-2004:{}", i);
        if (!is_utf8(*value)) return fail("ED-2005:{}", i);
        table.insert_or_assign(std::string(*key), *value);
    }
    return table;
}
