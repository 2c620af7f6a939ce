import { type Answer, program } from "../bridge/program";
import { account } from "./account.svelte";

// A sync runs for minutes, and goes on while other pages are open.
class LiverySync {
  running = $state(false);
  summary = $state.raw<Answer<"sync_all_communities">>();
  refusal = $state.raw<unknown>();
  installs = $state(0); // whoever shows what is in the game reads this, and so looks again

  async run() {
    [this.running, this.summary, this.refusal] = [true, undefined, undefined];
    try {
      this.summary = await program.sync_all_communities(await account.keys());
    } catch (refusal) {
      this.refusal = refusal;
    }
    this.running = false;
    ++this.installs;
  }
}
export const liverySync = new LiverySync();
