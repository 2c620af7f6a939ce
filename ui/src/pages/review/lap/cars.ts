import type { Answer } from "../../../bridge/program";
import { between } from "../../../parts/along";
import { byDistance, type Compared } from "./compared";

type Moment = { t: number; x: number; y: number; z: number };
export interface Car {
  id: string;
  x: number;
  y: number;
  z: number;
  heading: number;
  colour: string; // the name of a token
  name?: string;
  ghost?: boolean;
}

function placeAt(path: Moment[], time: number) {
  const at = (key: keyof Moment, when: number) => between(path, (moment) => moment.t, when, (moment) => moment[key]);
  const moved = (key: "x" | "z") => at(key, time + 0.2) - at(key, time - 0.2);
  return { x: at("x", time), y: at("y", time), z: at("z", time), heading: Math.atan2(moved("x"), moved("z")) };
}

// Some games tell no height of other cars: that of the nearest place on the driver's own lap
function heightOfTrack(trace: Moment[], { x, z }: { x: number; z: number }) {
  const away = (sample: Moment) => (sample.x - x) ** 2 + (sample.z - z) ** 2;
  return trace.reduce((nearest, sample) => (away(sample) < away(nearest) ? sample : nearest)).y;
}

// Who was where when the driver had come this far. The driver's own car comes first.
export function carsAt({ trace, reference }: Compared, opponents: Answer<"get_lap_opponents_3d">, distance: number): Car[] {
  const time = between(trace, byDistance, distance, (sample) => sample.t);
  const cars: Car[] = [{ id: "own", colour: "accent", ...placeAt(trace, time) }];
  if (reference.length > 0) {
    const start = Math.max(trace[0]!.d, reference[0]!.d); // level where both recordings have begun
    const [own, other] = [trace, reference].map((lap) => between(lap, byDistance, start, (sample) => sample.t));
    cars.push({ id: "ghost", colour: "ink", ghost: true, ...placeAt(reference, other! + time - own!) });
  }
  for (const { opponent_id, car_number, points } of opponents) {
    if (time < points[0]!.t - 1 || time > points.at(-1)!.t + 1) continue;
    const place = placeAt(points, time);
    place.y ||= heightOfTrack(trace, place);
    cars.push({ id: String(opponent_id), colour: "cold", name: car_number ?? undefined, ...place });
  }
  return cars;
}
