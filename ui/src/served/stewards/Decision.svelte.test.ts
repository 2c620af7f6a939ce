import { fireEvent, render, screen } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";

import type { PenaltyEvent } from "../../bridge/contract";
import { Room } from "../room.svelte";
import Decision from "./Decision.svelte";

const answer = (penalties: Partial<PenaltyEvent>[]) => new Response(JSON.stringify({ ok: true, server_ts_ms: 5000, penalties }));
const aCase = { race_number: "8", name: "Anna", reason: "Blocking", lap: 3, pp: 1 };

test("a penalty without an answer is given once, however often it is pressed, and its case closes when the room has it", async () => {
  const sent: PenaltyEvent[] = [];
  let isNetworkBack = false;
  vi.stubGlobal("fetch", async (path: string, { body }: RequestInit) => {
    if (path.includes("publish")) sent.push(JSON.parse(body as string));
    if (!isNetworkBack) throw new TypeError("Failed to fetch");
    return answer([{ ...sent[0], ts_ms: 4000 }]);
  });
  const open = $state(aCase);
  render(Decision, { open, room: new Room(20) });
  for (const button of ["DT", "DT", "+5 s"]) {
    await fireEvent.click(screen.getByText(button));
    await screen.findByText(/^No answer yet/);
  }
  expect(sent.map(({ id }) => id === sent[0]!.id)).toEqual([true, true, false]);
  await fireEvent.click(screen.getByText("DT"));
  await screen.findByText(/^No answer yet/);
  isNetworkBack = true;
  await screen.findByText(/^Given: Drive-through penalty for #8/);
});

test("a penalty can be taken back", async () => {
  const room_log: PenaltyEvent[] = [{ id: "a", ts_ms: 1000, race_number: "8", command: "disqualified", label: "DSQ", label_long: "Disqualified", reason: "Blocking", lap: 3, sector: null, pp: 1 }];
  vi.stubGlobal("fetch", async (path: string, { body }: RequestInit) => {
    if (path.includes("publish")) room_log.push({ ...JSON.parse(body as string), ts_ms: 4000 });
    return answer(room_log);
  });
  render(Decision, { room: new Room(20) });
  await fireEvent.click(await screen.findByText("Withdraw"));
  await screen.findByText(/^Withdrawn: Disqualified for #8/);
  await vi.waitFor(() => expect(screen.queryByText("Withdraw")).toBeNull());
  expect(room_log[1]).toMatchObject({ race_number: "8", label_long: "Withdrawn: Disqualified", pp: null });
});

test("a double tap on Withdraw takes back one penalty, and the next one can be taken back after it", async () => {
  const penalty = { ts_ms: 1000, command: "warning", label: "WARN", label_long: "Warning", reason: "Blocking", lap: 3, sector: null, pp: 1 };
  const room_log: PenaltyEvent[] = ["8", "9"].map((race_number) => ({ ...penalty, id: race_number, race_number }));
  vi.stubGlobal("fetch", async (path: string, { body }: RequestInit) => {
    if (path.includes("publish")) room_log.push({ ...JSON.parse(body as string), ts_ms: 4000 });
    return answer(room_log);
  });
  render(Decision, { room: new Room(20) });
  (await screen.findAllByText("Withdraw"))[0]!.click();
  await vi.waitFor(() => expect(screen.getAllByText("Withdraw").length).toBe(1));
  const next = screen.getByText<HTMLButtonElement>("Withdraw");
  expect(next.disabled).toBe(true);
  await vi.waitFor(() => expect(next.disabled).toBe(false), 3000);
  next.click();
  await vi.waitFor(() => expect(screen.queryByText("Withdraw")).toBeNull());
});

test("who has a case open hears what another steward gives the same car", async () => {
  const given = [{ id: "a", race_number: "8", reason: "", label_long: "Known before" }];
  vi.stubGlobal("fetch", async () => answer(given));
  const room = new Room(20);
  await vi.waitFor(() => expect(room.penalties.length).toBe(1));
  const open = $state(aCase);
  render(Decision, { open, room });
  given.push({ id: "b", race_number: "9", reason: "", label_long: "Another car" }, { id: "c", race_number: "8", reason: "Blocking", label_long: "Warning" });
  expect((await screen.findByText(/^Given just now/)).textContent).toBe("Given just now: Warning, Blocking");
});
