import { cleanup, fireEvent, render, screen } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";

import { linked } from "../../../pictures/liveries";
import { everything } from "../../../pictures/recordings";
import { play, type Recording, refused, silent } from "../../bridge/recorded";
import Liveries from "./Liveries.svelte";

vi.stubGlobal("ResizeObserver", class { observe() {} unobserve() {} }); // nothing has a size here

const keys = { key1: "CXL-ABCDEF", key2: "VAL-234567" };
const page = () => document.body.textContent.replace(/\s+/g, " ");
const press = async (name: string) => fireEvent.click(await screen.findByRole("button", { name }, { timeout: 10_000 }));

function open(recording: Recording) {
  const program = play({ ...everything, ...recording });
  render(Liveries);
  return program;
}

test("without the game and without a link, it says what to do", async () => {
  const program = open({ scan_acc_liveries: refused("Could not find documents directory - ensure your system has a home") });
  await expect.poll(page).toMatch(/Start Assetto Corsa Competizione once.*Link your account/);
  expect(program.asked("get_cxm_communities")).toEqual([]);
});

test("where nobody takes liveries, none is said to be ready for it", async () => {
  open({ get_cxm_profile_url: "" });
  await expect.poll(page).toMatch(/Night.*cannot be shared/);
  expect(page()).not.toContain("Can be sent");
});

test("a livery is sent only where that is allowed, and only when it is meant", async () => {
  const program = open({ ...linked, upload_livery_to_community: {} as never });
  await press("Send");
  expect(screen.getByRole("combobox").textContent).toBe("Sunday Endurance");
  await press("Not now");
  await fireEvent.input(screen.getByLabelText("Number"), { target: { value: "0" } });
  await press("Send");
  expect(program.asked("upload_livery_to_community")).toEqual([]);
  await press("Yes, send it");
  await expect.poll(() => program.asked("get_my_livery_submissions").length).toBe(2);
  expect(program.asked("upload_livery_to_community")).toEqual([
    { ...keys, communityId: "c1", carModel: "bmw_m4_gt3", liveryPath: "/Liveries/Night", teamName: null, raceNumber: 0 },
  ]);
  expect(document.body.innerHTML).not.toMatch(/CXL-|http:\/\//);
});

test("a sync still runs when the page is opened again", async () => {
  open({ ...linked, sync_all_communities: silent });
  await press("Sync all");
  cleanup();
  open(linked);
  await expect.poll(page).toContain("Syncing.");
  expect(screen.getByRole<HTMLButtonElement>("button", { name: "Sync all" }).disabled).toBe(true);
});
