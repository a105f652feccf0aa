#include "model/FileHere.h"

#include "git/comparing/EditLimits.h"
#include "git/stashes/Stash.h"
#include "git/status/FilesAside.h"
#include "model/HalfWritten.h"
#include "remote/HostFiles.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include <time.h>

namespace qorv {

using namespace std::chrono_literals;

static constexpr qint64 second = 1'000'000'000;    // in nanoseconds

void FileHere::begin(const Encounter& text, qint64 own, const std::function<void(const QByteArray&)>& toExpect) {
    FilePlace::begin(text, own, toExpect);
    isFormerRead = text.known != lastSeen;         // a text that was opened later knows more than that one
}

bool FileHere::outlastsGit() {
    for (int wait = 0; wait < 30; ++wait) {
        if (!isGitAtWork()) return wait > 0;
        std::this_thread::sleep_for(10ms);
    }
    return false;
}

// Most programs need a moment between emptying a file, or taking it away, and writing it.
bool FileHere::isToBeAskedAgain(const Met& met, int times) {
    if (met.state == Met::State::Gone) return times == 1 && isThereSoon(root.child(path));
    if (met.state != Met::State::Unclear || !met.theirs.isEmpty() || times > 10) return false;
    std::this_thread::sleep_for(4ms);
    return true;
}

FileHere::Found FileHere::open(const Encounter& text, bool isToBeWritten) {
    using Purpose = files::Untouched::Purpose;
    file.emplace(root.child(path).path(), isToBeWritten ? Purpose::Write : Purpose::Read);
    const auto contents = file->read(std::max(mostEditedBytes, qint64(text.known.size())));
    Found found{.bytes = contents.bytes, .time = contents.info.mtime, .problem = contents.problem};
    stamp = QString::number(files::versionOf(contents.info));
    switch (contents.state) {
        case files::ReadState::Read: break;
        case files::ReadState::Absent:
            stamp = HostFiles::stampOfNone;
            found.state = Found::State::Gone;
            return found;
        default:                                   // one that another window of this program's holds can't even be opened
            if (file->others() != files::Untouched::Others::Write) found.state = Found::State::Refused;
            return found;
    }
    if (isToBeWritten && file->others() == files::Untouched::Others::None) heldUpSince = 0;
    if (isVersion(text, found)) found.state = Found::State::Version;
    opened = found.bytes;
    openedPlace = file->place();
    number = contents.info.inode;
    return found;
}

// What a program is just writing is none. One that only adds to the file, as to a log, shows at once, but what was typed waits
// for a pause, or until its user asks.
bool FileHere::isVersion(const Encounter& text, const Found& found) {
    using Others = files::Untouched::Others;
    const qint64 age = now() - found.time;
    const bool isHeldUp = file->others() == Others::Read || file->others() == Others::Write;
    if (isHeldUp && heldUpSince == 0) heldUpSince = now();
    const bool mayGoOn = (text.isAsked || !text.text) && found.bytes.startsWith(text.known);
    const bool isWritten = file->isBeingWritten() && !mayGoOn;
    const bool isRead = file->others() == Others::Read && now() - heldUpSince < second;
    return !isWritten && !isRead && !isHalfWritten(found.bytes, text.known, std::chrono::nanoseconds(age));
}

bool FileHere::isStillThere() {
    const auto there = files::info(root.child(path).path());
    return there && there->inode == number;
}

std::optional<FileHere::Found> FileHere::lastOfFormer() {
    if (!place || std::exchange(isFormerRead, true)) return {};
    const auto info = files::target("/proc/self/fd/" + QString::number(place->get()));
    const auto bytes = files::contentsOf(*place, mostEditedBytes);
    if (!info || !bytes) return {};
    return Found{.state = Found::State::Version, .bytes = *bytes, .time = info->mtime};
}

void FileHere::remember() {
    place = openedPlace;
    lastSeen = opened;
    isFormerRead = false;
}

std::optional<FileHere::Found> FileHere::write(const QByteArray& bytes) {
    expect(bytes);
    const auto result = file->write(opened, bytes);
    file.reset();
    stamp = QString::number(files::versionOf(result.info));
    if (result.state == files::InPlace::Changed) return Found{.state = Found::State::Version};
    if (result.state != files::InPlace::Written) return Found{.state = Found::State::Refused, .problem = result.problem};
    lastSeen = bytes;
    return {};
}

bool FileHere::isGitAtWork() { return Git::isUsingFiles(root); }

QStringList FileHere::youngStashes() { return Git::youngStashes(ownStashes, root); }

// By the clock from which files get their times. It is some milliseconds behind: by any other, what Git writes right after a save
// would be older than that.
qint64 FileHere::now() {
    timespec time{};
    clock_gettime(CLOCK_REALTIME_COARSE, &time);
    return time.tv_sec * second + time.tv_nsec;
}

}  // namespace qorv
