#include "setups/variant_key.h"

#include "base/text.h"

namespace setups {

std::string VariantKey::text() const { return std::string(name_of(session)) + (wet ? "_wet" : "_dry"); }

}
