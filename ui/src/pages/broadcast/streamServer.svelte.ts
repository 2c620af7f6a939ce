import { program } from "../../bridge/program";
import { settings } from "../../state/settings.svelte";

// The server behind the stream's pages, as more than one page shows it.
class StreamServer {
  #changes = $state(0); // who has asked for its status asks again

  async look() {
    void this.#changes;
    const status = await program.get_overlay_server_status();
    // Without the network only this machine's own address answers.
    return { ...status, hosts: status.bind_lan ? (await program.get_network_info()).ipAddresses : ["127.0.0.1"] };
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
