import type { TimingTowerData, TimingTowerEntry as Car } from "../bridge/contract";

// All of them: `entries` ends at 40.
export const carsOf = (tower?: TimingTowerData | null) => tower?.roster ?? tower?.entries ?? [];

export const isToBegin = (tower?: TimingTowerData | null) => {
  const [race, running] = [10, 5];
  return tower?.session_type === race && (tower.session_phase ?? running) < running;
};

// Some games tell no numbers, or give one to several cars: then nobody knows whom it is about.
export const carsWith = (number: string | null, cars: Car[]) => cars.filter((car) => number && car.car_number === number);

// Some games tell only the driver's own place: that is no list.
export const listed = <Row extends { name: string }>(cars: Row[]) => (cars.some((car) => car.name) ? cars : []);

// The top three always, and the cars round the focused one.
export function rowsThatFit(cars: Car[], room: number): Car[] {
  const focused = cars.findIndex((car) => car.focused);
  if (focused < room) return cars.slice(0, room);
  const rest = Math.max(room - 3, 1);
  const from = Math.min(focused - Math.floor(rest / 2), cars.length - rest);
  return [...cars.slice(0, room - rest), ...cars.slice(from, from + rest)];
}

// A colour's token for each class; none while all cars are of one.
export function classTokens(cars: Car[]) {
  const classes = [...new Set(cars.map((car) => car.car_class))].sort();
  const tokens = ["loss", "cold", "gain", "warning", "best"];
  return (car: Car) => (classes.length > 1 ? tokens[classes.indexOf(car.car_class) % tokens.length] : undefined);
}

export function classColours(cars: Car[]) {
  const token = classTokens(cars);
  return (car: Car) => token(car) && `var(--${token(car)})`;
}

// "dry_compound" -> "D"
export const tyreLetter = (compound: string) => [...compound][0]!.toUpperCase();

// "astonmartin" -> "Aston Martin": the makers come by the names of their badges.
const makers: Record<string, string> = { astonmartin: "Aston Martin", bmw: "BMW", ktm: "KTM", mclaren: "McLaren" };
export const makerName = (maker?: string | null) => maker && (makers[maker] ?? maker[0]!.toUpperCase() + maker.slice(1));
