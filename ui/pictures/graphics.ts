import spoken from "../../assets/texts/en-us.json";
import type { GraphicsSettings, HardwareInfo, PerformanceRecommendation, PerformanceSnapshot } from "../src/bridge/contract";
import { type Recording, refused } from "../src/bridge/recorded";
import type { Picture } from "./recordings";

const say = (key: string) => (spoken as unknown as Record<string, string[]>)[key]![0]!.replace("{name}", "DLSS");

const hardware: HardwareInfo = {
  gpu_name: "NVIDIA GeForce RTX 4070",
  gpu_vram_mb: 12282,
  gpu_vendor: "Nvidia",
  cpu_name: "AMD Ryzen 5 3500X 6-Core Processor",
  cpu_cores: 6,
  ram_gb: 12,
  tier: "High",
};

const settings = {
  source_file: "/home/ada/.steam/steam/steamapps/compatdata/805550/pfx/drive_c/users/steamuser/Documents/menuSettings.json",
  ...{ resolution_x: 7680, resolution_y: 1440, fullscreen_mode: "Borderless", is_triple_screen: true, render_scale: 100 },
  ...{ frame_limit: 90, anti_aliasing: "Taa", upscaler: "None", max_visible_cars: 0, motion_blur: false, raw_settings: {} },
  ...{ shadows: "Medium", view_distance: "High", post_process: "High", textures: "Epic", effects: "High" },
  ...{ foliage: "Low", materials: "High", mirror_quality: "Epic" },
} as GraphicsSettings;

const advice = (priority: number, key: string, setting_name: string, from: string, to: string, gain: number) =>
  ({
    priority,
    title: say(`perf.rec.${key}.title`),
    description: say(`perf.rec.${key}.${key === "mirror_quality" ? "desc_triple" : "desc"}`),
    setting_name,
    current_value: from,
    recommended_value: to,
    estimated_fps_gain: gain,
    quality_impact: "Minimal",
  }) as PerformanceRecommendation;

const silence = { telemetry_rate_hz: 0, status: "Stable" } as PerformanceSnapshot;
const analysis = { hardware, settings: null, performance: silence, recommendations: [], issues: [] };
export const plugin = { game: "Le Mans Ultimate", game_path: "/games/Le Mans Ultimate", error: null };

export const graphics: Recording = {
  check_hardware_requirements: { hardware, meets_minimum: true, meets_recommended: true, warnings: [{ component: "RAM" } as never] },
  check_system_requirements: { meets_minimum: true, meets_recommended: false, has_gpu_acceleration: true } as never,
  get_full_performance_analysis: {
    ...analysis,
    settings,
    issues: [
      {
        ...({ id: "no-upscaler-triple", severity: "High", category: "NoUpscaler", track_position: null } as const),
        title: say("perf.iss.no_upscaler.title"),
        description: say("perf.iss.no_upscaler.desc"),
        suggested_fix: say("perf.iss.no_upscaler.fix"),
      },
    ],
    recommendations: [
      advice(1, "enable_upscaler", "dLSSEnable", "Disabled", "DLSS Balanced", 25),
      advice(2, "mirror_quality", "mirrorQualityLevel", "Epic", "Medium", 15),
    ],
  },
  get_performance_snapshot: silence,
  get_performance_problem_sections: [],
  check_lmu_plugin_status: { ...plugin, dll_installed: false, config_valid: false, dll_shipped: false },
};

export const graphicsPictures: Record<string, Picture> = {
  graphics: { path: "/car/graphics" },
  "graphics-not-installed": {
    path: "/car/graphics",
    answers: {
      get_full_performance_analysis: analysis,
      get_graphics_settings: refused("Config not found: ACC menuSettings.json not found"),
      get_performance_snapshot: { ...silence, telemetry_rate_hz: 27.4, packet_jitter_ms: 14.2, missed_packets: 64, total_packets: 8211, status: "MinorDrops" },
      get_performance_problem_sections: [[{ index: 0 }, 41], [{ index: 7 }, 19], [{ index: 3 }, 4]],
    },
  },
};
