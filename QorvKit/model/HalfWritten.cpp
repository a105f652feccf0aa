#include "model/HalfWritten.h"

#include <chrono>

namespace qorv {

bool isHalfWritten(const QByteArray& found, const QByteArray& known, const files::FileInfo& info) {
    using namespace std::chrono;
    const bool lacksItsEnd = known.endsWith('\n') ? !found.endsWith('\n') : found.isEmpty() && !known.isEmpty();
    const auto age = system_clock::now().time_since_epoch() - nanoseconds(info.mtime);
    return lacksItsEnd && abs(age) < 1s;
}

}  // namespace qorv
