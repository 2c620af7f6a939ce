#pragma once
#include <optional>

namespace simulator {

// What a game tells some time after it has changed, such as a lap time behind the line.
template <class T>
class Late {
public:
    explicit Late(double seconds) : seconds_(seconds) {}

    // What it shows at that time, s. A clock that runs back begins anew, with the truth.
    const T& step(const T& truth, double now) {
        if (!changed_at_ || now < now_) {
            shown_ = next_ = truth;
            changed_at_ = now;
        } else if (truth != next_) {
            next_ = truth;
            changed_at_ = now;
        }
        now_ = now;
        if (now - *changed_at_ >= seconds_) shown_ = next_;
        return shown_;
    }

private:
    double seconds_, now_ = 0;
    T shown_{}, next_{};
    std::optional<double> changed_at_;
};

}
