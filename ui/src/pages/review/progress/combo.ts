export type { Combo } from "../../../parts/ChooseCombo.svelte";
export const recent = 30; // sessions that a trend goes by

// Farther from his best lap it is a slip of typing.
export const isWithinReach = (goal: number, best: number) => Math.abs(goal - best) < best / 5;
