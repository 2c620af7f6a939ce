if (window.shell)
  window.shell.updater = {
    check: () => window.shell.call("updater.check"),
    download: () => window.shell.call("updater.download"),
    install: () => window.shell.call("updater.install"),
    downloadAndInstall: () => window.shell.call("updater.download_and_install"),
  };
