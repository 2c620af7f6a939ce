import { listen, program } from "../bridge/program";
import { settings } from "./settings.svelte";
import { reason } from "./texts.svelte";

// The chosen game, and whether the program hears it, and how well.
class Connection {
  connected = $state(false);
  unsteady = $state(false);
  trouble = $state("");

  get game() {
    return settings.config.telemetry.selected_game;
  }
  set game(selected_game) {
    settings.know({ telemetry: { selected_game } });
  }

  async start() {
    await listen("connection-status-changed", (status) => {
      this.connected = status.connected;
      if (status.connected || status.game_id !== this.game) this.trouble = "";
      this.game = status.game_id;
      if (!status.connected) this.unsteady = false;
    });
    await listen("performance-status-changed", ({ status }) => {
      this.unsteady = status === "Unstable" || status === "Critical";
    });
    this.connected = (await program.get_telemetry().catch(() => null)) !== null;
  }

  // The program keeps the choice and goes on trying, so a game that is not there yet is no trouble.
  async choose(game: string) {
    this.game = game;
    this.connected = false;
    this.trouble = "";
    try {
      await program.connect_to_game({ gameId: game });
    } catch (refusal) {
      if ((await program.detect_running_game()) === game) this.trouble = reason(refusal);
    }
  }
}
export const connection = new Connection();
