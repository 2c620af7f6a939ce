#pragma once
#include "platform/windows/win32.h"

// How an overlay lies over a game: above it, see-through, and with clicks that go to the game. All of it
// depends on how Windows mixes windows, of which Wine shows nothing: docs/windows.md says how to try it on a
// real one.
namespace shell {

struct FrameStyle {
    DWORD style, extended;
};

[[nodiscard]] FrameStyle overlay_style();
void make_see_through(HWND frame);
void let_clicks_through(HWND frame, bool through);
[[nodiscard]] bool draws_page_itself();  // see composition.h

// A game that comes to the front may bring itself above them.
[[nodiscard]] HWINEVENTHOOK keep_overlays_above();

}
