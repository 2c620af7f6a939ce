import type { Answer } from "../bridge/program";
import { text } from "../state/texts.svelte";

// What is wrong with ACC's broadcasting.json, and where it lies; nothing if it is in order.
export function broadcastingTrouble({ found, is_readable, port, file }: Answer<"sync_acc_broadcasting">): string {
  if (!found) return text("broadcasting.missing", { file, page: text("page.simulators") });
  if (!is_readable) return text("broadcasting.unreadable", { file });
  return port ? "" : text("broadcasting.off", { file });
}
