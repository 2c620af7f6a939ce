import type { TelemetryData } from "../bridge/contract";
import { carsOf } from "../overlays/field";
import type { Feeds } from "../overlays/kit";
import { backOff, openStream } from "./server";

const every = 250; // ms

// The race, for the pages that people work at: four times a second, so that a row holds still under a finger.
export class Live {
  feeds = $state.raw<Feeds>({});
  connection = $state<"Connecting" | "Connected" | "Not connected to ACC">("Connecting");
  cars = $derived(carsOf(this.feeds.timing_tower));
  #readFrame?: () => TelemetryData;

  constructor(reconnectDelay = backOff) {
    let readFeeds: (() => Feeds) | undefined;
    let quietSince: number | undefined; // none: the socket is closed
    let lookedAt = -Infinity;
    const look = () => {
      // A client may join between a frame and its feeds. Who sees a car can ask for its lap.
      if (readFeeds && this.#readFrame) [this.feeds, lookedAt] = [readFeeds(), performance.now()];
      readFeeds = undefined;
    };
    openStream(
      {
        open: (isOpen) => {
          quietSince = isOpen ? performance.now() : undefined;
          if (!isOpen) this.connection = "Connecting";
        },
        message: (type, read) => {
          if (type === "overlay_data") readFeeds = read;
          else if (type === "telemetry") this.#readFrame = read;
          else return;
          quietSince = performance.now();
          this.connection = "Connected";
          // In a tab in the background, where the director goes on, a timer may fire once a minute.
          if (quietSince - lookedAt >= every) look();
        },
      },
      reconnectDelay,
    );
    setInterval(() => {
      look();
      if (quietSince !== undefined && performance.now() - quietSince >= 4000) this.connection = "Not connected to ACC";
    }, every);
  }

  frame = () => this.#readFrame?.();
}
