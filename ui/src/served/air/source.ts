import english from "../../../../assets/texts/pages/en-us.json";
import type { OverlayLook, TelemetryData, TrackBriefing } from "../../bridge/contract";
import type { Feeds } from "../../overlays/kit";
import type { Source } from "../../overlays/source";
import { ask, backOff, openStream, pollRoom, safetyCarStatus } from "../server";
import { sessionWatch } from "../session";

const look = (units = "metric") => ({ language: "en-us", units, transparent_overlays: true, layout_ready: true }) as OverlayLook;

// The server fills in the units that the broadcaster has chosen. When he chooses others it ends the connection.
async function newLook() {
  const page = await (await fetch(location.pathname)).text();
  return look(/<html[^>]* data-units="(\w+)"/.exec(page)?.[1]);
}

const badges = "alpine astonmartin audi bentley bmw chevrolet ferrari ford ginetta honda jaguar ktm lamborghini lexus maserati mclaren mercedes nissan porsche";
function badge(maker: string) {
  const name = maker.toLowerCase().replace(/[^a-z]/g, "");
  return `/images/manufacturers/${badges.split(" ").find((known) => name.startsWith(known)) ?? "_blank"}.svg`;
}

// An overlay on air. `opened` hears of the socket.
export function streamSource(key: string, opened: (isOpen: boolean) => void): Source {
  return {
    async listen(to) {
      const isAnotherSession = sessionWatch();
      let hasField = false;
      let [track, hasCars, lookedAt] = ["", false, -Infinity]; // where the field is
      let silence: ReturnType<typeof setTimeout>;
      function hear(feeds: Feeds) {
        if (isAnotherSession(feeds)) (to.newSession(), (hasField = false));
        hasCars = Boolean(feeds.timing_tower);
        hasField ||= hasCars;
        track = feeds.timing_tower?.track_name || track;
        // A game that closes first loses its cars: the result stays on air. A replay does end with it, and so does a fight.
        to.feeds(hasField && !feeds.timing_tower ? { camera_state: feeds.camera_state, battle_box: null } : feeds);
        clearTimeout(silence);
        silence = setTimeout(() => to.feeds({ camera_state: null, battle_box: null }), 4000);
      }
      // Some games tell of no other cars: their race must not run beneath the result of the last one. In its menu a game
      // may name any track, or none.
      function drive(frame: TelemetryData) {
        lookedAt = performance.now();
        const isElsewhere = frame.speed > 1 && frame.track && frame.track !== "Unknown" && frame.track !== track;
        if (hasField && isElsewhere) (to.newSession(), (hasField = false));
        if (key === "track_briefing" && !hasField) to.feeds({ track: frame.track });
      }
      function message(type: string, read: () => unknown) {
        if (type === "overlay_data") hear(read() as Feeds);
        else if (type === "telemetry" && !hasCars && performance.now() - lookedAt >= 1000) drive(read() as TelemetryData);
      }
      to.look(look(document.documentElement.dataset.units));
      let wasOpen = false;
      function open(isOpen: boolean) {
        opened(isOpen);
        if (isOpen && wasOpen) newLook().then(to.look, () => {}); // the next connection asks again
        wasOpen ||= isOpen;
      }
      openStream({ message, open }, key === "penalty_announcement" ? () => 2000 : backOff);
    },
    texts: async () => english,
    briefing: (track) => ask<TrackBriefing>(`/api/track/briefing/${encodeURIComponent(track)}`).catch(() => null),
    async raceControl(since) {
      const [room, vsc] = await Promise.all([pollRoom(since), safetyCarStatus()]);
      return { ...room, vsc };
    },
    keepsLast: true,
    badge,
  };
}
