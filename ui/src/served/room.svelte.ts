import type { PenaltyEvent } from "../bridge/contract";
import { poll, RoomLog } from "../overlays/announcer";
import { pollRoom, type RoomAnswer } from "./server";

// The stewards' shared room, kept current.
export class Room {
  penalties = $state.raw<PenaltyEvent[]>([]);
  safetyCar = $state(false); // at any station
  answer = $state.raw<RoomAnswer>(); // the last one
  #log = new RoomLog();
  #hasEnded = false; // what was given in it stays in sight until the next one

  constructor(everyMs: number) {
    poll(everyMs, () => this.refresh());
  }

  async refresh() {
    this.answer = await pollRoom(this.#log.since).catch((failure: Error) => ({ ok: false, error: failure.message }));
    if (this.#hasEnded && this.answer.ok && !this.answer.reason) this.#log = new RoomLog();
    if (this.answer.ok) this.#hasEnded = this.answer.reason === "sharing_disabled";
    this.#log.take(this.answer);
    [this.penalties, this.safetyCar] = [this.#log.penalties, this.#log.safetyCar];
  }
}
