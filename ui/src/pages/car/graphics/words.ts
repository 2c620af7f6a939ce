import { texts } from "../../../state/texts.svelte";

// A value as the program names it: "Epic", "Borderless". What has no words of ours is a figure or a trade name.
export const inWords = (value: string) => texts.find(`graphics.value.${value}`) ?? value;

// "DlssUltraPerformance" -> "DLSS Ultra Performance", "Msaa4x" -> "MSAA 4x"
export function technique(name: string): string {
  if (name === "None" || name === "Off") return inWords("Disabled");
  const [kind = "", ...preset] = name.split(/(?=[A-Z0-9])/);
  return [kind === "Xess" ? "XeSS" : kind.toUpperCase(), ...preset].join(" ");
}
