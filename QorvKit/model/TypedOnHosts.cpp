// What is typed in files on hosts: its way there, and what becomes of it when the host says no.

#include "editing/TextJoin.h"
#include "git/comparing/SideBytes.h"
#include "git/stashes/Stash.h"
#include "model/LatelyTyped.h"
#include "model/RepositoryWork.h"
#include "model/SavedThere.h"
#include "model/SpareCopy.h"
#include "model/TextAsTyped.h"
#include "model/TypedText.h"
#include "model/UnsavedTexts.h"
#include "model/ViewerModel.h"
#include "platform/tasks/tasks.h"
#include "platform/text/hash.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/HooksThere.h"
#include "remote/LostAnswers.h"

namespace qorv {

using namespace std::chrono_literals;

// The text counts as saved as soon as it is on its way, until the host says otherwise.
void TypedText::send(const Text& text) {
    sent.modify([&](auto& all) { all.append(text); });
    noteState(text);
    spawn(viewer.weak_from_this(), [this, text]() -> Task<> {
        const auto arrived = guard(viewer.shared_from_this(), [this, text] {
            sent.modify([&](auto& all) { all.removeOne(text); });
            text == session ? updateDirty() : noteState(text);
        });
        const int version = text->version;
        const QByteArray known = text->disk.fingerprint;
        const auto copy = UnsavedTexts::all().copyOf(text);
        const auto digest = co_await background([copy, typed = TextAsTyped::of(*text)]() mutable {
            const auto bytes = typed.encode();
            const auto digest = bytes ? std::optional(FileDigest::of(*bytes, true)) : std::nullopt;
            if (copy && digest) copy->expect(digest->fingerprint);
            return digest;
        });
        if (!digest) {
            ++refusals[text->root];
            refuse(text, cannotBeEncoded());
        } else if (mustWait(*text) || text->savedVersion >= version) {
            updateDirty();                         // it is saved at the end of Git's work, or a later one has taken its place
        } else if (known != text->disk.fingerprint) {
            saveSoon();                            // another program's version has come in meanwhile
        } else if (digest->fingerprint == known && !LostAnswers::areLeft(text->root.child(text->path))) {
            text->savedVersion = version;          // typed and taken back
            text == session ? updateDirty() : finishLeft(text);
        } else {
            co_await deliver(text, *digest, version);
        }
    });
}

Task<> TypedText::deliver(Text text, FileDigest digest, int version) {
    const QByteArray held = text->disk.bytes;
    const auto expected = HostFiles::Expected::checksum(text->disk.checksum, held);
    text->markSaved(digest, version);
    const int number = ++text->remoteWritesSent;
    auto writes = HostFiles::startWriteInPlace(digest.bytes, text->root.child(text->path), expected);
    updateDirty();
    if (text == session) viewer.noteFile(HostFiles::stamp(text->path, text->root));
    HostFiles::WriteOutcome answer = co_await std::move(writes);
    const auto before = number == text->remoteWritesSent ? co_await stashedThere(text, answer) : std::nullopt;
    if (answer.kind == HostFiles::WriteOutcome::Kind::written) {
        SavedThere::note(text->root.child(text->path), held, digest.bytes);
        text->confirmed = digest;
        text->waitsForHost = false;
        LatelyTyped::note(*text);
        if (!mustWait(*text)) text->hasGitWorked = false;
        if (text == session) {
            isAskedOfHost = false;
            stashedSince = 0;
        } else if (number == text->remoteWritesSent) {
            finishLeft(text);
        }
        if (onFileWritten) onFileWritten(text->root);
    } else if (number == text->remoteWritesSent) {     // a later write carries this text too
        if (answer.hook > 0) {
            const auto work = RepositoryWork::of(text->root);
            holdUntilEnded(work->keepStill(RepositoryWork::Whose::Others), answer.hook, *text->root.sshTarget());
        }
        const auto readBy = co_await background([=, saved = SavedThere::about(text->root, text->path)] {
            const bool isOther = answer.kind == HostFiles::WriteOutcome::Kind::changed;
            return isOther ? saved.readBy(held, answer.bytes) : std::nullopt;
        });
        sendingFailed(text, answer, before, readBy);
    }
}

// If a script has stashed the changes of the file there: what it was before them. They may come back while Git is asked: then the
// outcome is what the file has by now.
Task<std::optional<QByteArray>> TypedText::stashedThere(const Text& text,
                                                        HostFiles::WriteOutcome& outcome) const {
    using Kind = HostFiles::WriteOutcome::Kind;
    const bool isOther = outcome.kind == Kind::changed || outcome.kind == Kind::gone;
    if (!isOther || !text->confirmed || text->hasGitWorked) co_return std::nullopt;
    auto now = outcome.kind == Kind::gone ? std::nullopt : std::optional(outcome.bytes);
    std::optional<QByteArray> before;
    std::tie(before, now) = co_await background([=, root = text->root, path = text->path, was = text->confirmed->bytes] {
        for (auto [found, looks] = std::pair(now, 1);; ++looks) {
            const auto before = Git::beforeStash(path, was, found, root);
            const auto next = before ? std::nullopt : HostFiles::readRegularFile(root.child(path));
            if (!next || next == found || looks == 5) return std::pair(before, found);
            found = next;
        }
    });
    if (now) outcome = {.kind = Kind::changed, .bytes = *now};
    co_return before;
}

void TypedText::meetStashThere(const Text& text, const std::optional<QByteArray>& before) {
    if (text != session) return finishLeft(text);
    if (std::exchange(isAskedOfHost, false) && before) {
        text->disk = FileDigest::of(*before, true);
        text->confirmed = text->disk;
        return void(saveUnasked());
    }
    ++refusals[text->root];
    tellOfStash();
    saveSoon();
    updateDirty();
}

void TypedText::sendingFailed(const Text& text, const HostFiles::WriteOutcome& outcome,
                              const std::optional<QByteArray>& beforeStash, const std::optional<QByteArray>& readBy) {
    using Kind = HostFiles::WriteOutcome::Kind;
    const auto confirmed = text->confirmed;
    text->revertToConfirmed();
    if (mustWait(*text)) {                         // at the end it is saved again
        if (text != session) UnsavedTexts::all().leave(text);
        return updateDirty();
    }
    if (beforeStash) return meetStashThere(text, outcome.kind == Kind::changed ? beforeStash : std::nullopt);
    if (const auto* found = UnsavedTexts::all().found(text)) {
        if (outcome.kind == Kind::changed && found->isIn(outcome.bytes)) {
            UnsavedTexts::all().left.removeOne(text);
            return UnsavedTexts::all().settle(text);
        }
        if (outcome.kind == Kind::gone) return throwAway(text);
    }
    const bool hasWaited = confirmed && outcome.bytes == confirmed->bytes;             // for a write that was refused
    if (outcome.kind == Kind::changed && !hasWaited) {
        // Whoever waits for the text waits for the joined one.
        if (text != session && joinUnseen(*text, outcome.bytes, readBy)) return send(text);
        if (text == session && viewer.adoptOutsideChange({SideBytes::State::read, outcome.bytes, outcome.bytes.size()}, readBy))
            return void(saveUnasked());
    }
    ++refusals[text->root];
    if (text != session) {
        if (text->isDirty()) keepUnsaved(text, Announce::Yes);
        return;
    }
    updateDirty();
    const bool isKnown = std::exchange(text->waitsForHost, outcome.isUnanswered);
    if (outcome.kind == Kind::failed) {
        if (!isKnown || !outcome.isUnanswered) viewer.toast(fill(say("Not saved: %1", "保存失败：%1"), outcome.message));
    } else if (outcome.kind == Kind::gone) {
        tellGone();
    } else if (hasWaited) {
        saveSoon();
    }
}

// A formatter there has read the file before the last save, and writes it now that nobody looks at it any more: what it lacks is
// written into it. Until somebody types there again, or Git works there for this program.
void TypedText::lookBackThere(const Text& text) {
    const auto saved = SavedThere::about(text->root, text->path);
    if (saved.saves.isEmpty()) return;
    spawn(viewer.weak_from_this(), [this, saved, known = text->disk.bytes]() -> Task<> {
        const auto work = RepositoryWork::of(saved.root);
        const Location file = saved.root.child(saved.path);
        const auto isOver = [&, times = work->timesStill()] {
            const auto latest = SavedThere::about(saved.root, saved.path).saves;
            const bool isTypedIn = session && session->isOf(saved.root, saved.path) && session->isDirty();
            return isTypedIn || times != work->timesStill() || (!latest.isEmpty() && latest.last().after != known);
        };
        for (int looks = 0; looks < 3; ++looks) {
            co_await sleepFor(3s);
            if (isOver()) co_return;
            const auto [found, whole] = co_await background([&] {
                const auto found = HostFiles::readRegularFile(file);
                const auto readBy = found && found != known ? saved.readBy(known, *found) : std::nullopt;
                return std::pair(found, readBy ? joinedVersions(*readBy, known, *found) : std::nullopt);
            });
            if (!whole || whole == found) continue;
            if (isOver()) co_return;
            co_await HostFiles::startWriteInPlace(*whole, file, HostFiles::Expected::checksum(posixChecksum(*found), *found));
            if (onFileWritten) onFileWritten(saved.root);
            co_return;
        }
    });
}

void TypedText::askHostAgain() {
    const bool isMeant = session && session->waitsForHost && session->isDirty() && !session->marked;
    if (isMeant && !isOnItsWay() && !mustWait(*session)) send(session);
}

}  // namespace qorv
