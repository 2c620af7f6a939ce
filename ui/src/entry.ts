// Each kind of window loads only its own part.
if (location.pathname.startsWith("/overlay/")) void import("./overlays/window");
else if (location.pathname === "/layout-editor") void import("./layout_editor/window");
else void import("./main");
