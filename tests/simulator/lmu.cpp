/*
 * Makes the game and hands it over as a plain `Game`.
 */
#include "lmu.h"

namespace simulator {

std::unique_ptr<Game> lmu(const Outlets& outlets) { return std::make_unique<Lmu>(outlets); }

}
