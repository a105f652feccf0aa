/*
 * Keeps a second copy of each text that its file doesn't have yet, and looks after the texts that
 * windows have left. `keep` makes an entry and starts a timer, whose ticks let `write` store due
 * texts on a worker; `settle` ends that. The lists and the map belong to the main thread, but they
 * may change while a coroutine waits, so entries are looked up again after each wait. At the start
 * `takeUpEarlierOnes` turns the copies of earlier runs into sessions, which then go the same way
 * as texts left in this one.
 */
#include "model/UnsavedTexts.h"

#include "editing/JoinedHistory.h"
#include "git/status/FilesAside.h"
#include "model/RepositoryWork.h"
#include "model/TextFile.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace qorv {

using namespace std::chrono_literals;

namespace {

// The timer of `keep` ticks each half second, so a text kept at 0 is due at 1.2 and goes out with
// the tick at about 1.5.
constexpr double firstDelay = 1.2, leastPause = 1;         // seconds; a text is never more than two behind
// One limit for a whole call of `secure`, not for each text.
constexpr double longestWait = 3;                          // for a disk that doesn't answer
constexpr int mostHidden = 8;  // so many versions of one text that gave way are kept: some programs never stop writing a file

// The lowest first, so that the line numbers of the others stay right.
QList<EditorSession::Edit> editsFor(const QList<TheirChange>& changes, const QStringList& lines) {
    QList<EditorSession::Edit> edits;
    for (const TheirChange& change : changes | std::views::reverse) {
        const auto made = lineChange(change, lines);
        edits.append({made.from, made.removedEnd, made.inserted});
    }
    return edits;
}

// A session that looks as if the text had been typed a moment ago, in one step, into what its file was then.
UnsavedTexts::Text sessionOf(const SpareText& spare) {
    // Bytes that can't be decoded count as one empty line, so the typed text is still rebuilt.
    const auto before = EditableText::decode(spare.before).value_or(EditableText{.lines = {QString()}});
    const auto document = std::make_shared<DiffDocument>(TextBuffer::empty(), std::make_shared<TextBuffer>(before.lines),
                                                         QList<Hunk>(), LanguageSpec::text());
    const FileDigest disk = FileDigest::of(spare.before);
    document->isPlainFile = true;
    document->editing = EditInfo{.format = before.format, .crlf = before.crlf, .file = disk};
    const auto text = EditorSession::open(document, spare.root, spare.path, false);
    // Edits by line can't change how line ends are stored. Where that differs, or no changes come
    // back, the whole typed text is adopted instead.
    const bool isStoredAlike = !before.crlf && !spare.typed.crlf && before.format.newline == spare.typed.format.newline;
    const auto changes = isStoredAlike ? theirChanges(before.lines, before.lines, spare.typed.lines, {}) : std::nullopt;
    if (changes) {
        text->replaceBatch(editsFor(*changes, before.lines), {}, {});
        text->setFinalNewline(spare.typed.format.finalNewline);
    } else {
        text->adoptDiskText(spare.typed, spare.before, {});
        // Nothing unsaved lies beneath this step. Left marked, it would make `settle` hold on to
        // hidden versions for its sake.
        text->undoStack.last().hidesUnsaved = false;
    }
    // The base stays what the file was when the copy was made, not what it may hold now, and -1
    // says that no version has been saved.
    text->disk = disk;
    text->savedVersion = -1;
    return text;
}

// The task shares ownership, so the copy outlives the entry that is erased right after the call.
// Null means that no write has begun yet.
void removeSoon(const std::shared_ptr<SpareCopy>& file) {
    if (!file) return;
    spawn([file]() -> Task<> { co_await background([file] { file->remove(); }); });
}

}  // namespace

// Never destroyed: the last windows close while the program ends.
UnsavedTexts& UnsavedTexts::all() {
    static auto& only = *new UnsavedTexts;
    return only;
}

// ---------------------------------------------------------------------------------------------------- The second place

void UnsavedTexts::keep(const Text& text) {
    const auto [entry, isNew] = copies.try_emplace(text);
    // Only the first call sets the time. If each key did, steady typing would put off the first
    // write for as long as it lasts.
    if (isNew) entry->second.since = seconds();
    if (!ticking.running()) ticking = every(500ms, 50ms, [this] { writeDue(); });
}

void UnsavedTexts::settle(const Text& text) {
    const auto entry = copies.find(text);
    if (entry == copies.end()) return;
    removeSoon(entry->second.file);
    copies.erase(entry);
    // While an undo step still leads back to a version that gave way, the files of those versions
    // stay, though the text itself is saved.
    const bool stillHides = std::ranges::any_of(text->undoStack, &EditorSession::Group::hidesUnsaved);
    hidden.removeIf([&](const Hidden& other) {
        const bool isOver = other.text == text && !stillHides;
        if (isOver) removeSoon(other.file);
        return isOver;
    });
}

void UnsavedTexts::goOn(const Text& from, const Text& to) {
    if (auto entry = copies.extract(from)) {
        entry.key() = to;
        // Versions of two sessions can't be compared: if both stood at 7, the new text would pass
        // for written. With -1 it is written again.
        entry.mapped().version = -1;
        entry.mapped().found.reset();
        copies.insert(std::move(entry));
    }
    for (Hidden& other : hidden)
        if (other.text == from) other.text = to;
}

// `before` is the base from which `sessionOf` rebuilds the typing as one step. What may come back
// goes before the bytes that the session knows.
SpareText UnsavedTexts::textOf(const EditorSession& text) {
    const auto back = TextFile::of(text.root, text.path)->mayComeBack;
    return {.root = text.root, .path = text.path, .typed = {text.lines(), text.format, text.crlf},
            .before = back.value_or(text.disk.bytes), .time = seconds()};
}

void UnsavedTexts::keepHidden(const Text& text, SpareText typed) {
    // By this mark the next start puts it aside for `takeHidden` instead of making a session of
    // it.
    typed.hasGivenWay = true;
    const auto file = std::make_shared<SpareCopy>(text->path);
    if (std::ranges::count(hidden, text, &Hidden::text) >= mostHidden) {
        // New ones are appended, so the first match is the oldest: a ninth version pushes out the
        // first.
        const auto oldest = std::ranges::find(hidden, text, &Hidden::text);
        removeSoon(oldest->file);
        hidden.erase(oldest);
    }
    hidden.append({text, file, false, typed});
    spawn([this, file, typed = std::move(typed)]() mutable -> Task<> {
        co_await background([file, typed = std::move(typed)]() mutable { file->write(std::move(typed)); });
        const auto written = std::ranges::find(hidden, file, &Hidden::file);
        if (written != hidden.end()) written->unwritten.reset();
    });
}

std::shared_ptr<SpareCopy> UnsavedTexts::copyOf(const Text& text) const {
    const auto entry = copies.find(text);
    return entry == copies.end() ? nullptr : entry->second.file;
}

void UnsavedTexts::writeDue() {
    // The next `keep` starts it again.
    if (copies.empty()) return ticking.stop();
    const double now = seconds();
    for (const auto& [text, copy] : copies) {
        const bool isDue = now - copy.since >= firstDelay && now - copy.writtenAt >= leastPause;
        // `write` neither adds nor removes entries, so this loop stays valid even if the task
        // begins at once.
        if (isDue && !copy.isBeingWritten && copy.version != text->version)
            spawn([this, text]() -> Task<> { co_await write(text); });
    }
}

Task<> UnsavedTexts::write(Text text) {
    if (!copies.contains(text)) co_return;
    Copy& copy = copies[text];
    if (!copy.file) copy.file = std::make_shared<SpareCopy>(text->path);
    copy.isBeingWritten = true;
    copy.writtenAt = seconds();
    // Taken before the wait: keys typed during the write raise the text's version, so it isn't
    // taken for safe and is written once more.
    const int version = text->version;
    const auto file = copy.file;
    const bool isWritten = co_await background([file, spare = textOf(*text)]() mutable { return file->write(std::move(spare)); });
    // The text may have been saved by now, or its file may be open in a new session.
    const auto entry = std::ranges::find_if(copies, [&](const auto& other) { return other.second.file == file; });
    // Found by its file, since `goOn` may have moved the entry to another session. `copy` may be
    // gone by now and isn't used after the wait.
    if (entry == copies.end()) co_return;
    entry->second.isBeingWritten = false;
    // After a failed write the old version stays, so a later tick tries again, a second or more
    // after this attempt began.
    if (isWritten && entry->first == text) entry->second.version = version;
}

bool UnsavedTexts::isSafe(const Text& text) const {
    const auto entry = copies.find(text);
    return entry != copies.end() && entry->second.version == text->version;
}

Task<> UnsavedTexts::secure() {
    const double limit = seconds() + longestWait;
    // A list of its own, because texts may be settled or replaced during the waits below.
    std::vector<Text> all;
    for (const auto& [text, copy] : copies) all.push_back(text);
    for (const Text& text : all) {
        while (copies.contains(text) && copies[text].isBeingWritten && seconds() < limit) co_await sleepFor(10ms);
        // Still being written here means that the limit has passed.
        if (!copies.contains(text) || isSafe(text) || copies[text].isBeingWritten) continue;
        const Job writing = spawn([this, text]() -> Task<> { co_await write(text); });
        while (writing.running() && seconds() < limit) co_await sleepFor(5ms);
    }
    const auto isWaiting = [](const Hidden& other) { return other.unwritten.has_value(); };
    while (std::ranges::any_of(hidden, isWaiting) && seconds() < limit) co_await sleepFor(5ms);
}

void UnsavedTexts::secureAndWait() {
    for (auto& [text, copy] : copies) {
        // Also writes what a worker has in hand but hasn't reported yet.
        if (copy.version == text->version) continue;
        if (!copy.file) copy.file = std::make_shared<SpareCopy>(text->path);
        if (copy.file->write(textOf(*text))) copy.version = text->version;
    }
    for (Hidden& other : hidden)
        if (const auto typed = std::exchange(other.unwritten, {})) other.file->write(*typed);
}

// ---------------------------------------------------------------------------------------------------- Texts that were left

bool UnsavedTexts::leave(const Text& text) {
    // A text can be left more than once, but stands in the list once.
    if (!text->isSeen && !left.contains(text)) left.append(text);
    return !text->isSeen;
}

UnsavedTexts::Text UnsavedTexts::take(const Location& root, const QString& path) {
    const auto found = std::ranges::find_if(left, [&](const Text& text) { return text->isOf(root, path); });
    // Taking it out keeps a second window from getting it too. Its private copy stays until
    // `settle`.
    return found == left.end() ? nullptr : left.takeAt(found - left.begin());
}

const SpareCopy::Found* UnsavedTexts::found(const Text& text) const {
    const auto entry = copies.find(text);
    // Points into the entry, so it holds only until `settle` or `goOn`.
    return entry != copies.end() && entry->second.found ? &*entry->second.found : nullptr;
}

QList<SpareText> UnsavedTexts::takeHidden(const Text& opened) {
    QList<SpareText> taken;
    earlier.removeIf([&](const SpareCopy::Found& other) {
        if (other.text.root != opened->root || other.text.path != opened->path) return false;
        taken.append(other.text);
        // From here on `settle` can remove the file, and so does `end`, as it is marked as known.
        hidden.append({opened, other.copy, true});
        return true;
    });
    return taken;
}

Task<> UnsavedTexts::takeUpEarlierOnes() {
    struct Taken {
        SpareCopy::Found found;
        Text text;
        bool isGitAtWork = false;                  // a Git or hook that has put files aside goes on when this program is killed
    };
    // Reading, decoding and asking Git happen on the worker; the shared lists are touched only
    // after it has returned.
    const auto taken = co_await background([] {
        QList<Taken> all;
        for (const auto& found : SpareCopy::takeAbandoned())
            all.append({found, found.text.hasGivenWay ? nullptr : sessionOf(found.text),
                        Git::filesAside(found.text.root) == Git::FilesAside::Yes});
        return all;
    });
    for (const auto& [found, text, isGitAtWork] : taken) {
        if (!text) {
            earlier.append(found);
            continue;
        }
        // The file already holds this version, so it isn't written again until the text changes.
        copies[text] = {.file = found.copy, .version = text->version, .found = found};
        isGitAtWork ? leaveAfterGit(text) : left.append(text);
    }
}

void UnsavedTexts::leaveAfterGit(const Text& text) {
    afterGit.append(text);
    spawn([this, text]() -> Task<> {
        while (co_await background([root = text->root] { return Git::filesAside(root) == Git::FilesAside::Yes; }))
            co_await sleepFor(200ms);
        // No wait lies between these two lines, so nobody finds the text missing from both lists.
        afterGit.removeOne(text);
        left.append(text);
        const auto moment = RepositoryWork::of(text->root)->keepStill();       // when this ends, texts that were left are saved
    });
}

void UnsavedTexts::end() {
    // The others keep their files, and the next start finds them.
    for (const Hidden& other : hidden)
        if (other.isKnown) other.file->remove();
}

}  // namespace qorv
