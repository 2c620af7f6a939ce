import type { TrackMapCar } from "../bridge/contract";

interface Point {
  bin: number;
  x: number;
  z: number;
  byOne?: boolean; // only one car was there to tell
}
const [bins, mostSamples, leastAgreeing, withinMetres] = [1000, 50, 5, 15];
const [farAway, mostFarAway] = [100, 10]; // metres, bins
const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]!;

// The shape of a track, learned from where the cars drive. One car that is off the road cannot bend it, but where a game
// tells of no other it is believed until two agree.
export class Outline {
  #samples = new Map<number, TrackMapCar[]>();
  #confirmed: (Point | undefined)[] = [];
  #drivers = new Set<number>();
  #farAway = new Set<number>(); // bins that lie far from where they were
  #key: string;

  constructor(track: string) {
    this.#key = `track-outline:${track}`;
    try {
      for (const point of JSON.parse(localStorage.getItem(this.#key) ?? "[]") as Point[]) this.#confirmed[point.bin] = point;
    } catch {
      // It is learned anew.
    }
  }

  learn(cars: TrackMapCar[]) {
    for (const { id } of cars) this.#drivers.add(id);
    for (const car of cars) {
      const bin = Math.min(Math.max(Math.floor(car.lap_distance * bins), 0), bins - 1);
      const samples = [...(this.#samples.get(bin) ?? []), car].slice(-mostSamples);
      this.#samples.set(bin, samples);
      const [x, z] = [median(samples.map(({ x }) => x)), median(samples.map(({ z }) => z))];
      const agreeing = samples.filter((sample) => Math.hypot(sample.x - x, sample.z - z) <= withinMetres);
      const known = this.#confirmed[bin];
      if (agreeing.length >= leastAgreeing && agreeing.some(({ id }) => id !== agreeing[0]!.id)) {
        if (known && Math.hypot(known.x - x, known.z - z) > farAway) this.#farAway.add(bin);
        this.#confirmed[bin] = { bin, x, z };
      } else if (this.#drivers.size === 1 && (!known || known.byOne)) this.#confirmed[bin] = { bin, x, z, byOne: true };
    }
    // Another game's track, or another layout, may have the same name.
    if (this.#farAway.size >= mostFarAway) [this.#samples, this.#confirmed, this.#farAway] = [new Map(), [], new Set()];
  }

  points = () => this.#confirmed.filter((point) => point !== undefined);

  save() {
    if (this.#confirmed.length) localStorage.setItem(this.#key, JSON.stringify(this.points()));
  }
}
