import "../look/fonts.css";
import "../look/tokens.css";

import { mount } from "svelte";

import { reportFaults } from "../bridge/faults";
import type { InputTraceData, OverlayLook, OversteerTraceData } from "../bridge/contract";
import { listen, program } from "../bridge/program";
import type { OverlayKey } from "./all";
import { cornerUnder } from "./drag";
import Frame from "./Frame.svelte";
import type { Feeds } from "./kit";
import type { Source } from "./source";
import { continued } from "./trace";

// The page of an overlay's window: /overlay/fuel
const key = location.pathname.split("/")[2] as OverlayKey;

// No window manager moves these windows. The program snaps it into place when it is dropped.
function drag(start: PointerEvent) {
  const handle = start.currentTarget as HTMLElement;
  const held = { x: start.clientX / innerWidth, y: start.clientY / innerHeight };
  // As the program counts: where monitors differ in scale, the page's own figures name other places.
  async function corner() {
    const { cursorPosition, monitorAtPoint } = window.shell.windows!;
    const pointer = await cursorPosition();
    const monitor = await monitorAtPoint(pointer.x, pointer.y);
    return cornerUnder(pointer, held, await window.shell.window!.innerSize(), monitor);
  }
  let last: ReturnType<typeof corner> | undefined;
  handle.setPointerCapture(start.pointerId);
  handle.onpointermove = async () => {
    const { x, y } = await (last = corner());
    void window.shell.window?.setPosition(x, y);
  };
  handle.onpointerup = async () => {
    handle.onpointermove = handle.onpointerup = null;
    if (last) void program.update_overlay_position({ overlayName: key, ...(await last) });
  };
}

// Where pages cannot be see-through, the window lets the game shine through black, and a little through the plates.
function see(look: OverlayLook): OverlayLook {
  if (!window.shell.isClear) return { ...look, transparent_overlays: false };
  document.documentElement.style.opacity = `${(look.overlay?.opacity ?? 100) / 100}`;
  return look;
}

const source: Source = {
  async listen(to) {
    let input: InputTraceData | null = null;
    let balance: OversteerTraceData | null = null;
    const askForLook = () => program.get_overlay_look().then((look) => to.look(see(look)));
    await Promise.all([
      listen("overlay-data-update", (feeds) => to.feeds(feeds as Feeds)),
      listen("input-trace-update", (news) => to.feeds({ input_trace: (input = continued(input, news as typeof input)) })),
      listen("oversteer-trace-update", (news) => to.feeds({ oversteer_trace: (balance = continued(balance, news as typeof balance)) })),
      listen("proximity-radar-update", (proximity_radar) => to.feeds({ proximity_radar } as Feeds)),
      listen("session-changed", (change) => change.new_session && to.newSession()),
      listen("overlay-settings-update", askForLook),
      listen("overlay-layout-ready", askForLook),
      listen("overlay-ctrl-positioning", askForLook),
      listen("overlay-heartbeat-request", () => program.overlay_heartbeat()),
    ]);
    await askForLook();
  },
  texts: (locale) => program.get_ui_texts({ locale }),
  briefing: (trackName) => program.get_track_briefing({ trackName }),
  raceControl: (since) => program.get_race_control_feed({ since }),
  drag,
  draws: (anything) => void program.overlay_draws({ anything }),
};

reportFaults();
mount(Frame, { target: document.getElementById("page")!, props: { key, source } });
