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

// As the coach says it: to save, or to stop, never both.
export function pitOrder(plan: PitStrategyData, kit: Kit) {
  const [noStop, noPlan] = [0, 2];
  if (plan.stop_kind === noPlan) return null;
  if (plan.stop_kind === noStop) {
    if (!plan.asks_to_save) return { words: kit.say("fuel_to_end"), colour: "var(--gain)" };
    const isCritical = plan.feasibility === "critical" || plan.feasibility === "impossible";
    return { words: kit.say("save", { fuel: kit.fuelToSave(plan.save_per_lap) }), colour: `var(--${isCritical ? "loss" : "warning"})` };
  }
  // What is short without the stop is no alarm once the plan has it.
  const { stop_lap: lap, energy_to_set: energy, litres_to_add: litres } = plan;
  const words = energy != null ? kit.say("box_energy", { lap, percent: Math.ceil(energy * 100) })
    : litres > 0 ? kit.say("box", { lap, fuel: kit.fuelToAdd(litres) })
    : kit.say("box_only", { lap });
  return { words, colour: "var(--ink)" };
}
