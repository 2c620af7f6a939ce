import { fitsAHeader } from "./header";
import { ask, Refusal } from "./server";

// The PIN of race control, kept for this tab only.
class Pin {
  #pin = $state(sessionStorage.getItem("pin"));
  refusal = $state(""); // why it is asked for again
  exists = $state(true); // in the program

  get isKnown() {
    return this.#pin !== null;
  }

  async enter(pin: string) {
    if (!fitsAHeader(pin)) throw new Refusal("A PIN has only plain letters, digits and punctuation, and no space at either end.");
    await ask("/api/chat/verify-pin", { pin });
    sessionStorage.setItem("pin", (this.#pin = pin));
    this.refusal = "";
  }

  // An empty one is accepted only while there is none, and never counts as a guess.
  async look() {
    this.exists = await ask("/api/chat/verify-pin", { pin: "" }).then(() => false, ({ status }: Refusal) => status === 403 || this.exists);
  }

  async post<Answer>(path: string, body: object = {}) {
    try {
      return await ask<Answer>(path, body, this.#pin ?? "");
    } catch (failure) {
      if (failure instanceof Refusal && failure.status === 403) this.#forget(failure.message);
      throw failure;
    }
  }

  #forget(why: string) {
    const hadOne = this.isKnown;
    sessionStorage.removeItem("pin");
    this.#pin = null;
    this.exists = !why.includes("not configured");
    this.refusal = this.exists && hadOne ? "That PIN is no longer accepted." : "From this machine it takes the PIN.";
  }
}
export const pin = new Pin();
