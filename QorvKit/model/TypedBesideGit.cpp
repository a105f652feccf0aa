// What is typed while somebody else's Git works in the same files: it is saved when changes that were stashed are back, and once
// more where Git has written over it.

#include "model/AfterGit.h"
#include "model/KnownSince.h"
#include "model/LatelyTyped.h"
#include "model/TextWrite.h"
#include "model/TypedText.h"
#include "model/UnsavedTexts.h"
#include "model/ViewerModel.h"
#include "platform/input/keys.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

using namespace std::chrono_literals;

namespace {

constexpr double longestStash = 1;                         // seconds; of those that scripts take back at once
constexpr qsizetype mostVersions = 8;                      // of a text that is saved again and again beside the same Git

}  // namespace

// What is typed is saved when they are back, and a file that is gone cannot be written before.
void TypedText::awaitStashed(const std::optional<QByteArray>& before) {
    meetsHalfAText = true;
    beforeStash = before;
    if (++timesStashed == 5)
        viewer.toast(fill(say("Another program has stashed the changes of this file · what you type is saved when they "
                              "are back, or with %1",
                              "其他程序贮藏了这个文件的改动 · 改动回来后会保存你输入的内容，也可以按 %1 立即保存"),
                          shownKeys("⌘S")));
    saveSoon();
}

void TypedText::markWritten(const std::shared_ptr<EditorSession>& text, TextWrite& write) {
    const FileDigest before = text->disk;
    text->markSaved(write.outcome().digest, write.version);
    LatelyTyped::note(*text);
    if (const auto& file = write.outcome().file) KnownSince::noteWritten(text->root.child(text->path), file->info.mtime);
    if (write.isBesideGit()) awaitGit(text, before);
    else if (!besideGit.contains(text)) text->earlier.clear();
}

// The file may have had the text already, saved beside this Git by a window that has closed.
void TypedText::noteJoined(const std::shared_ptr<EditorSession>& text, TextWrite& write, const FileDigest& before) {
    if (!write.isBesideGit()) return;
    if (text->isDirty()) text->earlier.append(before);
    else awaitGit(text, before);
}

// A stash reads the files, and sets them back a moment later. What was saved in between would be nowhere, so it is looked for at
// the end.
void TypedText::awaitGit(const std::shared_ptr<EditorSession>& text, const FileDigest& before) {
    text->earlier.append(before);
    if (text->earlier.size() > mostVersions) text->earlier.remove(1);
    if (!besideGit.contains(text)) lookAfterGit(text);
}

void TypedText::lookAfterGit(const std::shared_ptr<EditorSession>& text) {
    besideGit.append(text);
    noteState(text);
    spawn(viewer.weak_from_this(), [this, text]() -> Task<> {
        AfterGit found;
        // To take a stash back may last long, say for a filter, and nothing is known before that has ended.
        std::optional<double> limit;
        const double start = seconds();
        while (found.state != AfterGit::State::Final && (!limit || seconds() < *limit)) {
            const bool isLong = seconds() - start > 10;    // a rebase waits for its editor
            co_await sleepFor(isLong ? 500ms : 50ms);
            found = co_await background([root = text->root, path = text->path, versions = text->knownVersions()] {
                return AfterGit::look(path, versions, root);
            });
            if (!besideGit.contains(text)) co_return;      // the file was opened anew
            if (mustWait(*text)) found = {};
            if (found.state == AfterGit::State::Working) limit.reset();
            else if (!limit) limit = seconds() + longestStash;
        }
        besideGit.removeOne(text);
        const bool wasLost = text->wasSetBack(found.bytes);
        text->earlier.clear();
        if (text != session) co_return wasLost ? saveLeftText(text) : noteState(text);
        updateDirty();
        if (session->isDirty()) saveBetweenWords();
    });
}

void TypedText::goOnBesideGit(const std::shared_ptr<EditorSession>& opened) {
    const auto found = std::ranges::find_if(besideGit, [&](const auto& text) { return text->isOf(opened->root, opened->path); });
    if (found == besideGit.end()) return;
    const auto text = besideGit.takeAt(found - besideGit.begin());
    if (opened->disk.fingerprint == text->disk.fingerprint) {
        opened->earlier = std::exchange(text->earlier, {});
        UnsavedTexts::all().goOn(text, opened);
        lookAfterGit(opened);
    } else if (text->mayBeSetBack()) {
        UnsavedTexts::all().leave(text);
    }
}

}  // namespace qorv
