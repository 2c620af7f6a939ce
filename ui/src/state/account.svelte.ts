import { program } from "../bridge/program";
import type { TextKey } from "./texts.svelte";

// Whether this build has the maker's service, and whether the driver's account there is linked.
class Account {
  profile = $state<string>(); // the address of the profile page; empty without a service, undefined until loaded
  linked = $state(false);
  #hasHook = $state(false); // through which a game lists our servers

  get hasService() {
    return Boolean(this.profile);
  }

  get title(): TextKey {
    return this.hasService ? "page.account" : "page.about";
  }
  get hasServers() {
    return this.hasService || this.#hasHook;
  }

  async load() {
    [this.profile, this.linked, this.#hasHook] = await Promise.all([
      program.get_cxm_profile_url(),
      program.is_cxm_linked(),
      program.is_acc_hook_shipped().catch(() => false),
    ]);
  }

  // For the commands that take them. They are kept nowhere in the pages.
  async keys() {
    const stored = await program.get_cxm_account();
    if (!stored) throw "liveries.not_linked";
    return { key1: stored.key_1, key2: stored.key_2 };
  }

  // Throws why the keys were not taken. What is pasted often comes with a blank.
  async link(key1: string, key2: string) {
    const { success, error } = await program.verify_cxm_keys({ key1: key1.trim(), key2: key2.trim() });
    if (!success) throw error;
    this.linked = true;
  }

  async unlink() {
    await program.clear_cxm_account();
    this.linked = false;
  }
}
export const account = new Account();
