// What more than one overlay reads from the same feed, and has to read alike.
import type { PitStrategyData, SetupRecommendationData, SpeedometerData, WeatherData } from "../bridge/contract";
import type { Kit } from "./kit";

export const shiftPoint = (car: SpeedometerData) => car.shift_rpm || car.max_rpms * 0.97 || Infinity;

export const byPriority = (changes: SetupRecommendationData[]) => [...changes].sort((a, b) => a.priority - b.priority);

// Cars differ in their lock: the line is scaled to the most in sight.
export const steeringSeries = (values: number[], colour: string) =>
  ({ values, colour, base: 0.5, reach: 0.5 / Math.max(90, ...values.map(Math.abs)) });

export const rainNow = (weather: WeatherData) => weather.rain_intensity ?? Math.ceil((weather.rain_level ?? 0) * 5);

export const forecast = (weather: WeatherData) =>
  [rainNow(weather), weather.rain_in_10min, weather.rain_in_30min]
    .flatMap((rain, index) => (rain == null ? [] : [{ minutes: [0, 10, 30][index]!, rain }]));

export function pitOrder(plan: PitStrategyData, kit: Kit) {
  const [noStop, noPlan] = [0, 2];
  if (plan.stop_kind === noPlan) return null;
  if (plan.stop_kind === noStop) return { words: kit.say("fuel_to_end"), colour: "var(--gain)" };
  const token = { marginal: "warning", critical: "loss", impossible: "loss" }[plan.feasibility] ?? "ink";
  // A shortfall that is too small for the coach to speak of is saved too.
  const saves = !plan.splash && plan.feasibility !== "impossible" && (token !== "ink" || plan.save_per_lap <= 0.3);
  const words = saves && !plan.stops_missing
    ? kit.say("save", { fuel: kit.fuel(plan.save_per_lap, 2) })
    : plan.litres_to_add > 0
      ? kit.say("box", { lap: plan.stop_lap, fuel: kit.fuelToAdd(plan.litres_to_add) })
      : kit.say("box_only", { lap: plan.stop_lap });
  return { words, colour: `var(--${token})` };
}
