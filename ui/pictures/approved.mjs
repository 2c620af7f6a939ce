import { execFileSync } from "node:child_process";
import { copyFileSync, existsSync, mkdirSync } from "node:fs";
import { fileURLToPath } from "node:url";

import { expect } from "vitest";

const approved = fileURLToPath(new URL("approved", import.meta.url));
const taken = fileURLToPath(new URL("../../build/pictures", import.meta.url));
const approve = process.env.APPROVE !== undefined;

// Kept at half their size, and compared at a quarter, where only what moved, came or went stands out.
const differing = (one, other) =>
  Number(
    execFileSync("convert", [
      ...[one, other, "-resize", "50%"],
      ...["-metric", "AE", "-fuzz", "10%", "-compare", "-format", "%[distortion]", "info:"],
    ]),
  );

// What is transparent shows as grey.
export function expectAsApproved(name, picture) {
  mkdirSync(taken, { recursive: true });
  const [now, then] = [`${taken}/${name}.png`, `${approved}/${name}.png`];
  const flat = ["-background", "gray", "-alpha", "remove"];
  execFileSync("convert", ["-", ...flat, "-resize", "50%", "-strip", "+dither", "-colors", "64", now], { input: picture });
  const same = existsSync(then) && differing(now, then) < 100;
  if (!same && approve) return copyFileSync(now, then);
  expect(same, `${now} is not ${then}. To approve it: APPROVE= npx vitest run pictures`).toBe(true);
}
