// @vitest-environment node
// The stream server's pages as the build packs them, in Chromium, with a server that tells a made-up race.
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { createServer } from "node:http";
import { extname } from "node:path";

import { afterAll, beforeAll, expect, test, vi } from "vitest";

import { samplesIn } from "../src/overlays/samples.ts";
import { servedPages } from "../src/served/pages.ts";
import { expectAsApproved } from "./approved.mjs";
import { openChromium, WebSocket } from "./chromium.mjs";

const texts = JSON.parse(readFileSync(new URL("../../assets/texts/pages/en-us.json", import.meta.url), "utf8"));
const samples = samplesIn((key) => texts[key]);

const markup = "<img src=x onerror=alert(1)>";

function race(count) {
  const { entries: known } = samples.timing_tower;
  const cars = Array.from({ length: count }, (_, id) => ({
    ...known[id % known.length], id, position: id + 1, car_number: String(id + 1), focused: id === 1, delta_to_leader_ms: id * 1840,
    ...(id === 1 && { name: markup }),
  }));
  const [ahead, own, behind] = cars;
  const event = (event_type, time_ms, car) => ({ event_type, time_ms, car_index: car.id, driver_name: car.name, detail: "P3→P2" });
  return {
    ...samples,
    briefing: undefined,
    timing_tower: { ...samples.timing_tower, track_name: "Spa", entries: cars.slice(0, 40), roster: count > 40 ? cars : null },
    track_map: { cars: [...cars.map(({ id }) => ({ ...samples.track_map.cars[12 + ((id * 165) % 500)], id })), ...samples.track_map.cars.slice(12)] },
    broadcast_marquee: { ...samples.broadcast_marquee, entries: cars },
    focus_driver: own,
    battle_box: { focused_driver: own, ahead: { ...samples.battle_box.ahead, ...ahead, gap: 0.8 }, behind: { ...samples.battle_box.behind, ...behind, gap: 2.4 } },
    driver_comparison: { ...samples.driver_comparison, front: own, back: behind },
    pit_tracker: { ...samples.pit_tracker, recent: cars },
    race_events: samples.race_events.map((each) => ({ ...each, driver1: markup })),
    broadcast_events: [event("Overtake", 412_000, own), event("Accident", 305_000, behind), event("LapCompleted", 300_000, ahead)],
    camera_state: {
      is_replay_playing: true, replay_remaining_ms: 9000, camera_control_available: true, focused_car_index: 1,
      active_camera_set: "set1", active_camera: "Cam1", current_hud_page: "Blank", hud_pages: ["Blank", "TV HUD"],
      camera_sets: [{ name: "Drivable", cameras: ["Cockpit", "Chase", "Bonnet"] }, { name: "set1", cameras: ["Cam1", "Cam2"] }],
    },
  };
}

async function serve(cars) {
  const penalty = { id: "1", ts_ms: 1, race_number: "2", label: "DT", label_long: "Drive-through penalty", reason: "Causing a collision", lap: 4, pp: 2 };
  const violations = cars ? [{ car_number: "2", driver_name: markup, speed_over_kmh: 31, time_over_ms: 2400 }] : [];
  const answers = {
    "/api/track/briefing/Spa": () => samples.briefing,
    "/api/race-control/vsc/status": () => ({ status: { speed_limit_kmh: 50, speed_tolerance_kmh: 5, time_tolerance_ms: 1000, violations } }),
    "/api/race-control/poll-penalties?since=0": () => (cars ? { ok: true, server_ts_ms: 3000 } : { ok: true, reason: "sharing_disabled" }),
    "/api/race-control/poll-penalties?since=1000": () => ({ ok: true, server_ts_ms: 3000, penalties: [penalty] }),
  };
  const labels = { ai: "AI commentary", neutral: "Live commentary" };
  const booth = { ai_live: cars > 0, go_live: cars > 0, speak_aloud: true, status: cars ? "speaking" : "idle", labels };
  const said = (speaker, text, created_at_ms) => ({ speaker, text, created_at_ms });
  const lines = cars ? [said("lead", `${markup} gets past Dubois! Up to eighth!`, 1), said("analyst", "That had been coming.", 2)] : [];
  answers["/api/commentary/transcript"] = () => ({ lines });
  answers["/api/commentary/state"] = (request_id = null) => ({ ...booth, request_id });
  // The PIN is known, and what changes only after a while stands still.
  const prelude = `<script>sessionStorage.pin = ""; const every = setInterval; setInterval = (f, ms) => ms < 1e4 ? every(f, ms) : 0;
    const after = setTimeout; setTimeout = (f, ms) => ms < 1e4 ? after(f, ms) : 0; performance.now = () => 0</script>`;
  const file = (path) => readFileSync(new URL(`../dist-served${path}`, import.meta.url));
  const server = createServer(({ url }, answer) => {
    const send = (type, body) => answer.setHeader("Content-Type", type).end(body);
    const [path, request] = url.split("?request_id=");
    if (answers[path]) send("application/json", JSON.stringify(answers[path](request)));
    else if (url.endsWith("/porsche.svg")) send("image/svg+xml", '<svg xmlns="http://www.w3.org/2000/svg"><rect width="80" height="44" fill="gray"/></svg>');
    else if (extname(url)) send(url.endsWith(".css") ? "text/css" : "", file(url));
    else send("text/html", String(file("/page.html")).replace("<body>", `<body>${prelude}`));
  });
  const tick = cars ? [{ type: "telemetry", data: { track: "Spa" } }, { type: "overlay_data", data: race(cars) }] : [];
  const sockets = new WebSocket.Server({ server });
  const ticking = setInterval(() => sockets.clients.forEach((client) => tick.forEach((message) => client.send(JSON.stringify(message)))), 500);
  await once(server.listen(0, "127.0.0.1"), "listening");
  return { origin: `http://127.0.0.1:${server.address().port}`, close: () => (clearInterval(ticking), server.close()) };
}

let browser;
const servers = {};
beforeAll(async () => {
  browser = await openChromium();
  for (const cars of [0, 3, 60]) servers[cars] = await serve(cars);
}, 120_000);
afterAll(async () => (await browser.close(), Object.values(servers).forEach((server) => server.close())), 60_000);

// What a page says once all has arrived
const wordsOf = { commentary: "AI commentary", track_map: "", track_briefing: "Stavelot", weather_conditions: "21°", replay_indicator: "REPLAY", penalty_announcement: "Drive-through" };
const waitingWords = { track_briefing: "Waiting for session…", commentary: "Live commentary" };
const pages = [{ path: "/", title: "Corvex Castora" }, ...servedPages];

test.each(pages.flatMap((page) => [0, 3, 60].map((cars) => [page.path, cars, page])))(
  "%s with %i cars",
  { timeout: 120_000 },
  async (path, cars, { title, size, overlay }) => {
    const page = await browser.open(servers[cars].origin + path, size);
    const name = path.split("/").at(-1) || "list";
    const words = !cars ? (waitingWords[name] ?? title) : name === "list" ? "Connected" : (wordsOf[name] ?? (overlay ? markup : "2 PP"));
    await vi.waitFor(async () => {
      const text = await page.text();
      expect(text).toContain(words);
      if (cars) expect(await page.run(`document.querySelector("${overlay ? ".instrument > *" : "main, section"}") !== null`)).toBe(true);
      if (cars && path.startsWith("/broadcast")) expect(text).toContain(markup);
      await page.run("document.getAnimations().forEach((each) => (each.effect.getTiming().iterations > 1 ? each.cancel() : each.finish()))");
      const picture = await page.picture();
      if (cars !== 3) expectAsApproved(`served-${name}${cars ? "" : "-waiting"}`, picture);
    }, { timeout: 30_000, interval: 200 });
    if (size) expect(await page.scrolls()).toBe(false);
    expect([...page.faults, ...(await page.foreignRequests())]).toEqual([]);
    await page.close();
  },
);

// At its natural height the end of a large field, and the car in the picture with it, would lie below the screen.
test("the leaderboard is as high as its source", { timeout: 60_000 }, async () => {
  const page = await browser.open(`${servers[60].origin}/spectator/timing_tower`, { width: 500, height: 700 });
  const lowest = `Math.max(...Array.from(document.querySelectorAll(".slides"), (row) => row.getBoundingClientRect().bottom))`;
  await vi.waitFor(async () => expect(await page.run(lowest)).toBeGreaterThan(650), { timeout: 30_000, interval: 200 });
  expect(await page.run(lowest)).toBeLessThanOrEqual(700);
  await page.close();
});
