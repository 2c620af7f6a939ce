import { cleanup, fireEvent, render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { play, type Recording, refused } from "../../../bridge/recorded";
import { settings } from "../../../state/settings.svelte";
import Account from "./Account.svelte";

function open(recording: Recording, edition: typeof settings.edition = "coaching") {
  settings.edition = edition;
  const program = play({
    get_log_folder: "/logs",
    get_cxm_profile_url: "https://service.example/profile",
    is_cxm_linked: true,
    get_driver_info: refused("The server could not be reached"),
    list_support_tickets: [],
    ...recording,
  });
  render(Account);
  return program;
}

test("without a service a stored link can only be removed", async () => {
  const program = open({ get_cxm_profile_url: "" });
  await screen.findByText(/no account service/);
  expect(screen.getAllByRole("button").map((button) => button.textContent)).toEqual(["Unlink"]);
  expect(screen.queryByRole("textbox")).toBeNull();
  expect(program.asked("get_driver_info")).toEqual([]);
});

test("with the service down it is still linked, and rejected keys leave the text in place", async () => {
  open({ upload_log_bundle: refused({ code: "keys_rejected" }) });
  await screen.findByText("The server could not be reached");
  expect(screen.getByText("Your account is linked.")).toBeTruthy();
  const title = screen.getByLabelText<HTMLInputElement>("Title");
  await fireEvent.input(title, { target: { value: "No voice" } });
  await fireEvent.submit(title.form!);
  await screen.findByText(/Enter an email for the reply, or link/);
  expect(title.value).toBe("No voice");

  cleanup(); // the driver looks at another page
  open({});
  expect((await screen.findByLabelText<HTMLInputElement>("Title")).value).toBe("No voice");
});

test("the broadcast edition needs a reply address and lists no reports", async () => {
  const program = open({}, "broadcast");
  await screen.findByLabelText("Email for the reply");
  expect(program.asked("list_support_tickets")).toEqual([]);
});
