#pragma once
#include "broadcast/server/http.h"

#include <map>
#include <memory>
#include <string>

namespace broadcast {

// The connections from other machines. A program has only so many file handles, and who holds them all, even
// without a word, would keep this machine out as well. Belongs to the server's thread.
class Guests {
public:
    using Place = std::shared_ptr<void>;  // for as long as the connection lives

    // Null: there is no room for another one.
    [[nodiscard]] Place admit(const Peer& peer) {
        constexpr int most_of_one = 100, most = 400;  // a second PC with 29 browser sources has some 65
        if (peer.is_this_machine) return guests_;
        auto& [all, of] = *guests_;
        const auto known = of.find(peer.address);
        if (all >= most || (known != of.end() && known->second >= most_of_one)) return nullptr;
        ++all;
        ++of[peer.address];
        return {guests_.get(), [guests = guests_, address = peer.address](Connected* connected) {
                    --connected->all;
                    if (--connected->of[address] == 0) connected->of.erase(address);
                }};
    }

private:
    struct Connected {
        int all = 0;
        std::map<std::string, int> of;  // an address
    };
    std::shared_ptr<Connected> guests_ = std::make_shared<Connected>();
};

}
