import { program } from "./program";

// A page's own faults go into the program's log: their kind and place, never their words, which may hold what other
// people call themselves.
export function reportFaults() {
  const tell = (fault: unknown) => {
    const { name, stack } = fault instanceof Error ? fault : { name: "a refusal that no page shows", stack: "" };
    const place = stack?.match(/[^\s(@]+:\d+:\d+/g)?.slice(0, 5).join(" < ") ?? "";
    void program.frontend_log({ message: `${name} ${place}` }).catch(() => {});
  };
  addEventListener("error", (event) => tell(event.error));
  addEventListener("unhandledrejection", (event) => tell(event.reason));
}
