import type { Component } from "svelte";

import type { catalogue } from "../bridge/overlays";
import type { Feeds } from "./kit";

export type OverlayKey = keyof typeof catalogue;

// Every overlay with the feed that it cannot do without, in the groups of the gallery. Its component is the file of
// its name in driver/ or viewers/.
export const groups = {
  timing: {
    delta: "delta", sector_comparison: "sector_comparison", driver_bar: "driver_bar", standings: "standings",
    driver_tower: "timing_tower", endurance_timer: "endurance_timer",
  },
  car: {
    speedometer: "speedometer", speedometer_pro: "speedometer", tires: "tires", damage_indicator: "damage_indicator",
    proximity_radar: "proximity_radar", setup_engineer: "setup_engineer", setup_engineer_bar: "setup_engineer",
  },
  strategy: { fuel: "fuel", pit_strategy: "pit_strategy", pit_weather: "weather", weather: "weather", stint: "stint" },
  technique: {
    coaching: "coaching", session_coach: "session_coach", corner_name: "corner_name", corner_approach: "corner_approach",
    brake_point_marker: "brake_point_marker", corner_score: "corner_score", input_trace: "input_trace",
    oversteer_trace: "oversteer_trace", gforce_meter: "gforce_meter", wheel_slip: "wheel_slip",
    steering_smoothness: "steering_smoothness",
  },
  field: {
    timing_tower: "timing_tower", track_map: "track_map", broadcast_marquee: "broadcast_marquee",
    focus_driver: "focus_driver", battle_box: "battle_box", driver_comparison: "driver_comparison",
    race_stats: "driver_comparison", live_telemetry: "live_telemetry",
  },
  race: {
    race_progress: "race_progress", pit_tracker: "pit_tracker", weather_conditions: "weather_conditions",
    race_events: "race_events", track_briefing: "briefing", penalty_announcement: "race_control",
    replay_indicator: "camera_state",
  },
} as const satisfies Record<string, Partial<Record<OverlayKey, keyof Feeds>>>;

export const firstFeed: Record<OverlayKey, keyof Feeds> = {
  ...groups.timing, ...groups.car, ...groups.strategy, ...groups.technique, ...groups.field, ...groups.race,
};

// These have something to say by their second feed alone.
export const alsoBy: Partial<Record<OverlayKey, keyof Feeds>> = { pit_weather: "pit_strategy", race_events: "flag_status" };

const files = import.meta.glob<Component<any>>(["./driver/*.svelte", "./viewers/*.svelte"], { import: "default" });

export function load(key: OverlayKey) {
  const name = key.replace(/(?:^|_)(.)/g, (_, letter: string) => letter.toUpperCase());
  return (files[`./driver/${name}.svelte`] ?? files[`./viewers/${name}.svelte`])!();
}
