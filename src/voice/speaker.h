#pragma once
#include "coaching/queue/line_task.h"
#include "coaching/queue/segment_loop/presynthesis.h"

// The voice as the coaching queue wants it.
namespace voice {

class Voice;

[[nodiscard]] coaching::Speaker speaker_of(Voice& voice);
[[nodiscard]] coaching::Synthesize presynthesizer_of(Voice& voice);

}
