import "uplot/dist/uPlot.min.css";

// uPlot formats a number while it loads, and throws when the system's language is "C".
export async function loadPlot() {
  try {
    new Intl.NumberFormat(navigator.language);
  } catch {
    Object.defineProperty(navigator, "language", { value: "en-US", configurable: true });
  }
  return (await import("uplot")).default;
}
