#pragma once
#include "base/result.h"

#include <string>

class Notices;

namespace database {

// Whether a file takes what is recorded. That it does not is logged once, and shown until it does again.
class WriteHealth {
public:
    explicit WriteHealth(Notices* notices) : notices_(notices) {}

    template <class T>
    void note(const std::string& file, const Result<T>& written) {
        written ? succeeded(file) : failed(file, written.error());
    }

private:
    void succeeded(const std::string& file);
    void failed(const std::string& file, const Error& error);

    Notices* notices_;  // may be absent
    bool is_failing_ = false;
};

}
