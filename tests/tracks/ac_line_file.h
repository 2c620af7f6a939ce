#pragma once
#include <cmath>
#include <cstdint>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <numbers>
#include <string>
#include <vector>

// A line as Assetto Corsa stores it.
struct LinePoint {
    float x, z, speed;
};

template <class T>
void put(std::string& file, std::size_t at, T value) {
    std::memcpy(file.data() + at, &value, sizeof value);
}

inline std::string line_file(const std::vector<LinePoint>& points) {
    const std::size_t n = points.size();
    std::string file(20 + 92 * n, '\0');
    put<std::int32_t>(file, 0, 7);
    put(file, 4, static_cast<std::int32_t>(n));
    put(file, 16 + 20 * n, static_cast<std::int32_t>(n));
    for (std::size_t i = 0; i < n; ++i) {
        put(file, 16 + 20 * i, points[i].x);
        put(file, 16 + 20 * i + 8, points[i].z);
        put(file, 20 + 20 * n + 72 * i, points[i].speed);
    }
    return file;
}

// 401 m straight along +x from (0, 0), a half circle of radius 50 towards +z, 401 m back, a half circle home;
// a point every 3 m, 60 m/s on the straights and 18 m/s in the bends.
inline std::vector<LinePoint> two_bends() {
    constexpr float straight = 401, radius = 50, bend = radius * std::numbers::pi_v<float>;
    std::vector<LinePoint> points;
    for (int i = 0; i < 372; ++i) {
        float s = 3.F * static_cast<float>(i);
        const bool back = s >= straight + bend;
        if (back) s -= straight + bend;
        const float angle = std::max(s - straight, 0.F) / radius;
        const float x = std::min(s, straight) + radius * std::sin(angle),
                    z = radius - radius * std::cos(angle);
        points.push_back({back ? straight - x : x, back ? 2 * radius - z : z, s < straight ? 60.F : 18.F});
    }
    return points;
}

inline void write_file(const std::filesystem::path& path, const std::string& content) {
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path, std::ios::binary) << content;
}

// An installed track with that line, a pit lane and the description of a clockwise track.
inline void install_ac_track(const std::filesystem::path& folder) {
    write_file(folder / "AI/fast_lane.ai", line_file(two_bends()));
    std::vector<LinePoint> pit_lane;
    for (int i = 0; i <= 30; ++i) pit_lane.push_back({50 + 10 * static_cast<float>(i), -12, 20});
    write_file(folder / "AI/pit_lane.ai", line_file(pit_lane));
    write_file(folder / "ui/ui_track.json", R"({"name":" Two Bends ","run":"Clockwise","tags":[1]})");
}
