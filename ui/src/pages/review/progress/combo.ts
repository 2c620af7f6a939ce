export type { Combo } from "../../../parts/ChooseCombo.svelte";
export const recent = 30; // sessions that a trend goes by

// A goal knows no layout of the track: one that is far from his best lap on this one was set for another.
export const isWithinReach = (goal: number, best: number) => Math.abs(goal - best) < best / 5;
