#include "platform/machine.h"

#include "platform/made_up_home.h"

namespace {

using Machine = MadeUpHome;

TEST_F(Machine, threads_of_one_core_count_once) {
    std::string threads, with_cores;
    for (const auto& [package, core] : {std::pair("0", "0"), {"0", "0"}, {"0", "1"}, {"1", "0"}}) {
        const std::string thread = "processor\t: 0\nmodel name\t: AMD Ryzen 7 5800X3D\n";
        threads += thread;
        with_cores += thread + "physical id\t: " + package + "\ncore id\t\t: " + core + "\n\n";
    }
    write("proc/cpuinfo", with_cores);
    EXPECT_EQ(platform::processor(home).name, "AMD Ryzen 7 5800X3D");
    EXPECT_EQ(platform::processor(home).cores, 3U);
    write("proc/cpuinfo", threads);
    EXPECT_EQ(platform::processor(home).cores, 4U);
}

TEST_F(Machine, memory_is_what_is_installed_and_not_what_is_left_over) {
    write("proc/meminfo", "MemTotal:       16000000 kB\nMemAvailable:    1024 kB\n");
    EXPECT_EQ(platform::memory(home).installed, 16'384'000'000U);
    write("sys/devices/system/memory/block_size_bytes", "80000000\n");
    for (int block = 0; block < 8; ++block)
        write("sys/devices/system/memory/memory" + std::to_string(block) + "/online", "1");
    EXPECT_EQ(platform::memory(home).installed, 16ULL << 30);
    EXPECT_EQ(platform::memory(home).available, 1U << 20);
}

TEST_F(Machine, cuda_needs_its_library_and_its_driver) {
    write("usr/lib64/libcuda.so.1", "");
    EXPECT_FALSE(platform::has_cuda(home));
    write("proc/driver/nvidia/version", "");
    EXPECT_TRUE(platform::has_cuda(home));
}

}
