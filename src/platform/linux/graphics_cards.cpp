#include "platform/graphics_cards.h"

namespace platform {

std::vector<VulkanDevice> graphics_cards() { return {}; }

}
