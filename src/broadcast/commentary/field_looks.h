#pragma once
#include "broadcast/commentary/items.h"

#include <deque>

namespace overlays {
struct Field;
}

namespace commentary {

[[nodiscard]] FieldLook look_at(const overlays::Field& field, EventTime now, bool is_neutralized = false);

// The field as it was every five seconds of the last 90. A copy is cheap: the looks never change.
class FieldLooks {
public:
    using Look = std::shared_ptr<const FieldLook>;

    // Does nothing within five seconds of the last look.
    void record_field_look(EventTime now, const overlays::Field& field, bool is_neutralized = false);
    // For who tells the order of this moment
    void look_again(EventTime now, const overlays::Field& field, bool is_neutralized = false);

    [[nodiscard]] const Look& latest() const;  // null: none yet
    // The latest, if it was taken at most ten seconds before or after
    [[nodiscard]] const FieldLook* near(EventTime time) const;
    [[nodiscard]] const std::deque<Look>& all() const { return looks_; }  // oldest first

private:
    std::deque<Look> looks_;
};

}
