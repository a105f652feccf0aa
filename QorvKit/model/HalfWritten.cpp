#include "model/HalfWritten.h"

#include "git/comparing/EditLimits.h"
#include "platform/files/untouched.h"

#include <algorithm>
#include <chrono>
#include <thread>

namespace qorv {

bool isHalfWritten(const QByteArray& found, const QByteArray& known, std::chrono::nanoseconds age) {
    const bool lacksItsEnd = known.endsWith('\n') ? !found.endsWith('\n') : found.isEmpty() && !known.isEmpty();
    return lacksItsEnd && abs(age) < std::chrono::seconds(1);
}

bool isBeingWritten(const Location& file, const QByteArray& known) {
    if (file.isRemote()) return false;
    files::Untouched now(file.path(), files::Untouched::Purpose::Read);
    if (!now.isBeingWritten()) return false;
    const auto found = now.read(std::max(mostEditedBytes, qint64(known.size())));
    return found.state == files::ReadState::Read && !found.bytes.startsWith(known);
}

bool isThereSoon(const Location& file) {
    for (int looks = 1; !file.isRemote() && !files::info(file.path()); ++looks) {
        if (looks == 50) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    return true;
}

}  // namespace qorv
