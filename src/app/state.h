#pragma once
#include "app/app_folders.h"
#include "base/clock.h"
#include "base/guarded.h"
#include "base/profiler.h"
#include "base/texts.h"
#include "base/threads.h"
#include "coaching/coaching_log.h"
#include "coaching/queue/message_queue.h"
#include "commands/run.h"
#include "database/open_at_start.h"
#include "driving/coaching_state.h"
#include "driving/live_rows.h"
#include "lan_servers/acc_hook/installer.h"
#include "names/edition.h"
#include "platform/secret_store.h"
#include "settings/settings_store.h"
#include "shell/shell.h"
#include "telemetry/game_connection.h"
#include "telemetry/lap_phase.h"
#include "telemetry/packet_monitor.h"
#include "tracks/track_data.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <thread>
#include <vector>

namespace app {

// Everything that runs, made in this order by start_services. Only src/app sees it whole: each module is
// handed just what it needs, by reference. It lives until the process ends.
struct AppState {
    names::Edition edition;
    AppFolders folders;
    SystemClock clock;
    shell::Shell windows;
    std::atomic<bool> shutdown_requested = false;

    std::unique_ptr<platform::SecretStore> secrets;
    std::unique_ptr<settings::SettingsStore> settings;
    std::shared_ptr<void> pages_hear_of_settings;

    std::unique_ptr<database::Store> store;
    driving::LiveRows live_rows;
    std::vector<std::jthread> store_upkeep;

    std::unique_ptr<Texts> texts;
    std::unique_ptr<coaching::CoachingLog> coaching_log;
    std::unique_ptr<tracks::TrackData> tracks;

    std::unique_ptr<lan_servers::AccInstallation> acc;
    std::unique_ptr<lan_servers::AccHook> acc_hook;

    coaching::VoiceLink voice;
    std::unique_ptr<Guarded<coaching::MessageQueue>> queue;
    std::jthread tips_writer;

    BlockingPool pool{};  // for what waits: a game that connects, a line that is spoken
    telemetry::GameConnection game;
    Guarded<telemetry::PacketMonitor> packet_monitor;
    Guarded<telemetry::LapPhaseTracker> lap_phase;
    driving::CoachingState coaching;
    Profiler profiler{clock, 83'000};
    std::atomic<std::uint64_t> loop_heartbeat = 0;
    std::atomic<bool> hot_lap_active = false;
    std::jthread loop, watchdog;
    std::jthread monitor_watch;

    std::unique_ptr<commands::Runner> commands;  // what the pages ask for
};

}
