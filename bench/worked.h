#pragma once

#include <ctime>

namespace qorv {

// Of the calling thread, without the time that other programs took.
inline double workedSeconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

}  // namespace qorv
