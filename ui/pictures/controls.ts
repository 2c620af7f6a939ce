// A rig: its buttons, pedals and shakers.
import type { Answer } from "../src/bridge/program";
import type { Recording } from "../src/bridge/recorded";

const actions = ["PushToTalk", "ToggleCoaching", "ToggleRaceEngineer", "RequestRaceUpdate", "ToggleOverlays", "PositionOverlays", "TogglePositioningMode"] as const;
const word = (action: string) => action.replace(/\B[A-Z]/g, "_$&").toLowerCase();
const seatEffects = { g_force: 1.4, curb_rumble: 2, road_texture: 1, collision: 2, engine_rpm: 0.8 };

export const noRig: Recording = {
  get_available_actions: actions.map((action) => ({
    action, display_name: `btnaction.${word(action)}.name`, description: `btnaction.${word(action)}.desc`,
  })),
  get_action_bindings: [],
  get_overlay_hotkeys: [],
  get_controller_names: [],
  get_pedal_axes: [],
  get_brake_devices: [],
  get_brake_best_scores: [],
  get_haptic_output_devices: [{ name: "Headset", is_default: true }, { name: "USB Audio Device", is_default: false }],
  get_haptic_profile: ({ outputType }) =>
    Object.entries(outputType === "seat" ? seatEffects : { abs_pulse: 2, wheel_lock: 2 }).map(([effect, default_intensity]) => ({
      effect, default_intensity, max_intensity: 2, always_on: false,
    })) as Answer<"get_haptic_profile">,
};

const axes = ["axis0", "axis1", "axis2"];
export const rig = {
  get_action_bindings: [
    { action: "PushToTalk", button: { Gamepad: { device_id: 7, button_id: 3 } } },
    { action: "ToggleCoaching", button: { Keyboard: { key_code: 120, key_name: "F9" } } },
    { action: "RequestRaceUpdate", button: { Gamepad: { device_id: 7, button_id: 256 } } },
    { action: "ToggleOverlays", button: { Gamepad: { device_id: 8, button_id: 3 } } },
    { action: "PositionOverlays", button: { Keyboard: { key_code: 162, key_name: "ControlLeft" } } },
  ],
  get_overlay_hotkeys: [{ overlay_name: "delta", button: { Keyboard: { key_code: 124, key_name: "Unknown" } } }],
  get_controller_names: [{ device_id: 7, name: "FANATEC Podium Wheel Base DD1" }, { device_id: 8, name: "Button Box" }],
  get_pedal_axes: axes.map((axis_type) => ({ device_id: 0, device_type: "raw_controller", axis_type, raw: 1 })),
  get_brake_devices: [
    { device_id: 0, name: "Load Cell Pedals", has_brake_axis: true, has_clutch_axis: true, available_axes: axes,
      device_type: "raw_controller", vendor_id: null, product_id: null },
  ],
  configure_brake_input: null,
  get_pedal_input: ({ pedal }) => (pedal === "brake" ? 0.62 : 0),
  get_brake_best_scores: [{ exercise_type: "corner_trail_brake", difficulty: "intermediate", best_score: 75, attempt_count: 2 }],
} satisfies Recording;

const pedal = (axis: string) => JSON.stringify({ device: "Load Cell Pedals", twin: 0, axis, inverted: true, travel: [0.1, 0.9] });
export const pedalsSetUp = { "pedal.brake": pedal("axis1"), "pedal.throttle": pedal("axis0") };

const shaker = { label: "", channel: "both", intensity: 0.7, enabled: true, effect_overrides: {} };
export const shakers = {
  enabled: true,
  global_intensity: 0.7,
  outputs: [
    { ...shaker, id: "1", output_type: "seat", device_name: "USB Audio Device", effect_overrides: { engine_rpm: 0.3 } },
    { ...shaker, id: "2", output_type: "brake", device_name: "Pedal amplifier", channel: "left" },
  ],
};
