import { render, screen } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";

import { everything } from "../../../pictures/recordings";
import { play } from "../../bridge/recorded";
import { place } from "../../state/place.svelte";
import { settings } from "../../state/settings.svelte";
import Sessions from "./Sessions.svelte";

vi.stubGlobal("ResizeObserver", class { observe() {} unobserve() {} }); // nothing has a size here
vi.mock("../../parts/chart/uplot", () => ({ loadPlot: () => new Promise(() => {}) })); // nor is anything drawn

test("who comes back from a lap goes on where he was, another session begins at its top", async () => {
  play(everything);
  await settings.start();
  const top = async () => {
    await screen.findByText("Laps", { selector: "h2" });
    return document.querySelector(".review")!.scrollTop;
  };
  const first = render(Sessions);
  expect(await top()).toBe(0);
  const review = document.querySelector(".review")!;
  review.scrollTop = 700;
  review.dispatchEvent(new Event("scroll"));
  first.unmount();
  const second = render(Sessions);
  expect(await top()).toBe(700);
  second.unmount();
  const sessions = everything.get_sessions_with_tips as { session_id: number }[];
  place.replace(`/review/sessions/${sessions[1]!.session_id}`);
  render(Sessions);
  expect(await top()).toBe(0);
});
