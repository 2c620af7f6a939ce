// The page that is open: the path of the address.
class Place {
  path = $state(location.pathname);

  constructor() {
    addEventListener("popstate", () => (this.path = location.pathname));
  }

  go(path: string) {
    if (path !== this.path) history.pushState(null, "", path);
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
