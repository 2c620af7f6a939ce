import { fitsAHeader } from "./header";
import { ask, Refusal } from "./server";

// The PIN of race control, kept for this tab only.
class Pin {
  #pin = $state(sessionStorage.getItem("pin"));
  refusal = $state(""); // why it is asked for again

  get isKnown() {
    return this.#pin !== null;
  }

  async enter(pin: string) {
    if (!fitsAHeader(pin)) throw new Refusal("A PIN has only plain letters, digits and punctuation, and no space at either end.");
    await ask("/api/chat/verify-pin", { pin });
    sessionStorage.setItem("pin", (this.#pin = pin));
    this.refusal = "";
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
    this.refusal = !why.startsWith("Invalid") ? why : hadOne ? "That PIN is no longer accepted." : "From this machine it takes the PIN.";
  }
}
export const pin = new Pin();
