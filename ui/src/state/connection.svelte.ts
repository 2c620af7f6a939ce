import { listen, program } from "../bridge/program";
import { settings } from "./settings.svelte";

// The chosen game, and whether the program hears it, and how well.
class Connection {
  connected = $state(false);
  unsteady = $state(false);

  get game() {
    return settings.config.telemetry.selected_game;
  }
  set game(selected_game) {
    settings.know({ telemetry: { selected_game } });
  }

  async start() {
    await listen("connection-status-changed", (status) => {
      this.connected = status.connected;
      this.game = status.game_id;
      if (!status.connected) this.unsteady = false;
    });
    await listen("performance-status-changed", ({ status }) => {
      this.unsteady = status === "Unstable" || status === "Critical";
    });
    this.connected = (await program.get_telemetry().catch(() => null)) !== null;
  }

  // The program keeps the choice and goes on trying. A game that has not started yet refuses, and so does one in its menus.
  async choose(game: string) {
    this.game = game;
    this.connected = false;
    await program.connect_to_game({ gameId: game }).catch(() => {});
  }
}
export const connection = new Connection();
