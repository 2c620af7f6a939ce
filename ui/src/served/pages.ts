import { catalogue } from "../bridge/overlays";
import type { OverlayKey } from "../overlays/all";

export interface ServedPage {
  path: string;
  title: string;
  about: string;
  overlay?: OverlayKey;
  size?: { width: number; height: number };
}

const overlay = (key: OverlayKey, title: string, about: string): ServedPage =>
  ({ path: `/spectator/${key}`, title, about, overlay: key, size: { width: catalogue[key].width, height: catalogue[key].height } });

export const desks = {
  camera: { path: "/broadcast/camera_control", title: "Camera Control", about: "Follow a car, pick a camera, roll a replay." },
  stewards: { path: "/broadcast/race_control", title: "Race Control", about: "Penalties and the virtual safety car." },
} satisfies Record<string, ServedPage>;

// In the language of the program, as its words are
export const commentaryCard: ServedPage = {
  path: "/spectator/commentary",
  title: "Live Commentary",
  about: "Tells the viewers that the commentary is made by an AI.",
  size: { width: 480, height: 120 },
};

// For stream software
export const browserSources: ServedPage[] = [
  overlay("timing_tower", "Leaderboard", "The running order, with gaps, pit stops and the weather."),
  overlay("track_map", "Track Map", "Every car on the circuit. Add ?bg=0 for the map without its card."),
  overlay("focus_driver", "Focus Driver", "A lower third for the car in the picture."),
  overlay("battle_box", "Battle Box", "The gaps to the cars ahead of and behind the one in the picture."),
  overlay("broadcast_marquee", "Broadcast Marquee", "The whole field as a ticker."),
  overlay("pit_tracker", "Pit Stop Tracker", "The pit window, the last stops and who is due."),
  overlay("weather_conditions", "Weather Conditions", "Air and track temperature, wetness and rain."),
  overlay("race_events", "Race Events", "Overtakes, incidents and flags as they happen."),
  overlay("track_briefing", "Track Briefing", "The circuit in a few words, for the start of the show."),
  overlay("driver_comparison", "Driver Comparison", "Two rivals head to head."),
  overlay("race_stats", "Battle for position", "A lower third for a fight between two cars."),
  overlay("replay_indicator", "Replay Indicator", "Says REPLAY for as long as one plays."),
  commentaryCard,
  overlay("penalty_announcement", "Penalty Announcement", "A card for each penalty, and the virtual safety car."),
];

// What the stream server offers. Each has its row in the program's table of routes, too.
export const servedPages: ServedPage[] = [...browserSources, desks.camera, desks.stewards];
