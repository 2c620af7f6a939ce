/*
 * Builds the subsystems one after another and wires them together. state.start hands back a
 * reference, and later lines pass such references on, so the order of the lines is the order of
 * dependence: a line can move up only as far as the last one whose result it takes. The store, the
 * model catalogue and the commentary assets can fail before their subsystem is built; TRY then
 * returns at once and the remaining lines do not run.
 */
#include "app/start_subsystems.h"

#include "app/subsystems/account.h"
#include "app/subsystems/ai_coach.h"
#include "app/subsystems/broadcast.h"
#include "app/subsystems/coaching.h"
#include "app/subsystems/commentary.h"
#include "app/subsystems/driving.h"
#include "app/subsystems/game.h"
#include "app/subsystems/input.h"
#include "app/subsystems/lan_servers.h"
#include "app/subsystems/language_model.h"
#include "app/subsystems/liveries.h"
#include "app/subsystems/loop.h"
#include "app/subsystems/models.h"
#include "app/subsystems/overlays.h"
#include "app/subsystems/performance.h"
#include "app/subsystems/settings.h"
#include "app/subsystems/setups.h"
#include "app/subsystems/storage.h"
#include "app/subsystems/tracks.h"
#include "app/subsystems/voice.h"

namespace app {

// One line a subsystem, in the order in which they need each other.
Result<> start_subsystems(AppState& state) {
    auto& loaded = state.start<Settings>(state);
    auto& settings = loaded.store;
    auto& account = state.start<Account>(state, loaded.secrets.keyring());
    auto& hardware = state.start<Hardware>(state).cache;
    // The store is opened before Storage is started, so a database that fails to open ends the
    // start without a Storage.
    auto& storage = state.start<Storage>(state, settings, TRY(open_store(state, settings)));
    auto& coaching = state.start<Coaching>(state, settings, storage);
    // Coaching is started without the voice; the voice is given coaching.voice.idle, which is why
    // it comes second.
    auto& voice = state.start<Voice>(state, settings, coaching.voice.idle);
    state.start<Models>(state, coaching.texts, TRY(model_catalogue()));
    auto& language = state.start<LanguageModel>(state, settings, coaching.texts, hardware);
    auto& tracks = state.start<Tracks>(state, storage);
    auto& game = state.start<Game>(state, settings, storage);
    auto& setups = state.start<Setups>(state, settings, storage, coaching, game);
    auto& driving =
        state.start<Driving>(state, storage, coaching, tracks, game, setups, voice.voice, hardware);
    auto& overlays = state.start<Overlays>(state, settings, coaching, game, driving, setups);
    auto& input = state.start<Input>(state, settings, driving.coaching_state, overlays);
    // Takes nine earlier results, the latest of them `input`, so it cannot come before that line.
    state.start<AiCoach>(
        state, AiCoach::Needs{settings, storage, coaching, voice, language, game, setups, driving, input});
    auto& lan = state.start<LanServers>(state, settings, account, *game.wine.blocks());
    auto& commentary =
        state.start<Commentary>(state, settings, TRY(read_commentary_assets()), tracks, voice, overlays);
    state.start<Broadcast>(state, settings, account, tracks, game, overlays, commentary, coaching.texts);
    state.start<Liveries>(state, settings, storage, coaching.texts);
    state.start<Performance>(state, hardware, game.packet_monitor, lan.acc, coaching.texts);
    state.start<Loop>(state, settings, coaching, voice.voice, game, driving,
                      setups);  // last: from here on everything gets frames
    return {};
}

}
