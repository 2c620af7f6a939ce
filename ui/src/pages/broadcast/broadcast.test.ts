import { fireEvent, render, screen } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";

import { pictures, recording } from "../../../pictures/recordings";
import { play, type Recording, refused, silent } from "../../bridge/recorded";
import { settings } from "../../state/settings.svelte";
import RaceControl from "./RaceControl.svelte";
import ServerList from "./ServerList.svelte";
import Stream from "./Stream.svelte";

async function start(picture: string, answers: Recording = {}) {
  const program = play({ ...recording(pictures[picture]!), ...answers });
  await settings.start();
  return program;
}
const patiently = { timeout: 20_000 };
const click = async (name: string, role = "button") => fireEvent.click(await screen.findByRole(role, { name }, patiently));
const sees = (words: string | RegExp) => screen.findByText(words, {}, patiently);
vi.setConfig({ testTimeout: 60_000 });

test("the addresses are those of the network only once other machines may connect", async () => {
  let bind_lan = false;
  await start("stream", {
    update_overlay_server_settings: ({ bindLan }) => ({ ...settings.config.ui.overlay_server, bind_lan: bindLan! }),
    restart_overlay_server: () => ((bind_lan = true), null),
    get_overlay_server_status: () => ({ running: true, port: 5175, bind_lan, error: null }),
  });
  render(Stream);
  await sees("http://127.0.0.1:5175/spectator/timing_tower");
  await click("Other machines may connect", "switch");
  await sees("http://192.168.1.20:5175/spectator/timing_tower");
});

test("a page that is left open shows the address that the network gives this machine today", async () => {
  let ipAddresses = ["192.168.1.20"];
  await start("stream-network", { get_network_info: () => ({ ipAddresses }) });
  vi.useFakeTimers({ shouldAdvanceTime: true });
  render(Stream);
  await sees("http://192.168.1.20:5175/spectator/timing_tower");
  ipAddresses = ["192.168.1.31"];
  await vi.advanceTimersByTimeAsync(11_000);
  await sees("http://192.168.1.31:5175/spectator/timing_tower");
  vi.useRealTimers();
});

test("a port that another program has taken is named until it is free", async () => {
  let error: string | null = "Failed to bind to port 5175: Address already in use (is another instance running?)";
  await start("stream", { get_overlay_server_status: () => ({ running: !error, port: 5175, bind_lan: false, error }) });
  vi.useFakeTimers({ shouldAdvanceTime: true });
  render(Stream);
  await sees(/Port 5175 is taken by another program/);
  error = null;
  await vi.advanceTimersByTimeAsync(11_000);
  await sees("The server is running.");
  vi.useRealTimers();
});

test("a room is stored with one update, and cleared after its end; a PIN must fit a header", async () => {
  const program = await start("race-control", { claim_race_control_session: 77, end_race_control_session: null });
  render(RaceControl);
  await fireEvent.change(screen.getByLabelText("PIN"), { target: { value: "Bär" } });
  await sees(/Use only A to Z/);
  await fireEvent.input(await screen.findByLabelText("Name of the room", {}, patiently), { target: { value: "sunday " } });
  await click("Open a room");
  await sees(/The room is open until/);
  await click("End the room");
  await click("End the room");
  await sees("Name of the room");

  const [{ token } = { token: "" }] = program.asked("claim_race_control_session");
  expect(token).toMatch(/^[0-9a-f]{32}$/);
  expect(program.asked("update_config").map(({ updates }) => Object.values((updates as any).ui.overlay_server))).toEqual([["sunday", token, 77, true], ["", "", 0]]);
});

test("a refresh that failed does not look fine, and a refused server says why", async () => {
  let last_error: string | null = null;
  const status = recording(pictures.servers!).get_lan_servers_status as object;
  await start("servers", {
    refresh_lan_servers: () => ((last_error = "API error: closed"), 3),
    get_lan_servers_status: () => ({ ...status, last_error }) as never,
    add_custom_server: refused("server.duplicate"),
  });
  const { container } = render(ServerList);
  await click("Refresh");
  await sees("API error: closed");
  await fireEvent.submit(container.querySelector("form")!);
  await sees(/already in the list/);
  expect(container.innerHTML).not.toContain("pitlane");
});

test("a list that is switched on is fetched at once", async () => {
  const program = await start("servers", { refresh_lan_servers: silent });
  render(ServerList);
  await click("Show these servers in the game", "switch");
  expect(program.asked("refresh_lan_servers")).toEqual([]);
  await click("Show these servers in the game", "switch");
  await vi.waitFor(() => expect(program.asked("refresh_lan_servers")).toHaveLength(1));
  await sees("Loading");
});
