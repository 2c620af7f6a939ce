#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

// 64 hexadecimal digits in lower case.
[[nodiscard]] std::string blake3_hex(std::string_view bytes);
[[nodiscard]] std::string sha256_hex(std::string_view bytes);

struct evp_md_ctx_st;

// Of bytes that come in pieces.
class Digest {
public:
    enum class Kind : std::uint8_t { sha256, md5 };

    explicit Digest(Kind kind);
    void add(std::string_view bytes);
    [[nodiscard]] std::string finish_hex();  // in lower case

private:
    std::unique_ptr<evp_md_ctx_st, void (*)(evp_md_ctx_st*)> context_;
};
