/*
 * Tells a file caught in the middle of a write from one with a finished change, and gives a
 * missing one time to come back.
 */
#include "model/HalfWritten.h"

#include "git/comparing/EditLimits.h"
#include "git/comparing/SideBytes.h"
#include "platform/files/untouched.h"

#include <algorithm>
#include <chrono>
#include <thread>

namespace qorv {

bool isHalfWritten(const QByteArray& found, const QByteArray& known, std::chrono::nanoseconds age) {
    // After "a\nb\n", finding "a\nb" counts as cut off; without a newline at the end of `known`,
    // only an emptied file does.
    const bool lacksItsEnd = known.endsWith('\n') ? !found.endsWith('\n') : found.isEmpty() && !known.isEmpty();
    // The age is negative if the file's time lies ahead of the clock.
    return lacksItsEnd && abs(age) < std::chrono::seconds(1);
}

bool isBeingWritten(const QString& path, const Location& repo, const std::optional<QByteArray>& known) {
    if (repo.isRemote()) return false;
    files::Untouched now(repo.child(path).path(), files::Untouched::Purpose::Read);
    if (!now.isBeingWritten()) return false;
    const auto before = known ? known : readBlob(":0", path, repo, mostEditedBytes).ifRead();
    // With a limit below the size of `before`, a file that only grew could not start with it.
    const auto found = now.read(std::max(mostEditedBytes, qint64(before ? before->size() : 0)));
    return before && found.state == files::ReadState::Read && !found.bytes.startsWith(*before);
}

bool isThereSoon(const Location& file) {
    // At most 50 looks with 49 pauses of 20 ms, about 980 ms.
    for (int looks = 1; !file.isRemote() && !files::info(file.path()); ++looks) {
        if (looks == 50) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    return true;
}

}  // namespace qorv
