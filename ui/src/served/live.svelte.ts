import type { TelemetryData } from "../bridge/contract";
import { carsOf } from "../overlays/field";
import type { Feeds } from "../overlays/kit";
import { backOff, openStream } from "./server";

// The race, for the pages that people work at: four times a second, so that a row holds still under a finger.
export class Live {
  feeds = $state.raw<Feeds>({});
  connection = $state<"Connecting" | "Connected" | "Not connected to ACC">("Connecting");
  cars = $derived(carsOf(this.feeds.timing_tower));
  #readFrame?: () => TelemetryData;

  constructor(reconnectDelay = backOff) {
    let readFeeds: (() => Feeds) | undefined;
    let quietSince: number | undefined; // none: the socket is closed
    openStream(
      {
        open: (isOpen) => {
          quietSince = isOpen ? performance.now() : undefined;
          this.connection = "Connecting";
        },
        message: (type, read) => {
          if (type === "overlay_data") readFeeds = read;
          else if (type === "telemetry") this.#readFrame = read;
          else return;
          quietSince = performance.now();
          this.connection = "Connected";
        },
      },
      reconnectDelay,
    );
    setInterval(() => {
      // A client may join between a frame and its feeds. Who sees a car can ask for its lap.
      if (readFeeds && this.#readFrame) this.feeds = readFeeds();
      readFeeds = undefined;
      if (quietSince !== undefined && performance.now() - quietSince >= 4000) this.connection = "Not connected to ACC";
    }, 250);
  }

  frame = () => this.#readFrame?.();
}
