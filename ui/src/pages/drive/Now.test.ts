import { render, screen } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";

import { config, everything, frame } from "../../../pictures/recordings";
import { play, type Recording, refused } from "../../bridge/recorded";
import { connection } from "../../state/connection.svelte";
import { settings } from "../../state/settings.svelte";
import Now from "./Now.svelte";

async function open(recording: Recording) {
  const program = play({ ...everything, ...recording });
  await settings.start();
  await connection.start();
  const { container, unmount } = render(Now);
  return { ...program, unmount, page: () => container.textContent.replace(/\s+/g, " ") };
}

test("without a game the page names the chosen one, and offers the one that runs", async () => {
  const { asked, page } = await open({ get_running_games: ["lmu"], connect_to_game: refused("Failed to connect to lmu: Game not running") });
  expect(screen.getByRole("heading").textContent).toBe("Assetto Corsa Competizione");

  (await screen.findByRole("button", { name: "Switch to Le Mans Ultimate" })).click();
  expect(asked("connect_to_game")).toEqual([{ gameId: "lmu" }]);
  await expect.poll(page).toContain("Waiting for Le Mans Ultimate The game is running."); // in its menus
  expect(page()).not.toContain("not running");
});

test("a game that is not there yet is waited for, without an error", async () => {
  const { asked, page } = await open({ connect_to_game: refused("Failed to connect to f1: Game not running") });
  screen.getByRole("radio", { name: "F1" }).click();
  await expect.poll(() => asked("connect_to_game").length).toBe(1);
  expect(page()).toContain("Waiting for F1 Start the game");
});

test("a game that is silent until it is set up says where, as its menus do", async () => {
  const { page } = await open({
    get_config: { ...config, telemetry: { ...config.telemetry, selected_game: "f1", f1_udp_port: 20999 } },
    get_running_games: ["acc", "f1"], // the first was left open
    is_telemetry_off: true,
  });
  await expect.poll(page).toContain("Settings, Telemetry: UDP on, IP address 127.0.0.1, port 20999");
  expect(page()).toContain("Switch to Assetto Corsa Competizione");
  expect(page()).not.toContain("Assetto Corsa Competizione is running");
});

test.each([
  ["F1 whose telemetry is off again", "f1", false, "UDP on"],
  ["a plug-in that the game doesn't load", "lmu", true, "the game hasn't loaded it"],
])("%s is told once the menus can't be the reason", async (_, selected_game, is_telemetry_off, hint) => {
  vi.useFakeTimers();
  const { page } = await open({
    get_config: { ...config, telemetry: { ...config.telemetry, selected_game } },
    get_running_games: [selected_game],
    is_telemetry_off,
    check_lmu_plugin_status: { dll_installed: true, config_valid: true } as never,
  });
  await vi.advanceTimersByTimeAsync(170_000);
  expect(page()).toContain("The game is running.");
  expect(page()).not.toContain(hint);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(page()).toContain(hint);
  vi.useRealTimers();
});

test.each([[["f1"]], [[]]])("who else receives the data is said in place of a hint that cannot help, with the game here: %s", async (get_running_games) => {
  const { page } = await open({
    get_config: { ...config, telemetry: { ...config.telemetry, selected_game: "f1" } },
    get_running_games, // not one on a console
    is_telemetry_off: true,
    is_telemetry_port_taken: true,
  });
  await expect.poll(page).toContain("Another program is already receiving what F1");
  expect(page()).not.toContain("UDP on");
});

const unknown = { current_lap_time_ms: null, last_lap_time_ms: 0, fuel: null, normalized_position: null } as never;
test.each([
  ["driving", {}, ["Spa-Francorchamps", "1:23.2", "+0.541", "2:18.443", "2:17.902", "3/ 22", "31.2L", "in the zone"], ["Paused"]],
  ["a delta to a lap of another day", { opponents: { ...frame.opponents, player_best_lap_time_ms: null } }, ["+0.541"], []],
  ["paused", { game_session_status: "Paused" as const }, ["Paused", "1:23.2"], ["+0.541", "in the zone"]],
  ["in the menus", { game_session_status: "MenuOrInactive" as const }, ["In the menus"], []],
  ["a share of the tank", { fuel: 0.42, fuel_capacity: 1 }, ["42%"], ["0.4L"]],
  ["what the game does not know", unknown, ["Last lap –", "Fuel –"], ["NaN", "null", "0:00"]],
  ["a name from outside", { track: "<img src=x onerror=alert(1)>" }, ["<img src=x onerror=alert(1)>"], []],
])("%s", async (_, differs, shown, missing) => {
  const { page } = await open({ get_telemetry: { ...frame, ...differs } });
  await expect.poll(page).toContain("Best lap");
  for (const text of shown) expect(page()).toContain(text);
  for (const text of missing) expect(page()).not.toContain(text);
});

test.each([
  ["lapped once", { total_race_laps: 20 }, 8, "Laps left 8", "Time left"],
  ["of unknown length", { total_race_laps: 20 }, null, "Ahead", "left"],
  ["by time", { total_race_laps: null }, 8, "Time left 21min", "Laps left"],
  ["over hours", { total_race_laps: null, time_remaining_ms: 21_840_000 - 500 }, 8, "Time left 6:04h", "min"],
])("what is left of a race: %s", async (_, length, get_laps_to_go, shown, missing) => {
  const session = { ...frame.session, session_type: 10, ...length };
  const { page } = await open({ get_telemetry: { ...frame, lap_number: 12, session }, get_laps_to_go });
  await expect.poll(page).toContain(shown);
  expect(page()).not.toContain(missing);
});

test("a voice without volume and a coach without topics count as turned off", async () => {
  const coaching = { ...config.coaching, levels: { 1: { ...config.coaching.levels[1]!, enabled: false } } };
  const { page } = await open({ get_telemetry: frame, get_config: { ...config, coaching, audio: { ...config.audio, volume: 0 } } });
  await expect.poll(page).toContain("Turned off");
  expect(screen.getAllByRole("link", { name: "Change" }).map((link) => link.getAttribute("href"))).toEqual(["/settings/coaching", "/settings/voice"]);
});

test("without a sound device the voice is silent, until a headset is switched on", async () => {
  vi.useFakeTimers();
  let has_audio_output = false;
  const { page } = await open({ get_telemetry: frame, has_audio_output: () => has_audio_output });
  await vi.advanceTimersByTimeAsync(1000);
  expect(page()).toContain("Voice No sound device was found. Change");
  has_audio_output = true;
  await vi.advanceTimersByTimeAsync(6000);
  expect(page()).not.toContain("No sound device");
  vi.useRealTimers();
});

test("overlays that their key has hidden are switched on from here", async () => {
  let hidden_by_hotkey = true;
  const { page, tell } = await open({
    get_telemetry: frame,
    get_layout_editor_state: () => ({ hidden_by_hotkey }) as never,
    restore_overlay_windows: () => ((hidden_by_hotkey = false), null),
  });
  await expect.poll(page).toContain("Overlays Hidden with your hotkey.");
  screen.getByRole("button", { name: "Turn on" }).click();
  tell("overlay-settings-update", {} as never);
  await expect.poll(page).not.toContain("hotkey");
});

test("the map has the car where it drives, also when the game tells only metres", async () => {
  vi.stubGlobal("ResizeObserver", class { observe() {} unobserve() {} });
  vi.spyOn(Element.prototype, "clientWidth", "get").mockReturnValue(300);
  vi.spyOn(Element.prototype, "clientHeight", "get").mockReturnValue(300);
  const places: (string | null)[] = [];
  for (const place of [{ normalized_position: 0 }, { normalized_position: 0.5 }, { normalized_position: null, distance: 3500 }]) {
    const { unmount } = await open({ get_session_stats: {} as never, get_telemetry: { ...frame, ...place } as never });
    await expect.poll(() => document.querySelector("svg[role=img] circle")).toBeTruthy();
    places.push(document.querySelector("svg[role=img] circle")!.getAttribute("cx"));
    unmount();
  }
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  expect(places[2]).toBe(places[1]);
  expect(places[2]).not.toBe(places[0]);
});
