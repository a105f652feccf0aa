#include "model/TextFile.h"

#include "platform/tasks/timers.h"
#include "platform/windows/window.h"

#include <algorithm>
#include <chrono>
#include <map>

namespace qorv {

namespace {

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
            const bool isNeeded = file.use_count() > 1 || file->mayComeBack || (file->isOnHost && file->hasYoungSaves);
            return name != key && !isNeeded && seconds() - file->lastTyped > 2 * longestPause;
        });
    };
    const QString key = root.child(path).projectKey();
    forgetOthers(key);
    static Timer& pause = *new Timer;
    pause = after(std::chrono::seconds(int(2 * longestPause) + 1), [forgetOthers] { forgetOthers({}); });
    auto& file = all()[key];
    if (!file) file = std::make_shared<TextFile>(root, path);
    return file;
}

void TextFile::noteSaves(const FileRecord& record) {
    hasYoungSaves = !record.saves.isEmpty();
    if (hasYoungSaves) lastSave = record.saves.last().time;
    const auto first = std::ranges::find_if(record.saves, &Save::isInDoubt);
    mayComeBack = first == record.saves.end() ? std::nullopt : std::optional(first->before);
}

Task<> TextFile::forgetSaves(Location file) {
    const auto found = all().find(file.projectKey());
    if (found == all().end()) co_return;
    const auto kept = found->second;
    const auto alone = co_await kept->gate.enter();
    kept->record.saves.clear();
}

void TextFile::noteTyping() { lastTyped = seconds(); }

void TextFile::noteLeaving() { lastLeft = seconds(); }

bool TextFile::isGoingOn() const { return appActive() && lastTyped > lastLeft && seconds() - lastTyped < longestPause; }

// ---------------------------------------------------------------------------------------------------- For `meet`

Met TextFile::meet(Encounter text, qint64 ownStashes, const std::function<void(const QByteArray&)>& expect) {
    place->begin(text, ownStashes, expect);
    // A commit would get the file without its end: see `isCutOff`. What a stash has taken meanwhile was not to be overruled.
    if (text.isAsked && text.text && place->outlastsGit()) text.isAsked = false;
    Met met;
    int times = 0;
    do {
        met = qorv::meet(text, record, *place);
        record = met.file;
    } while (place->isToBeAskedAgain(met, ++times));
    place->end();
    return met;
}

}  // namespace qorv
