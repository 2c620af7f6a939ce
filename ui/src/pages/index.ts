import type { Component } from "svelte";

import type { Answer } from "../bridge/program";
import { account } from "../state/account.svelte";
import type { TextKey } from "../state/texts.svelte";
import Commentary from "./broadcast/Commentary.svelte";
import RaceControl from "./broadcast/RaceControl.svelte";
import ServerList from "./broadcast/ServerList.svelte";
import Stream from "./broadcast/Stream.svelte";
import Graphics from "./car/Graphics.svelte";
import Liveries from "./car/Liveries.svelte";
import Setup from "./car/Setup.svelte";
import Now from "./drive/Now.svelte";
import Overlays from "./drive/Overlays.svelte";
import PedalTraining from "./drive/pedals/PedalTraining.svelte";
import Lap from "./review/Lap.svelte";
import Progress from "./review/Progress.svelte";
import Sessions from "./review/Sessions.svelte";
import Account from "./settings/account/Account.svelte";
import AiCoach from "./settings/ai_coach/AiCoach.svelte";
import Coaching from "./settings/Coaching.svelte";
import Controls from "./settings/controls/Controls.svelte";
import Data from "./settings/Data.svelte";
import Simulators from "./settings/Simulators.svelte";
import Voice from "./settings/Voice.svelte";

interface Page {
  path: string;
  title: TextKey;
  page: Component;
  only?: Answer<"get_app_mode">; // the edition that it belongs to
  isIdle?: boolean; // this build has nothing for it to do
}

// The navigation, from top to bottom. A page that is not here does not exist.
export const sections: { title: TextKey; pages: Page[] }[] = [
  {
    title: "section.drive",
    pages: [
      { path: "/", title: "page.now", page: Now },
      { path: "/drive/overlays", title: "page.overlays", page: Overlays },
      { path: "/drive/pedals", title: "page.pedals", page: PedalTraining, only: "coaching" },
    ],
  },
  {
    title: "section.broadcast",
    pages: [
      { path: "/broadcast/stream", title: "page.stream", page: Stream, only: "broadcast" },
      { path: "/broadcast/commentary", title: "page.commentary", page: Commentary, only: "broadcast" },
      { path: "/broadcast/race-control", title: "page.race_control", page: RaceControl, only: "broadcast" },
      { path: "/broadcast/servers", title: "page.servers", page: ServerList, only: "broadcast", get isIdle() { return !account.hasServers } },
    ],
  },
  {
    title: "section.review",
    pages: [
      { path: "/review/sessions", title: "page.sessions", page: Sessions, only: "coaching" },
      { path: "/review/lap", title: "now.lap", page: Lap, only: "coaching" },
      { path: "/review/progress", title: "page.progress", page: Progress, only: "coaching" },
    ],
  },
  {
    title: "section.car",
    pages: [
      { path: "/car/setup", title: "page.setup", page: Setup, only: "coaching" },
      { path: "/car/graphics", title: "page.graphics", page: Graphics },
      { path: "/car/liveries", title: "page.liveries", page: Liveries },
    ],
  },
  {
    title: "section.settings",
    pages: [
      { path: "/settings/coaching", title: "page.coaching", page: Coaching, only: "coaching" },
      { path: "/settings/voice", title: "page.voice", page: Voice },
      { path: "/settings/ai-coach", title: "page.ai_coach", page: AiCoach, only: "coaching" },
      { path: "/settings/controls", title: "page.controls", page: Controls },
      { path: "/settings/simulators", title: "page.simulators", page: Simulators },
      { path: "/settings/servers", title: "page.servers", page: ServerList, only: "coaching", get isIdle() { return !account.hasServers } },
      { path: "/settings/data", title: "page.data", page: Data },
      { path: "/settings/account", get title() { return account.title }, page: Account },
    ],
  },
];
export const pages = sections.flatMap((section) => section.pages);
