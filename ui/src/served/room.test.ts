import { expect, test, vi } from "vitest";

import { Room } from "./room.svelte";

test("what was given in one room stays in sight until the next one, and is none of that one's", async () => {
  let answer: object = { ok: true, penalties: [{ id: "a", ts_ms: 1000, race_number: "8" }], server_ts_ms: 5000 };
  vi.stubGlobal("fetch", async () => new Response(JSON.stringify(answer)));
  const room = new Room(1e6);
  const given = async () => (await room.refresh(), room.penalties.map(({ id }) => id));
  expect(await given()).toEqual(["a"]);
  answer = { ok: true, reason: "sharing_disabled", penalties: [], server_ts_ms: 0 };
  expect(await given()).toEqual(["a"]);
  answer = { ok: false, error: "Network error" };
  expect(await given()).toEqual(["a"]);
  answer = { ok: true, reason: null, penalties: [{ id: "b", ts_ms: 9000, race_number: "8" }], server_ts_ms: 9500 };
  expect(await given()).toEqual(["b"]);
});
