import type { TimingTowerData, TimingTowerEntry as Car } from "../bridge/contract";
import { signed } from "./kit";

// All of them: `entries` ends at 40.
export const carsOf = (tower?: TimingTowerData | null) => tower?.roster ?? tower?.entries ?? [];

// Where nothing else is told, it is one.
export const isRace = ({ session_type }: { session_type?: number | null }) => (session_type ?? 10) >= 10;

export const isToBegin = (tower?: TimingTowerData | null) => {
  const [race, running] = [10, 5];
  return tower?.session_type === race && (tower.session_phase ?? running) < running;
};

// Where a game tells no numbers, or gives one to several cars, the stewards send the driver's name instead.
export const raceNumberOf = ({ car_number, name }: Pick<Car, "car_number" | "name">, cars: Car[]) =>
  car_number && cars.filter((car) => car.car_number === car_number).length < 2 ? car_number : name;
export const carsWith = (race_number: string, cars: Car[]) =>
  cars.filter((car) => race_number && (car.car_number === race_number || car.name === race_number));
export function onlyCarWith(race_number: string, cars: Car[]) {
  const [car, ...others] = carsWith(race_number, cars);
  return others.length ? undefined : car;
}
export const isNumber = (race_number: string) => /^\d+\D?$/.test(race_number);
export const written = (race_number: string) => (isNumber(race_number) ? `#${race_number}` : race_number);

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

// Best laps differ by thousandths.
export const gapText = (ms: number | null | undefined, ofRace: boolean) =>
  ms == null ? "" : signed(ms / 1000, ofRace || Math.abs(ms) >= 10_000 ? 1 : 3);

// A colour's token for each class; none while all cars are of one. Often nothing else tells them apart, so the first ones
// are no red and green.
export function classTokens(cars: Car[]) {
  const classes = [...new Set(cars.map((car) => car.car_class))].sort();
  const tokens = ["loss", "cold", "ink", "warning", "best"];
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
