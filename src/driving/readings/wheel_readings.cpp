#include "driving/readings/wheel_readings.h"

namespace driving {

using telemetry::Wheels;

float mean_reading(const Wheels& wheels) {
    float sum = 0, count = 0;
    for (const float figure : wheels) {
        if (!is_reading(figure)) continue;
        sum += figure;
        ++count;
    }
    return count > 0 ? sum / count : 0;
}

}
