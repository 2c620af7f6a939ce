#pragma once
#include "game.h"
#include "http_server.h"

#include <map>

namespace simulator {

// The web interface of Le Mans Ultimate: the pages that the program asks for.
class LmuRest {
public:
    explicit LmuRest(std::uint16_t port);  // 0: any free one
    void show(const Moment& moment, Screen screen, int session);

    // What a page says instead of the usual: "watch/standings". "*" stands for all of them.
    void answer(const std::string& page, HttpServer::Answer answer) {
        changed_.lock()->insert_or_assign(page, std::move(answer));
    }
    void answer_as_usual() { changed_.lock()->clear(); }
    [[nodiscard]] std::vector<std::string> asked();  // the pages, in their order
    [[nodiscard]] std::uint16_t port() const { return server_.port(); }

private:
    struct Shown {
        Moment moment;
        Screen screen = Screen::menu;
        int session = 0;
    };
    [[nodiscard]] HttpServer::Answer respond(const std::string& path);
    [[nodiscard]] static std::string page(std::string_view name, const Shown& shown);

    Guarded<Shown> shown_;
    Guarded<std::map<std::string, HttpServer::Answer>> changed_;
    HttpServer server_;  // last: it uses the others
};

}
