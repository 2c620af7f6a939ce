#pragma once
#include "shell/assets.h"

// What tools/pack_folder.mjs has made of the folder "pages"
namespace packed {
extern const shell::AssetSet shell_pages;
}
