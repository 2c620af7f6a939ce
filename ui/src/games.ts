import { games, liveTires, mapZ, sessionKinds } from "./bridge/names";

export { games, liveTires, sessionKinds };

export const gameName = (id: string): string => games[id] ?? id;

export const zPointsUp = (id: string | null) => mapZ[id ?? ""] !== "down";
