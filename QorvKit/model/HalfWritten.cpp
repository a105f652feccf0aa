#include "model/HalfWritten.h"

#include <chrono>
#include <thread>

namespace qorv {

bool isHalfWritten(const QByteArray& found, const QByteArray& known, qint64 modified) {
    using namespace std::chrono;
    const bool lacksItsEnd = known.endsWith('\n') ? !found.endsWith('\n') : found.isEmpty() && !known.isEmpty();
    const auto age = system_clock::now().time_since_epoch() - nanoseconds(modified);
    return lacksItsEnd && abs(age) < 1s;
}

bool isThereSoon(const Location& file) {
    for (int looks = 1; !file.isRemote() && !files::info(file.path()); ++looks) {
        if (looks == 50) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    return true;
}

}  // namespace qorv
