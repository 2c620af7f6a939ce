import { texts } from "../../../state/texts.svelte";

// A value as the program names it: "Epic", "Borderless". What has no words of ours is a figure or a trade name.
export const inWords = (value: string) => texts.find(`graphics.value.${value}`) ?? value;

// "DlssUltraPerformance" -> "DLSS Ultra Performance", "Msaa4x" -> "MSAA 4x"
export function technique(name: string): string {
  if (name === "None" || name === "Off") return inWords("Disabled");
  const [kind = "", ...preset] = name.split(/(?=[A-Z0-9])/);
  return [kind === "Xess" ? "XeSS" : kind.toUpperCase(), ...preset].join(" ");
}

export const levels = ["shadows", "view_distance", "post_process", "textures", "effects", "foliage", "materials", "mirror_quality"] as const;

// What a game's file does not tell: the program answers a constant, which is no setting of the driver's.
const untold: Partial<Record<string, string[]>> = {
  acc: ["vsync"],
  ac: ["render_scale", "upscaler", "cars"],
  ac_evo: ["car_detail"],
  lmu: ["triple"],
  iracing: ["render_scale"],
  raceroom: ["frame_limit", "render_scale", "upscaler", "post_process"],
  f1: ["triple", "render_scale", "cars", "motion_blur", ...levels],
  ams2: ["triple", "frame_limit", "render_scale", "upscaler"],
};
export const isTold = (game: string, setting: string) => !untold[game]?.includes(setting);

// Of the settings that the program may advise to lower, those that some game does not tell
const advised: Partial<Record<string, string>> = { maxCarsVisible: "cars", resolutionQuality: "render_scale", carLODSet: "car_detail" };
export const isAdviceFor = (game: string, settingName: string) => isTold(game, advised[settingName] ?? settingName);
