/*
 * The first test stops a thread while it is ending, detaches it there and starts others, then
 * checks that two living threads do not share one pthread record. The second replaces the
 * program's pointer to free with a function that notes the blocks, and a thread_local destructor
 * looks for its own memory among them. Test and threads talk through atomics, whose order counts:
 * held_thread is written before the thread ends, is_held answers it, and may_go_on releases it.
 */
#include <gtest/gtest.h>
#include <pthread.h>
#include <windows.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdlib>
#include <thread>
#include <vector>

// Two faults of the compiler's thread library, which third_party/winpthreads.patch mends. They lose a thread
// only now and then, so these tests make the moment.
namespace {

// ---- A thread that is detached just as it ends

std::atomic<DWORD> held_thread = 0;
std::atomic<bool> is_held = false, may_go_on = false;

void wait_for(const std::atomic<bool>& what) {
    while (!what) Sleep(1);
}

// Between the thread's end and what the library does about it afterwards. Meanwhile no other thread can
// start.
void NTAPI hold(PVOID, DWORD why, PVOID) {
    // Windows calls this as each thread starts and ends. All but the one whose id is in
    // held_thread must pass, or they would wait here as well.
    if (why != DLL_THREAD_DETACH || GetCurrentThreadId() != held_thread) return;
    is_held = true;
    wait_for(may_go_on);
}
// The loader runs the callbacks found in the .CRT$XL sections, which the linker sorts by the
// letters after the dollar sign. Nothing refers to this pointer, so without "used" it could be
// dropped.
extern "C" __attribute__((section(".CRT$XLE"), used)) const PIMAGE_TLS_CALLBACK hold_callback = hold;

struct Living {
    static void* run(void* living) {
        auto& self = *static_cast<Living*>(living);
        // The value is the thread's own address. If another thread had the same record, the look
        // at the end could find a different value or none.
        pthread_setspecific(key, living);
        self.record = pthread_self();
        self.is_up = true;
        wait_for(self.may_end);
        self.has_lost_its_value = pthread_getspecific(key) != living;
        // Set last, because the test then reads the result, and a detached thread has no join to
        // wait for.
        self.has_ended = true;
        return nullptr;
    }

    static inline pthread_key_t key;
    std::atomic<pthread_t> record = 0;
    std::atomic<bool> is_up = false, may_end = false, has_lost_its_value = false, has_ended = false;
};

TEST(LostThreads, one_that_is_detached_as_it_ends_gives_its_record_to_one_other) {
    pthread_key_create(&Living::key, nullptr);
    std::array<Living, 100> crowd;  // they take the records that earlier tests have left
    std::vector<pthread_t> threads(crowd.size());
    for (std::size_t i = 0; i < crowd.size(); ++i)
        pthread_create(&threads[i], nullptr, Living::run, &crowd[i]);
    for (const Living& each : crowd) wait_for(each.is_up);

    pthread_t ending{}, next{}, last{};
    Living second, third;
    pthread_create(
        &ending, nullptr,
        [](void*) -> void* {
            held_thread = GetCurrentThreadId();
            return nullptr;
        },
        nullptr);
    wait_for(is_held);
    // Opened while the thread is still held: once detached it can't be joined, and once gone its
    // id may belong to another.
    const HANDLE end_of_first = OpenThread(SYNCHRONIZE, FALSE, held_thread);
    pthread_detach(ending);
    // It can't start before the held thread goes on, so its is_up may be awaited only after
    // may_go_on is set; earlier would hang.
    pthread_create(&next, nullptr, Living::run, &second);
    may_go_on = true;
    WaitForSingleObject(end_of_first, INFINITE);
    CloseHandle(end_of_first);
    wait_for(second.is_up);
    pthread_detach(next);
    // second is still running here. A record given away twice would now go to third as well.
    pthread_create(&last, nullptr, Living::run, &third);
    wait_for(third.is_up);
    EXPECT_NE(second.record, third.record);

    for (Living* each : {&second, &third}) {
        each->may_end = true;
        wait_for(each->has_ended);
        EXPECT_FALSE(each->has_lost_its_value);
    }
    pthread_join(last, nullptr);
    for (Living& each : crowd) each.may_end = true;
    for (const pthread_t thread : threads) pthread_join(thread, nullptr);
}

// ---- An object of a thread

std::atomic<bool> is_watched = false;
// A ring: the 1001st block overwrites the first.
std::array<std::atomic<std::byte*>, 1000> freed;
std::atomic<std::size_t> freed_count = 0;

struct OfThread {
    ~OfThread() {
        if (!is_watched) return;
        const auto* self = reinterpret_cast<std::byte*>(this);
        // The object is 32 bytes, so it matches when it begins 0 to 47 bytes behind the start of a
        // freed block.
        has_lost_its_memory = std::ranges::any_of(freed, [&](const std::byte* block) {
            return block && self >= block && self < block + sizeof *this + 16;
        });
    }
    static inline std::atomic<bool> has_lost_its_memory = false;
    std::array<char, 32> text;
};
thread_local OfThread of_thread;

using Free = void (*)(void*);
extern "C" Free __imp_free;  // through which the whole program calls it
Free real_free = nullptr;

void put_before_free(Free function) {
    DWORD before = 0;
    // The page may be read-only, so it is opened for one store and then gets its old protection
    // back.
    VirtualProtect(&__imp_free, sizeof __imp_free, PAGE_READWRITE, &before);
    __imp_free = function;
    VirtualProtect(&__imp_free, sizeof __imp_free, before, &before);
}

void watched_free(void* block) {
    freed[freed_count++ % freed.size()] = static_cast<std::byte*>(block);
    real_free(block);
}

TEST(LostThreads, their_objects_end_before_their_memory) {
    real_free = __imp_free;
    std::thread([] {
        // The first use creates this thread's object; without it no destructor would run at the
        // end.
        of_thread.text[20] = 1;
        is_watched = true;
        put_before_free(watched_free);
    }).join();
    put_before_free(real_free);
    is_watched = false;
    // With no block noted, the next check would pass without having tested anything.
    EXPECT_GT(freed_count, 0U);
    EXPECT_FALSE(OfThread::has_lost_its_memory);
}

}
