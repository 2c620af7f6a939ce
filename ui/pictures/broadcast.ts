import type { ApiServer, Config, LanServersStatus, OverlayServerConfig } from "../src/bridge/contract";
import type { Recording } from "../src/bridge/recorded";
import type { Picture } from "./recordings";

const server = {
  enabled: true,
  port: 5175,
  bind_lan: false,
  race_control_pin: "4711",
  race_control_room_id: "",
  race_control_room_token: "",
  race_control_share_to_website: true,
  session_rules: { pit_window_open_seconds: 1200, pit_window_close_seconds: null },
  vsc: { speed_limit_kmh: 50, speed_tolerance_kmh: 5, time_tolerance_ms: 1000 },
} as OverlayServerConfig;

const offered = (type: ApiServer["type"], name: string, more: Partial<ApiServer>): ApiServer =>
  ({ type, name, ip: "203.0.113.7", port: 9600, password: null, sa: null, starts_in_minutes: null, ...more });
const list = {
  account_linked: true,
  last_error: null,
  total_server_count: 3,
  api_servers: [
    offered("competition", "Sunday League, round 4", { ip: null, starts_in_minutes: 35, sa: 70 }),
    offered("practice", "Open practice <b>Spa</b>", { password: "pitlane" }),
  ],
} as LanServersStatus;

const booth = {
  go_live: false,
  status: "idle" as const,
  last_error: null,
  speak_aloud: true,
  voice: "M13",
  analyst_voice: "M2",
  banter: "medium" as const,
  car_naming: "names" as const,
  audio_device: "default",
  model_size: "3B",
};

export const broadcast: Recording = {
  get_commentary_status: booth,
  get_overlay_server_status: { running: true, port: 5175, bind_lan: false, error: null },
  get_network_info: { ipAddresses: ["192.168.1.20", "10.8.0.2"] },
  verify_race_control_session: { status: "valid", valid: true, expires_at_ms: 1773689700000, error: null } as never,
  is_acc_hook_shipped: true,
  get_acc_hook_status: "outdated",
  get_lan_servers_status: list,
  get_custom_servers: [
    { name: "Home", ip: "192.168.1.20", port: 9600, enabled: true },
    { name: "Team server", ip: "203.0.113.9", port: 9231, enabled: false },
  ],
};

export function broadcastPictures(config: Config): Record<string, Picture> {
  const picture = (page: string, answers: Recording = {}, changed: Partial<OverlayServerConfig> = {}): Picture => {
    const ui = { ...config.ui, overlay_server: { ...server, ...changed } };
    const lan_servers = { enabled: true, hide_practice_servers: false } as Config["lan_servers"];
    return { path: `/broadcast/${page}`, answers: { get_app_mode: "broadcast", get_config: { ...config, ui, lan_servers, commentary: booth }, ...answers } };
  };
  const status = { running: false, port: 5175, bind_lan: false, error: null };
  const room = { race_control_room_id: "sunday-league", race_control_room_token: "0123456789abcdef" };
  return {
    stream: picture("stream"),
    "stream-network": picture("stream", { get_overlay_server_status: { ...status, running: true, bind_lan: true } }, { bind_lan: true }),
    "stream-off": picture("stream", { get_overlay_server_status: status }, { enabled: false }),
    "stream-port-taken": picture("stream", {
      get_overlay_server_status: { ...status, error: "Failed to bind to port 5175: Address already in use (is another instance running?)" },
    }),
    commentary: picture("commentary"),
    "commentary-live": picture("commentary", { get_commentary_status: { ...booth, go_live: true, status: "speaking" } }),
    "commentary-no-model": picture("commentary", {
      get_commentary_status: { ...booth, status: "error", last_error: "model_load_failed" },
      get_llm_model_info: { url: "https://huggingface.co/one/two", size_mb: 1925, licence: "Llama 3.2 Community License", licence_url: "https://example.org", installed: false } as never,
    }),
    "race-control": picture("race-control"),
    "race-control-room": picture("race-control", {}, room),
    "race-control-wrong-token": picture("race-control", { verify_race_control_session: { status: "invalid_credentials" } as never }, room),
    "race-control-no-service": picture("race-control", { get_cxm_profile_url: "" }),
    servers: picture("servers"),
    "servers-failed": picture("servers", { get_lan_servers_status: { ...list, last_error: "API returned HTTP 503: " } }),
    "servers-nothing": picture("servers", {
      is_acc_hook_shipped: false,
      get_acc_hook_status: "not_installed",
      get_lan_servers_status: { ...list, account_linked: false },
      get_custom_servers: [],
    }),
  };
}
