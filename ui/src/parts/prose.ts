// What the coach says, as it is read: he speaks figures with a dot in every language, "0.6 Sekunden", and the pages beside
// it write "0,6". Lap times keep theirs.
export function prose(words: string, language: string): string {
  words = words.replace(/ (?=[:;!?»])/g, "\u00a0"); // French: "Malmedy :" stays on one line
  const comma = new Intl.NumberFormat(language, { minimumFractionDigits: 1 }).format(0)[1]!;
  return comma === "." ? words : words.replace(/(?<![\d:.])(\d+)\.(?=\d+(?![\d:]|\.\d))/g, `$1${comma}`);
}
