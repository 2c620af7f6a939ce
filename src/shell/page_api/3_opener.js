if (window.shell) {
  window.shell.opener = {
    openUrl: (url) => window.shell.call("opener.open_url", url),
    reveal: (path) => window.shell.call("opener.reveal", path),
  };
  // A link that asks for a window of its own opens in the user's browser.
  window.addEventListener("click", (event) => {
    const link = event.composedPath().find((element) => element instanceof HTMLAnchorElement);
    if (event.defaultPrevented || event.button !== 0 || event.altKey || event.metaKey || !link?.href) return;
    if (link.target !== "_blank" && !event.ctrlKey && !event.shiftKey) return;
    if (!["http:", "https:", "mailto:", "tel:"].includes(link.protocol)) return;
    event.preventDefault();
    window.shell.opener.openUrl(link.href).catch(() => {}); // refused in overlay windows
  });
}
