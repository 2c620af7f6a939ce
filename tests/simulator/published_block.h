/*
 * Writes typed values into raw bytes at the offsets that telemetry's field descriptions give, and
 * shares those bytes as a named memory block. The setters change a private copy only; publish()
 * hands over the whole of it, so a caller sets everything first and publishes last. What is not
 * set again keeps its value until clear().
 */
#pragma once
#include "platform/shared_memory.h"
#include "telemetry/shared/fields.h"

#include <algorithm>
#include <filesystem>
#include <span>
#include <string>
#include <vector>

namespace simulator {

// The writing side of telemetry::Fields.
class WrittenFields {
public:
    explicit WrittenFields(std::span<std::byte> bytes) : bytes_(bytes) {}

    // T is deduced from the field alone, so a plain 3 for a float field is converted before its
    // bytes are copied.
    template <class T>
    void set(telemetry::Field<T> field, const std::type_identity_t<T>& value) {
        std::memcpy(bytes_.data() + field.offset, &value, sizeof(T));
    }
    void set(telemetry::Flag flag, bool value) { set(telemetry::Field<std::int32_t>{flag.offset}, value); }
    // One byte is held back for the closing zero: a field of 8 bytes takes 7 of text.
    void set(telemetry::Utf8Text text, std::string_view value) {
        set_text(text.offset, text.bytes, std::as_bytes(std::span(value.substr(0, text.bytes - 1))));
    }
    void set(telemetry::Utf16Text text, std::u16string_view value) {
        set_text(text.offset, 2 * text.units, std::as_bytes(std::span(value.substr(0, text.units - 1))));
    }
    // The row is a view of the same bytes, so what is set in it lands in this block.
    [[nodiscard]] WrittenFields row(telemetry::Rows rows, std::size_t index) const {
        return WrittenFields(bytes_.subspan(rows.offset + rows.size * index, rows.size));
    }

protected:
    std::span<std::byte> bytes_;

private:
    void set_text(std::size_t offset, std::size_t size, std::span<const std::byte> value) {
        const auto field = bytes_.subspan(offset, size);
        std::ranges::fill(field, std::byte{0});
        std::ranges::copy(value, field.begin());
    }
};

// The writing side of a simulator's memory block. Fields are set one by one and appear to readers together.
class PublishedBlock : public WrittenFields {
public:
    PublishedBlock(const std::string& folder, const std::string& name, std::size_t size);
    ~PublishedBlock();  // removes it

    void clear() { std::ranges::fill(next_, std::byte{0}); }
    void publish() { check(block_.write(next_)); }

private:
    static void check(const Result<>& done);
    std::filesystem::path path_;
    std::vector<std::byte> next_;
    platform::PublishedBlock block_;
};

}
