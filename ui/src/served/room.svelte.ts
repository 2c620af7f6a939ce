import type { PenaltyEvent } from "../bridge/contract";
import { poll, RoomLog } from "../overlays/announcer";
import type { Live } from "./live.svelte";
import { pollRoom, type RoomAnswer } from "./server";
import { sessionBegin } from "./session";

// The stewards' shared room, kept current.
export class Room {
  penalties = $state.raw<PenaltyEvent[]>([]);
  begunAt = $state(0); // this session, by the clock of the penalties
  safetyCar = $state(false); // at any station
  answer = $state.raw<RoomAnswer>(); // the last one
  #log = new RoomLog();
  #beginOf = sessionBegin();
  #hasEnded = false; // what was given in it stays in sight until the next one

  constructor(everyMs: number, private live?: Pick<Live, "feeds">) {
    poll(everyMs, () => this.refresh());
  }

  async refresh() {
    this.answer = await pollRoom(this.#log.since).catch((failure: Error) => ({ ok: false, error: failure.message }));
    if (this.#hasEnded && this.answer.ok && !this.answer.reason) this.#log = new RoomLog();
    if (this.answer.ok) this.#hasEnded = this.answer.reason === "sharing_disabled";
    this.#log.take(this.answer);
    if (this.live && this.answer.server_ts_ms) this.begunAt = this.#beginOf(this.live.feeds, this.answer.server_ts_ms);
    [this.penalties, this.safetyCar] = [this.#log.penalties, this.#log.safetyCar];
  }
}
