#pragma once
#include "platform/shared_memory.h"
#include "telemetry/shared/fields.h"

#include <vector>

namespace telemetry {

// A simulator's memory block of known size, copied whole and read from the copy. Looks for its block again as
// long as there is none.
class Page {
public:
    Page(std::string_view name, const platform::BlockSource& source, std::size_t size)
        : block_(name, source), size_(size) {}

    // False: there is no such block, or a smaller one, and every field reads as zero.
    bool copy();
    // The same for a block whose first number changes with every frame: a copy that the game has written into
    // is made once more.
    bool copy_frame();
    // The same for a block that some versions of the game publish shorter: the rest reads as zero.
    bool copy_what_is_there();

    [[nodiscard]] bool is_there() const { return !bytes_.empty(); }
    template <class F>
    [[nodiscard]] auto operator[](F field) const {
        return fields()[field];
    }
    [[nodiscard]] Fields fields() const { return Fields(bytes_); }

private:
    platform::SharedBlock block_;
    std::size_t size_;
    std::vector<std::byte> bytes_;
};

}
