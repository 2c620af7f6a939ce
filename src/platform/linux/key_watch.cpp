#include "platform/key_watch.h"

#include "platform/file_handle.h"
#include "platform/key_codes.h"

#include <poll.h>
#include <xcb/xcb.h>
#include <xcb/xinput.h>

#include <cstdlib>
#include <cstring>
#include <memory>

// The header has a member that is called `explicit`.
#define explicit explicit_components  // NOLINT
#include <xcb/xkb.h>
#undef explicit

// XCB and not Xlib, which ends the whole process when its connection breaks.
namespace platform {

const std::string_view keys_are_watched = "Watching the keyboard",
                       keys_are_not_watched = "Keys cannot be watched";

namespace {

template <class T>
auto owned(T* reply) {
    return std::unique_ptr<T, void (*)(void*)>(reply, std::free);
}

// Answers the opcode that marks these events.
Result<std::uint8_t> select_raw_keys(xcb_connection_t* x) {
    const auto* extension = xcb_get_extension_data(x, &xcb_input_id);
    if (!extension || !extension->present) return fail("the display has no XInput");
    // Who asks for less than 2.2 gets no key while a full-screen game has grabbed the keyboard.
    const auto version =
        owned(xcb_input_xi_query_version_reply(x, xcb_input_xi_query_version(x, 2, 2), nullptr));
    if (!version || version->major_version < 2) return fail("the display has no XInput 2");

    // "All devices" would report each key twice.
    const struct {
        xcb_input_event_mask_t head{.deviceid = XCB_INPUT_DEVICE_ALL_MASTER, .mask_len = 1};
        std::uint32_t events =
            XCB_INPUT_XI_EVENT_MASK_RAW_KEY_PRESS | XCB_INPUT_XI_EVENT_MASK_RAW_KEY_RELEASE;
    } mask;
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(x)).data->root;
    if (owned(xcb_request_check(x, xcb_input_xi_select_events_checked(x, root, 1, &mask.head))))
        return fail("the display refuses to tell of keys");
    return extension->major_opcode;
}

// Answers the type of these events.
Result<std::uint8_t> select_layout_changes(xcb_connection_t* x) {
    const auto* extension = xcb_get_extension_data(x, &xcb_xkb_id);
    if (!extension || !extension->present) return fail("the display has no XKB");
    const auto use = owned(xcb_xkb_use_extension_reply(x, xcb_xkb_use_extension(x, 1, 0), nullptr));
    if (!use || !use->supported) return fail("the display has no XKB 1.0");
    constexpr auto events = XCB_XKB_EVENT_TYPE_NEW_KEYBOARD_NOTIFY | XCB_XKB_EVENT_TYPE_MAP_NOTIFY;
    xcb_xkb_select_events(x, XCB_XKB_ID_USE_CORE_KBD, events, 0, events, XCB_XKB_MAP_PART_KEY_SYMS,
                          XCB_XKB_MAP_PART_KEY_SYMS, nullptr);
    return extension->first_event;
}

char letter_of(xcb_keysym_t symbol) {
    return symbol >= 'a' && symbol <= 'z' ? static_cast<char>(symbol - 'a' + 'A') : '\0';
}

Result<std::array<std::uint8_t, 256>> read_key_codes(xcb_connection_t* x) {
    const auto names = owned(xcb_xkb_get_names_reply(
        x, xcb_xkb_get_names(x, XCB_XKB_ID_USE_CORE_KBD, XCB_XKB_NAME_DETAIL_KEY_NAMES), nullptr));
    if (!names) return fail("the display does not name its keys");
    const auto symbols = owned(xcb_get_keyboard_mapping_reply(
        x, xcb_get_keyboard_mapping(x, names->firstKey, names->nKeys), nullptr));
    if (!symbols) return fail("the display does not tell its layout");

    // The key names are all that was asked for, so the list begins with them.
    const auto* places = static_cast<const xcb_xkb_key_name_t*>(xcb_xkb_get_names_value_list(names.get()));
    const xcb_keysym_t* printed = xcb_get_keyboard_mapping_keysyms(symbols.get());
    Keyboard keyboard;
    for (std::size_t i = 0; i < names->nKeys && names->firstKey + i < keyboard.size(); ++i)
        keyboard[names->firstKey + i] = {
            .place = {places[i].name, strnlen(places[i].name, sizeof places[i].name)},
            .letter =
                symbols->keysyms_per_keycode ? letter_of(printed[i * symbols->keysyms_per_keycode]) : '\0'};
    return key_codes(keyboard);
}

struct Keys {
    std::array<std::uint8_t, 256> codes;
    std::array<std::uint8_t, 256> pressed_as{};  // a key is let go as that, even if the layout has changed

    void tell(const xcb_input_raw_key_press_event_t& event, const KeyWatcher& watcher) {
        if (event.detail >= codes.size()) return;
        const bool pressed = event.event_type == XCB_INPUT_RAW_KEY_PRESS;
        std::uint8_t code = codes[event.detail];
        const std::uint8_t before = std::exchange(pressed_as[event.detail], pressed ? code : 0);
        if (!pressed && before != 0) code = before;
        if (code != 0) watcher.key({code}, pressed);
    }
};

}

Result<> watch_keys(const std::stop_token& stop, const KeyWatcher& watcher) {
    const std::unique_ptr<xcb_connection_t, void (*)(xcb_connection_t*)> connection(
        xcb_connect(nullptr, nullptr), xcb_disconnect);
    xcb_connection_t* x = connection.get();
    if (xcb_connection_has_error(x) != 0) return fail("no connection to the display");
    const std::uint8_t input_opcode = TRY(select_raw_keys(x));
    const std::uint8_t layout_event = TRY(select_layout_changes(x));
    Keys keys{TRY(read_key_codes(x))};
    Pipe alarm = TRY(make_pipe());
    const std::stop_callback wake(stop, [&] { alarm.write = {}; });
    watcher.watching();

    while (!stop.stop_requested()) {
        while (const auto event = owned(xcb_poll_for_event(x))) {
            const auto& raw = reinterpret_cast<const xcb_input_raw_key_press_event_t&>(*event);
            if (event->response_type == layout_event)
                keys.codes = TRY(read_key_codes(x));
            else if (event->response_type == XCB_GE_GENERIC && raw.extension == input_opcode)
                keys.tell(raw, watcher);
        }
        if (xcb_connection_has_error(x) != 0) return fail("the connection to the display broke");
        std::array<pollfd, 2> sources{{{xcb_get_file_descriptor(x), POLLIN}, {alarm.read.get(), POLLIN}}};
        poll(sources.data(), sources.size(), -1);
    }
    return {};
}

}
