if (window.shell)
  window.shell.deepLink = {
    // The links that the program was opened with, or null
    current: () => window.shell.call("deep_link.current"),
    // Links that are opened while it runs
    onOpen: (listener) => window.shell.app.listen("links-opened", listener),
  };
