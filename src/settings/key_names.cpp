/*
 * Translates between key codes and key names by searching one constant table, in either direction.
 * The two ways are not mirror images: a code without an entry becomes plain "Unknown", which
 * cannot be turned back into a code, while the longer form "Unknown(255)" is read here but not
 * produced. Nothing is changed at run time, so there is no order of calls to keep.
 */
#include "settings/key_names.h"

#include "base/numbers.h"

#include <algorithm>
#include <array>

namespace settings {
namespace {

struct Key {
    std::uint32_t code;
    std::string_view name;
};

// Both lookups take the first match, so a code or a name must not occur twice. The count has to
// grow with the list: if it were larger than the number of entries, the rest would be filled with
// code 0 and an empty name, and an empty name would then be found as code 0.
constexpr std::array<Key, 103> keys{
    {{0x08, "Backspace"},    {0x09, "Tab"},        {0x0D, "Return"},       {0x13, "Pause"},
     {0x14, "CapsLock"},     {0x1B, "Escape"},     {0x20, "Space"},        {0x21, "PageUp"},
     {0x22, "PageDown"},     {0x23, "End"},        {0x24, "Home"},         {0x25, "LeftArrow"},
     {0x26, "UpArrow"},      {0x27, "RightArrow"}, {0x28, "DownArrow"},    {0x2C, "PrintScreen"},
     {0x2D, "Insert"},       {0x2E, "Delete"},     {0x30, "Num0"},         {0x31, "Num1"},
     {0x32, "Num2"},         {0x33, "Num3"},       {0x34, "Num4"},         {0x35, "Num5"},
     {0x36, "Num6"},         {0x37, "Num7"},       {0x38, "Num8"},         {0x39, "Num9"},
     {0x41, "KeyA"},         {0x42, "KeyB"},       {0x43, "KeyC"},         {0x44, "KeyD"},
     {0x45, "KeyE"},         {0x46, "KeyF"},       {0x47, "KeyG"},         {0x48, "KeyH"},
     {0x49, "KeyI"},         {0x4A, "KeyJ"},       {0x4B, "KeyK"},         {0x4C, "KeyL"},
     {0x4D, "KeyM"},         {0x4E, "KeyN"},       {0x4F, "KeyO"},         {0x50, "KeyP"},
     {0x51, "KeyQ"},         {0x52, "KeyR"},       {0x53, "KeyS"},         {0x54, "KeyT"},
     {0x55, "KeyU"},         {0x56, "KeyV"},       {0x57, "KeyW"},         {0x58, "KeyX"},
     {0x59, "KeyY"},         {0x5A, "KeyZ"},       {0x5B, "MetaLeft"},     {0x5C, "MetaRight"},
     {0x60, "Kp0"},          {0x61, "Kp1"},        {0x62, "Kp2"},          {0x63, "Kp3"},
     {0x64, "Kp4"},          {0x65, "Kp5"},        {0x66, "Kp6"},          {0x67, "Kp7"},
     {0x68, "Kp8"},          {0x69, "Kp9"},        {0x6A, "KpMultiply"},   {0x6B, "KpPlus"},
     {0x6D, "KpMinus"},      {0x6E, "KpDelete"},   {0x6F, "KpDivide"},     {0x70, "F1"},
     {0x71, "F2"},           {0x72, "F3"},         {0x73, "F4"},           {0x74, "F5"},
     {0x75, "F6"},           {0x76, "F7"},         {0x77, "F8"},           {0x78, "F9"},
     {0x79, "F10"},          {0x7A, "F11"},        {0x7B, "F12"},          {0x90, "NumLock"},
     {0x91, "ScrollLock"},   {0xA0, "ShiftLeft"},  {0xA1, "ShiftRight"},   {0xA2, "ControlLeft"},
     {0xA3, "ControlRight"}, {0xA4, "Alt"},        {0xA5, "AltGr"},        {0xBA, "SemiColon"},
     {0xBB, "Equal"},        {0xBC, "Comma"},      {0xBD, "Minus"},        {0xBE, "Dot"},
     {0xBF, "Slash"},        {0xC0, "BackQuote"},  {0xDB, "LeftBracket"},  {0xDC, "BackSlash"},
     {0xDD, "RightBracket"}, {0xDE, "Quote"},      {0xE2, "IntlBackslash"}}};

}

std::string_view key_name_for_code(std::uint32_t code) {
    // A linear search by the code member. The name that is returned views a string literal, so it
    // stays valid for the whole run.
    const auto* key = std::ranges::find(keys, code, &Key::code);
    return key == keys.end() ? "Unknown" : key->name;
}

std::optional<std::uint32_t> key_code_from_name(std::string_view name) {
    if (const auto* key = std::ranges::find(keys, name, &Key::name); key != keys.end()) return key->code;
    // For "Unknown(255)" the size is 12, and 12 - 8 - 1 leaves the three characters "255". The
    // subtraction cannot go below zero: a text that starts with "Unknown(" and ends with ")" has
    // at least nine characters.
    constexpr std::string_view before = "Unknown(", after = ")";
    if (!name.starts_with(before) || !name.ends_with(after)) return std::nullopt;
    return number_from<std::uint32_t>(name.substr(before.size(), name.size() - before.size() - after.size()));
}

}
