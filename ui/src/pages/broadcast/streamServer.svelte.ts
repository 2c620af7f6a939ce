import { createSubscriber } from "svelte/reactivity";

import { program } from "../../bridge/program";
import { every } from "../../state/every";
import { settings } from "../../state/settings.svelte";
import { text } from "../../state/texts.svelte";

// The server behind the stream's pages, as more than one page shows it.
class StreamServer {
  #changes = $state(0); // who has asked for its status asks again
  // The router may give this machine another address on any day, and a port that was taken becomes free.
  #followNetwork = createSubscriber((again) => {
    let before: string | undefined;
    async function look() {
      const { ipAddresses } = await program.get_network_info();
      const now = String([ipAddresses, (await program.get_overlay_server_status()).error]);
      if (before !== undefined && now !== before) again();
      before = now;
    }
    return every(10_000, () => look().catch(() => {}));
  });

  async look() {
    void [this.#changes, settings.config];
    this.#followNetwork();
    const status = await program.get_overlay_server_status();
    const error = status.error === null ? null : text("stream.port_taken", { port: status.port });
    // Without the network only this machine's own address answers.
    return { ...status, error, hosts: status.bind_lan ? (await program.get_network_info()).ipAddresses : ["127.0.0.1"] };
  }

  restart = async () => {
    await program.restart_overlay_server().catch(() => {}); // the status has the reason
    this.#changes++;
  };

  async change(given: Parameters<typeof program.update_overlay_server_settings>[0]) {
    settings.know({ ui: { overlay_server: await program.update_overlay_server_settings(given) } });
    await this.restart();
  }
}
export const streamServer = new StreamServer();
