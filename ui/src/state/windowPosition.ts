import { program } from "../bridge/program";
import { every } from "./every";

// Stores where the main window stands, once it has come to rest somewhere new. No event tells that it moves.
export function rememberPosition() {
  let [before, stored] = ["", ""];
  return every(1000, async () => {
    const corner = await window.shell.window?.outerPosition().catch(() => {});
    if (!corner) return;
    const now = `${corner.x} ${corner.y}`;
    stored ||= now;
    if (now === before && now !== stored) {
      stored = now;
      await program.save_main_window_position(corner).catch(() => {});
    }
    before = now;
  });
}
