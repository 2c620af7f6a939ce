if (window.shell)
  window.shell.process = {
    exit: () => window.shell.call("process.exit"),
    restart: () => window.shell.call("process.restart"),
  };
