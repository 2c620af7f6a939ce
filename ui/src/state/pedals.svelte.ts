import type { PedalType } from "../bridge/contract";
import { type Answer, program } from "../bridge/program";
import { every } from "./every";

export type Device = Answer<"get_brake_devices">[number];
export type Axes = Answer<"get_pedal_axes">;

// The program forgets the pedals when it ends, and numbers the devices anew, so they are kept here by name.
export interface PedalSetup {
  device: string;
  twin: number; // which of the devices with that name
  axis: string;
  inverted: boolean;
  travel: [number, number];
}

type Place = Pick<Device, "device_id" | "device_type">;
export const isOn = (device: Place, axis: Place) => device.device_id === axis.device_id && device.device_type === axis.device_type;

// The axis that has moved furthest, once that is more than a trembling wheel would. Until a device moves for the first time,
// Windows has all its axes in the middle: where they rest is what it tells first.
export function pressedAxis(before: Axes, now: Axes) {
  const same = (a: Axes[number], b: Axes[number]) =>
    a.device_type === b.device_type && a.device_id === b.device_id && a.axis_type === b.axis_type;
  return now
    .map((axis) => {
      const rest = before.find((old) => same(old, axis));
      if (rest && Math.abs(rest.raw - 0.5) < 0.001) rest.raw = axis.raw;
      return { ...axis, moved: axis.raw - (rest ?? axis).raw };
    })
    .filter(({ moved }) => Math.abs(moved) > 0.2)
    .sort((a, b) => Math.abs(b.moved) - Math.abs(a.moved))[0];
}

function stored(key: string): PedalSetup | undefined {
  try {
    const setup = JSON.parse(localStorage.getItem(key) ?? "null") as PedalSetup | null;
    return setup && Array.isArray(setup.travel) ? setup : undefined;
  } catch {
    return undefined;
  }
}

export class Pedal {
  setup = $state.raw<PedalSetup>();
  position = $state<number | null>(null); // at the last look; null: it is not there

  constructor(readonly pedal: PedalType) {}

  get device() {
    return pedals.devices?.find((each) => each.name === this.setup?.device && pedals.twin(each) === this.setup.twin);
  }

  // An old calibration would not fit another axis.
  choose(device: Device, axis: string, inverted: boolean) {
    const same = this.device === device && this.setup!.axis === axis;
    return this.change({ device: device.name, twin: pedals.twin(device), axis, inverted, travel: same ? this.setup!.travel : [0, 1] });
  }

  async change(changes: Partial<PedalSetup>) {
    localStorage.setItem(`pedal.${this.pedal}`, JSON.stringify({ ...this.setup, ...changes }));
    await this.configure();
  }

  async configure() {
    this.setup = stored(`pedal.${this.pedal}`);
    const { pedal, setup, device } = this;
    if (!setup || !device) return;
    const [calibratedMin, calibratedMax] = setup.travel;
    const axis = { deviceId: device.device_id, deviceType: device.device_type, axisType: setup.axis };
    await program.configure_brake_input({ pedal, ...axis, inverted: setup.inverted, calibratedMin, calibratedMax });
  }

  async look() {
    return (this.position = this.device ? await program.get_pedal_input({ pedal: this.pedal }) : null);
  }
}

class Pedals {
  devices = $state.raw<Device[]>(); // that are plugged in
  #seen: Device[] = []; // the program keeps the place of one that is unplugged
  brake = new Pedal("brake");
  throttle = new Pedal("throttle");

  // Which of the devices with its name. The first stays the first while it is unplugged, or the other would take over its pedal.
  twin = (device: Device) => this.#seen.filter(({ name }) => name === device.name).findIndex((each) => isOn(each, device));

  // For a page that needs them: follows what is plugged in, and tells the program the pedals. Answers the
  // function that stops it.
  watch() {
    let known: string | undefined;
    const places = (all: Place[]) => [...new Set(all.map(({ device_type, device_id }) => `${device_type}${device_id}`))].join();
    return every(1000, async () => {
      if (places(await program.get_pedal_axes()) === known) return;
      const devices = await program.get_brake_devices();
      known = places(devices); // not of the axes: one may have come or gone since
      const unplugged = this.#seen.filter((device) => !devices.some((each) => isOn(each, device)));
      this.#seen = [...unplugged, ...devices].sort((a, b) => a.device_type.localeCompare(b.device_type) || a.device_id - b.device_id);
      this.devices = devices;
      await Promise.allSettled([this.brake.configure(), this.throttle.configure()]);
    });
  }
}
export const pedals = new Pedals();
