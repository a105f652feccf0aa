#include "model/TextFile.h"

#include "git/comparing/EditLimits.h"
#include "git/stashes/Stash.h"
#include "git/status/CheckedOut.h"
#include "git/status/FilesAside.h"
#include "model/HalfWritten.h"
#include "platform/tasks/timers.h"
#include "platform/windows/window.h"
#include "remote/HostFiles.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <thread>

namespace qorv {

namespace {

constexpr qint64 second = 1'000'000'000;           // in nanoseconds
constexpr double longestPause = 30;                // seconds; of somebody who is thinking about the next sentence

std::map<QString, std::shared_ptr<TextFile>>& all() {
    static std::map<QString, std::shared_ptr<TextFile>> files;
    return files;
}

}  // namespace

// ---------------------------------------------------------------------------------------------------- Main thread

// One that nobody needs any more would keep its disk busy.
std::shared_ptr<TextFile> TextFile::of(const Location& root, const QString& path) {
    const auto forgetOthers = [](const QString& key) {
        std::erase_if(all(), [&](const auto& entry) {
            const auto& [name, file] = entry;
            return name != key && file.use_count() == 1 && !file->mayComeBack && seconds() - file->lastTyped > 2 * longestPause;
        });
    };
    const QString key = root.child(path).path();
    forgetOthers(key);
    static Timer& pause = *new Timer;
    pause = after(std::chrono::seconds(int(2 * longestPause) + 1), [forgetOthers] { forgetOthers({}); });
    auto& file = all()[key];
    if (!file) file = std::make_shared<TextFile>(root, path);
    return file;
}

void TextFile::noteSaves(const FileRecord& record) {
    if (!record.saves.isEmpty()) lastSave = record.saves.last().time;
    const auto first = std::ranges::find_if(record.saves, &Save::isInDoubt);
    mayComeBack = first == record.saves.end() ? std::nullopt : std::optional(first->before);
}

Task<> TextFile::forgetSaves(Location file) {
    const auto found = all().find(file.path());
    if (found == all().end()) co_return;
    const auto kept = found->second;
    const auto alone = co_await kept->gate.enter();
    kept->record.saves.clear();
}

void TextFile::noteTyping() { lastTyped = seconds(); }

void TextFile::noteLeaving() {
    for (const auto& [name, file] : all()) file->lastTyped = 0;
}

bool TextFile::isGoingOn() const { return appActive() && lastTyped > 0 && seconds() - lastTyped < longestPause; }

// ---------------------------------------------------------------------------------------------------- For `meet`

Met TextFile::meet(const Encounter& text, qint64 own, const std::function<void(const QByteArray&)>& toExpect) {
    ownStashes = own;
    isFormerRead = text.known != lastSeen;         // a text that was opened later knows more than that one
    expect = toExpect;
    Met met;
    const auto look = [&] {
        met = qorv::meet(text, record, *this);
        record = met.file;
    };
    look();
    // Most programs need a moment between emptying a file, or taking it away, and writing it.
    if (met.state == Met::State::Gone && isThereSoon(root.child(path))) look();
    for (int looks = 0; looks < 10 && met.state == Met::State::Unclear && met.theirs.isEmpty(); ++looks) {
        std::this_thread::sleep_for(std::chrono::milliseconds(4));
        look();
    }
    openedPlace.reset();
    return met;
}

TextFile::Found TextFile::open(const Encounter& text, bool isToBeWritten) {
    using Purpose = files::Untouched::Purpose;
    file.emplace(root.child(path).path(), isToBeWritten ? Purpose::Write : Purpose::Read);
    const auto contents = file->read(std::max(mostEditedBytes, qint64(text.known.size())));
    Found found{.bytes = contents.bytes, .time = contents.info.mtime, .problem = contents.problem};
    lastStamp = QString::number(files::versionOf(contents.info));
    switch (contents.state) {
        case files::ReadState::Read: break;
        case files::ReadState::Absent:
            lastStamp = HostFiles::stampOfNone;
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

// What a program is just writing is none. Some keep a file open for ever, such as a log, and add to it now and then: that shows
// at once, but what was typed waits for a pause, or until its user asks.
bool TextFile::isVersion(const Encounter& text, const Found& found) {
    using Others = files::Untouched::Others;
    const qint64 age = now() - found.time;
    const bool isHeldUp = file->others() == Others::Read || file->others() == Others::Write;
    if (isHeldUp && heldUpSince == 0) heldUpSince = now();
    const bool mayGoOn = (text.isAsked || !text.text) && found.bytes.startsWith(text.known);
    const bool isWritten = file->others() == Others::Write && age < 10 * second && !mayGoOn;
    const bool isRead = file->others() == Others::Read && now() - heldUpSince < second;
    return !isWritten && !isRead && !isHalfWritten(found.bytes, text.known, found.time);
}

bool TextFile::isStillThere() {
    const auto there = files::info(root.child(path).path());
    return there && there->inode == number;
}

std::optional<TextFile::Found> TextFile::lastOfFormer() {
    if (!place || std::exchange(isFormerRead, true)) return {};
    const auto info = files::target("/proc/self/fd/" + QString::number(place->get()));
    const auto bytes = files::contentsOf(*place, mostEditedBytes);
    if (!info || !bytes) return {};
    return Found{.state = Found::State::Version, .bytes = *bytes, .time = info->mtime};
}

void TextFile::remember() {
    place = openedPlace;
    lastSeen = opened;
    isFormerRead = false;
}

std::optional<QString> TextFile::write(const QByteArray& bytes) {
    expect(bytes);
    const auto result = file->write(opened, bytes);
    file.reset();
    lastStamp = QString::number(files::versionOf(result.info));
    if (result.state != files::InPlace::Written) return result.problem;
    lastSeen = bytes;
    return {};
}

bool TextFile::isGitAtWork() { return Git::isUsingFiles(root); }

QStringList TextFile::youngStashes() { return Git::youngStashes(ownStashes, root); }

StashedChange TextFile::lookInto(const QString& stash) {
    isAskingGit = true;
    const auto [before, stashed] = Git::fileInStash(stash, path, root);
    isAskingGit = false;
    return {stash, before, stashed};
}

bool TextFile::isCheckedOut(const Found& found) {
    isAskingGit = true;
    const bool isIt = Git::isCheckedOut(found.bytes, found.time, path, root);
    isAskingGit = false;
    return isIt;
}

qint64 TextFile::now() {
    return std::chrono::nanoseconds(std::chrono::system_clock::now().time_since_epoch()).count();
}

}  // namespace qorv
