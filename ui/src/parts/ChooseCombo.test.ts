import { render, screen } from "@testing-library/svelte";
import { createRawSnippet } from "svelte";
import { afterEach, expect, test } from "vitest";

import { everything } from "../../pictures/recordings";
import { play } from "../bridge/recorded";
import { settings } from "../state/settings.svelte";
import { place } from "../state/place.svelte";
import ChooseCombo from "./ChooseCombo.svelte";

afterEach(() => place.replace("/"));

test("a car and track that were chosen stay chosen, also once they and others were driven since", async () => {
  const driven = (session_id: number, track_name: string) => ({ session_id, track_name, car_name: "", game: "acc", best_lap_time: 100 });
  play({ ...everything, get_sessions_with_tips: [driven(9, "monza"), driven(8, "spa"), driven(7, "spa")] as never });
  await settings.start();
  place.replace("/review/progress/7");
  const children = createRawSnippet(() => ({ render: () => "<p></p>" }));
  render(ChooseCombo, { title: "page.progress", nothing: "progress.nothing", children });
  expect(((await screen.findByRole("combobox")) as HTMLSelectElement).value).toBe("8");
});

test("one car in several liveries is one choice", async () => {
  const driven = (session_id: number, car_name: string) => ({ session_id, track_name: "spa", car_name, car_model: "Porsche_963", game: "lmu", best_lap_time: 100 });
  play({ ...everything, get_lmu_car_name: "Porsche 963", get_sessions_with_tips: [driven(9, "Penske #7:WEC"), driven(8, "Penske #6:WEC")] as never });
  await settings.start();
  place.replace("/review/progress/8");
  const children = createRawSnippet(() => ({ render: () => "<p></p>" }));
  render(ChooseCombo, { title: "page.progress", nothing: "progress.nothing", children });
  expect((await screen.findAllByRole<HTMLOptionElement>("option")).map((option) => option.value)).toEqual(["9"]);
});
