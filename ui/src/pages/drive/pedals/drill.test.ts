import { expect, test } from "vitest";

import { drillsOf, scored, step } from "./drill";

const brake = Array.from({ length: 200 }, (_, n) => (n < 50 ? 0 : Math.max(0, 1 - (n - 50) / 100)));
const throttle = Array.from({ length: 200 }, (_, n) => (n < 20 ? 1 : Math.max(0, (n - 149) / 50)));
const reference = { brake, throttle };
const braking = (own: (value: number, n: number) => number) => scored(reference, { throttle: [], brake: brake.map(own) }, ["brake"]);

test("the score", () => {
  expect(braking((value) => value)).toEqual({ accuracy: 100, smoothness: 100, score: 100 });
  expect(braking(() => 0)).toEqual({ accuracy: 0, smoothness: 0, score: 0 });
  expect(braking(() => 1).score).toBe(0);
  expect(braking((value) => value / 2).score).toBeCloseTo(50);

  const [steady, trembling] = [braking((value) => value + 0.02), braking((value, n) => value + (n % 2 ? 0.02 : -0.02))];
  expect(trembling.accuracy).toBeCloseTo(steady.accuracy);
  expect(trembling.score).toBeLessThan(steady.score - 10);

  const brakeAlone = scored(reference, { brake, throttle: throttle.map(() => 0) }, ["brake", "throttle"]);
  expect(brakeAlone.accuracy).toBeCloseTo((100 * 50.5) / 96);
});

test("a drill runs from a second before the braking until full throttle, and has its corner's name", () => {
  // 50 m a second; two stops, and a brush of the brake between them
  const lap = Array.from({ length: 400 }, (_, n) => {
    const t = n / 10;
    const into = [t - 5, t - 30].find((since) => since >= 0 && since < 4);
    const pedals = into === undefined ? { brake: n === 200 ? 0.1 : 0, throttle: 1 } : { brake: into < 2 ? 0.8 : 0, throttle: into < 3 ? 0 : 0.5 };
    return { t: 900 + t, d: t * 50, x: 0, y: 0, z: 0, speed: 180, tc: null, ...pedals };
  });
  const drills = drillsOf(lap, [{ name: "Kink", start_m: 900, end_m: 1100 }, { name: "Hairpin", start_m: 380, end_m: 450 }]);
  expect(drills.map(({ name, distance }) => [name, distance])).toEqual([["Hairpin", 250], [undefined, 1500]]);
  const { brake, throttle } = drills[0]!.reference;
  expect((brake.length - 1) * step).toBeCloseTo(5);
  expect([brake[0], brake[50], throttle[0], throttle.at(-1)].map((value) => value!.toFixed(2))).toEqual(["0.00", "0.80", "1.00", "1.00"]);
  expect(drillsOf([], [])).toEqual([]);

  const twice = drillsOf(lap, [{ name: "Stavelot", start_m: 240, end_m: 1700 }]);
  expect(twice.map(({ id }) => id)).toEqual(["Stavelot", "Stavelot (2)"]);
});
