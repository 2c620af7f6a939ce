// What a page finds as `shell`. The program calls this function before any script of the page, with a token that
// only our own pages get to see: every message must bring it. Of the web view it is told
//   post(message)   sends a message, and promises the program's answer as text
//   clear           whether a page can be see-through by itself
(token, label, webView) => {
  const post = async (kind, name, values) => {
    const message = [token, kind, name, JSON.stringify(values ?? {})];
    const answer = JSON.parse(await webView.post(message));
    if ("error" in answer) throw answer.error;
    return answer.ok;
  };
  let transport = post;
  // An operation of the shell itself: call("windows.set_position", 1870, 0)
  const call = (operation, ...values) => transport("operation", operation, values);

  // area("windows", "scale_factor title") = { scaleFactor: () => …, title: () => … }
  const area = (name, operations) =>
    Object.fromEntries(
      operations.split(/\s+/).map((operation) => [
        operation.replace(/_(.)/g, (_, letter) => letter.toUpperCase()),
        (...values) => call(`${name}.${operation}`, ...values),
      ]),
    );

  const heard = new Map(); // event: { listeners, ready }
  let receiving = false;
  const receive = async () => {
    receiving = true;
    while (heard.size)
      for (const [event, payload] of await call("events.next"))
        for (const listener of [...(heard.get(event)?.listeners ?? [])]) {
          try {
            listener(payload);
          } catch (error) {
            reportError(error); // one listener's fault is not the others'
          }
        }
    receiving = false;
  };
  // Whatever is sent after this promise is kept will arrive. It answers the function that stops listening.
  const listen = (name) => async (event, listener) => {
    if (!heard.has(event)) heard.set(event, { listeners: new Set(), ready: call(`${name}.listen`, event) });
    const { listeners, ready } = heard.get(event);
    listeners.add(listener);
    await ready;
    if (!receiving) receive();
    return () => {
      if (!listeners.delete(listener) || listeners.size) return;
      heard.delete(event);
      call(`${name}.unlisten`, event);
    };
  };

  // A file that is dropped where nobody wants it must not take the page's place.
  for (const event of ["dragover", "drop"]) window.addEventListener(event, (drag) => drag.preventDefault());

  const toBase64 = (bytes) => btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(""));
  const fromBase64 = (text) => Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0));

  window.shell = {
    label,
    isClear: webView.clear,
    call,
    invoke: (command, values) => transport("command", command, values),
    events: { listen: listen("events"), ...area("events", "emit emit_to") },
    app: { listen: listen("app"), ...area("app", "name version identifier shell_version package_kind") },
    window: area(
      "windows",
      `scale_factor inner_position outer_position inner_size outer_size title theme toggle_maximise is_fullscreen
      is_minimised is_maximised is_focused is_decorated is_resizable is_maximisable is_minimisable is_closable
      is_visible is_enabled is_always_on_top set_position set_size set_click_through start_drag`,
    ),
    windows: area("windows", "list cursor_position current_monitor primary_monitor monitor_at_point all_monitors"),
    webview: area("webviews", "list position size toggle_developer_tools set_zoom"),
    paths: area("paths", "directory resolve normalise join dirname extname basename is_absolute"),
    // Images, menu entries and tray icons are numbers. They last as long as the page, or until they are closed.
    resources: area("resources", "close"),
    images: {
      create: (rgba, width, height) => call("images.create", toBase64(rgba), width, height),
      fromBytes: (file) => call("images.from_bytes", toBase64(file)),
      ...area("images", "from_path size"),
      rgba: async (image) => fromBase64(await call("images.rgba", image)),
    },
    // create({kind: "check", text: "Overlays", checked: true}); {kind: "menu", items: [...]} holds others
    menus: {
      onChosen: (listener) => window.shell.events.listen("menu-chosen", listener),
      ...area(
        "menus",
        `create create_default append prepend insert remove remove_at items get popup set_as_app_menu set_as_window_menu
        set_as_macos_window_menu set_as_macos_help_menu text set_text is_enabled set_enabled set_accelerator is_checked
        set_checked set_icon`,
      ),
    },
    // create({id: "coach", icon, menu, tooltip: "Coaching"})
    tray: {
      onClicked: (listener) => window.shell.events.listen("tray-clicked", listener),
      ...area(
        "tray",
        `create get remove set_icon set_menu set_title set_tooltip set_visible set_menu_on_left_click
        set_icon_as_template set_temp_folder`,
      ),
    },
    // Positions and sizes are counted in points; the screen shows `scale` pixels for each.
    units: { toPixels: (points, scale) => points * scale, toPoints: (pixels, scale) => pixels / scale },
    // For tests of pages: answer(kind, name, values) stands in for the program until it is called without one.
    mock: (answer) => void (transport = answer ?? post),
  };
}
