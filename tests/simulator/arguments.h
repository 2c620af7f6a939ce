#pragma once
#include "base/numbers.h"

#include <cstdio>
#include <cstdlib>
#include <map>
#include <span>
#include <string>

namespace simulator {

// "--name value" pairs; a name that nobody asked for ends the program.
class Arguments {
public:
    explicit Arguments(std::span<char*> words) {
        for (std::size_t i = 1; i + 1 < words.size(); i += 2) given_.emplace(words[i], words[i + 1]);
        if (words.size() % 2 == 0) refuse(words.back());
    }
    [[nodiscard]] bool has(const std::string& name) const { return given_.contains(name); }
    // Takes it; of a name that was given several times, one after the other.
    std::string text(const std::string& name, const std::string& otherwise) {
        const auto found = given_.extract(name);
        return found ? found.mapped() : otherwise;
    }
    template <class T>
    T number(const std::string& name, T otherwise) {
        const std::string given = text(name, "");
        if (given.empty()) return otherwise;
        const auto value = number_from<T>(given);
        if (!value) refuse(name + " " + given);
        return *value;
    }
    void done() const {
        if (!given_.empty()) refuse(given_.begin()->first);
    }
    [[noreturn]] static void refuse(const std::string& what) {
        std::fprintf(stderr, "What is %s?\n", what.c_str());
        std::exit(2);
    }

private:
    std::multimap<std::string, std::string> given_;
};

}
