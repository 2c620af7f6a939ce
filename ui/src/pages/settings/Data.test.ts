import { render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { config, everything } from "../../../pictures/recordings";
import { play } from "../../bridge/recorded";
import { settings } from "../../state/settings.svelte";
import Data from "./Data.svelte";

test("without a storage limit, how many sessions are kept still holds for the clean-up by age", async () => {
  play({ ...everything, get_config: { ...config, database: { ...config.database, telemetry_size_cap_enabled: false } } });
  await settings.start();
  render(Data);
  const isOff = (label: string) => screen.getByLabelText(label).closest("[inert], fieldset:disabled") !== null;
  expect(["Always keep the last", "Always keep the best laps"].map(isOff)).toEqual([false, true]);
});
