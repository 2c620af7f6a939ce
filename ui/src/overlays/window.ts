import "../look/fonts.css";
import "../look/tokens.css";

import { mount } from "svelte";

import { reportFaults } from "../bridge/faults";
import { listen, program } from "../bridge/program";
import type { OverlayKey } from "./all";
import Frame from "./Frame.svelte";
import type { Feeds } from "./kit";
import type { Source } from "./source";

// The page of an overlay's window: /overlay/fuel
const key = location.pathname.split("/")[2] as OverlayKey;

// No window manager moves these windows. The program snaps it into place when it is dropped.
function drag(start: PointerEvent) {
  const handle = start.currentTarget as HTMLElement;
  const corner = (now: PointerEvent) => ({ x: now.screenX - start.clientX, y: now.screenY - start.clientY });
  handle.setPointerCapture(start.pointerId);
  handle.onpointermove = (now) => void window.shell.window?.setPosition(corner(now).x, corner(now).y);
  handle.onpointerup = (now) => {
    handle.onpointermove = handle.onpointerup = null;
    void program.update_overlay_position({ overlayName: key, ...corner(now) });
  };
}

const source: Source = {
  async listen(to) {
    // The window itself lets the game shine through black, and a little through the plates.
    const askForLook = () => program.get_overlay_look().then((look) => to.look({ ...look, transparent_overlays: false }));
    await Promise.all([
      listen("overlay-data-update", (feeds) => to.feeds(feeds as Feeds)),
      listen("input-trace-update", (input_trace) => to.feeds({ input_trace } as Feeds)),
      listen("oversteer-trace-update", (oversteer_trace) => to.feeds({ oversteer_trace } as Feeds)),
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
