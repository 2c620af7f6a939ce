import { mapZ } from "./bridge/names";

// The simulators that the program reads, by the id under which it keeps them.
export const games = {
  acc: "Assetto Corsa Competizione",
  ac: "Assetto Corsa",
  ac_evo: "Assetto Corsa EVO",
  raceroom: "RaceRoom Racing Experience",
  lmu: "Le Mans Ultimate",
  iracing: "iRacing",
  f1: "F1",
  ams2: "Automobilista 2",
  forza: "Forza Durevarudu",
} as const;

export const gameName = (id: string): string => games[id as keyof typeof games] ?? id;

export const zPointsUp = (id: string | null) => mapZ[id ?? ""] !== "down";
