// The page that is open: the path of the address. Numbers at its end say what the page shows: /review/lap/12/340
class Place {
  path = $state(location.pathname);
  ids = $derived((this.path.match(/\/\d+/g) ?? []).map((id) => Number(id.slice(1))));
  page = $derived(this.path.replace(/(\/\d+)+$/, ""));

  constructor() {
    addEventListener("popstate", () => (this.path = location.pathname));
    addEventListener("keydown", this.#step);
  }

  // The web view has no keys of its own
  #step(event: KeyboardEvent) {
    const steps = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    if (!steps || !event.altKey || event.ctrlKey || event.shiftKey) return;
    event.preventDefault();
    history.go(steps);
  }

  go(path: string) {
    if (path !== this.path) history.pushState(null, "", path);
    this.path = path;
  }

  // Without a step of its own for Back
  replace(path: string) {
    history.replaceState(null, "", path);
    this.path = path;
  }

  // Links within the program open without loading it anew.
  follow = (event: MouseEvent) => {
    const link = event.target instanceof Element ? event.target.closest("a") : null;
    if (!link || link.target || link.origin !== location.origin) return;
    event.preventDefault();
    this.go(link.pathname);
  };
}
export const place = new Place();
