import { type Answer, listen, program } from "../bridge/program";

// The overlays' layout that is being edited, for a component's start. The program tells of every change.
export function followLayout() {
  const layout = new Layout();
  $effect(() => {
    const listening = listen("overlay-settings-update", layout.ask);
    void listening.then(layout.ask);
    return () => void listening.then((stop) => stop());
  });
  return layout;
}

export class Layout {
  now = $state.raw<Answer<"get_layout_editor_state">>();
  refusal = $state<unknown>();

  ask = () => program.get_layout_editor_state().then((now) => void (this.now = now), (refusal) => void (this.refusal = refusal));

  again = () => this.change(Promise.resolve());

  async change(command: Promise<unknown>) {
    this.refusal = await command.then(() => undefined, (refusal) => refusal);
    await this.ask();
  }
}
