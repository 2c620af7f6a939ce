import { carName } from "../../../parts/figures";

// Before its first start the game has no folders, and the program's words for that are about a home directory.
export const plainly = (refusal: unknown) =>
  /^Could not find (documents directory|ACC liveries folder)/.test(String(refusal)) ? "liveries.no_game" : refusal;

// "#51 Rosso", or the car where a livery has neither
export function title(livery: { raceNumber: number | null; teamName: string | null; carModel: string }) {
  const number = livery.raceNumber === null ? "" : `#${livery.raceNumber} `;
  return number + (livery.teamName || carName(livery.carModel));
}
