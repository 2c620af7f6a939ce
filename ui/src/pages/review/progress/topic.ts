import { topics } from "../../../bridge/names";
import type { Answer } from "../../../bridge/program";
import { cornerName } from "../../../parts/figures";
import { texts } from "../../../state/texts.svelte";

// Advice without a switch of its own in the settings, and the switch that names it best
const kin: Record<string, string> = {
  brake_release: "trail_braking",
  corner_apex: "apex_hit",
  corner_complex: "corner_linking",
  corner_exit: "exit",
  lap_summary: "apex_hit",
  post_corner_summary: "corner_entry",
  race_craft: "defensive",
  tire_compound: "tire_strategy",
  track_condition: "weather_strategy",
  traffic_hold: "race_awareness",
  weather: "weather_strategy",
};

const withoutLevel = (name: string) => name.replace(/^level\d_/, "");

// "brake_wear_critical" belongs to the switch for brake wear.
function switchName(advice: string) {
  for (const [level, ofLevel] of Object.entries(topics)) {
    const found = ofLevel.find((each) => `${advice}_`.startsWith(`${withoutLevel(each)}_`));
    if (found) return texts.find(`setting.coaching.levels.${level}.categories.${found}`);
  }
}

// What a repeated advice is about, and where: "Slower off the brake · Turn 10". Nothing for what has no name for people.
export function topicOf({ category, loop_cause }: Pick<Answer<"get_coaching_tip_trends">[number], "category" | "loop_cause">) {
  const [base = "", ...tags] = category.split(":");
  const more = tags
    .filter((tag) => !/^L\d$/.test(tag)) // without the level
    .map((tag) => texts.find(`advice.about.${tag}`) ?? cornerName(tag));
  const advice = withoutLevel(base);
  const known = loop_cause ? texts.find(`advice.${loop_cause.split(".").at(-1)}`) : switchName(kin[advice] ?? advice);
  return known && [known, ...more].join(" · ");
}
