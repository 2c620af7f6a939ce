#pragma once
#include "telemetry/shared/fields.h"

#include <algorithm>
#include <filesystem>
#include <string>
#include <vector>

namespace simulator {

// The writing side of a simulator's memory block. Fields are set one by one and appear to readers together.
class PublishedBlock {
public:
    PublishedBlock(const std::string& folder, const std::string& name, std::size_t size);
    ~PublishedBlock();  // removes it
    PublishedBlock(const PublishedBlock&) = delete;
    PublishedBlock& operator=(const PublishedBlock&) = delete;

    template <class T>
    void set(telemetry::Field<T> field, const std::type_identity_t<T>& value) {
        std::memcpy(next_.data() + field.offset, &value, sizeof(T));
    }
    void set(telemetry::Flag flag, bool value) { set(telemetry::Field<std::int32_t>{flag.offset}, value); }
    void set(telemetry::Utf16Text text, std::u16string_view value) {
        value = value.substr(0, text.units - 1);
        std::ranges::fill_n(next_.begin() + static_cast<std::ptrdiff_t>(text.offset),
                            static_cast<std::ptrdiff_t>(2 * text.units), std::byte{0});
        std::memcpy(next_.data() + text.offset, value.data(), 2 * value.size());
    }
    void clear() { std::ranges::fill(next_, std::byte{0}); }
    void publish();

private:
    std::filesystem::path path_;
    std::vector<std::byte> next_;
    std::byte* mapped_;
};

}
