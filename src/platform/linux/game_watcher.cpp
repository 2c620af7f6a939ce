#include "platform/game_watcher.h"

#include "base/threads.h"
#include "platform/linux/wine/game_link.h"

#include <algorithm>
#include <list>

namespace platform {
namespace {

using namespace wine;

void publish(const std::list<GameLink>& links, GameBlocks& blocks) {
    std::vector<BlockFiles> files;
    for (const GameLink& link : links) files.push_back(link.blocks());
    blocks.set(std::move(files));
}

void look(std::list<GameLink>& links, GameBlocks& blocks, const std::stop_token& stop) {
    const std::vector<Process> processes = own_processes();
    const std::vector<RunningGame> running = running_games(processes);
    if (links.remove_if([&](GameLink& link) { return !link.find_game(running); }) > 0) publish(links, blocks);
    for (const RunningGame& game : running)
        if (std::ranges::none_of(links, [&](const GameLink& link) { return link.is_for(game); }))
            links.emplace_back(game, stop);
    for (GameLink& link : links) {
        link.update(processes, blocks.guests());
        publish(links, blocks);
    }
}

void watch(GameBlocks& blocks, const std::stop_token& stop) {
    std::list<GameLink> links;
    KnownFailures known;
    do
        contain(
            "wine-games", [&] { look(links, blocks, stop); }, &known);
    while (sleep_unless_stopped(stop, std::chrono::seconds(1)));
    blocks.set({});
}

}

GameWatcher::GameWatcher()
    : blocks_(std::make_shared<GameBlocks>()),
      thread_(start_thread("wine-games",
                           [blocks = blocks_](const std::stop_token& stop) { watch(*blocks, stop); })) {}

}
