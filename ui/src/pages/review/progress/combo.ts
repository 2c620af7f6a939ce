export type { Combo } from "../../../parts/ChooseCombo.svelte";
export const recent = 30; // sessions that a trend goes by
