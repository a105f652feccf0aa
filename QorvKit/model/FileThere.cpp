/*
 * Deals with a file on a host in whole exchanges: `look` fetches a snapshot into `seen`, `open`
 * sorts it into a state, and `write` sends a new text together with a checksum of the bytes last
 * seen. `begin` has to come first, as it clears the marks of the meeting before. `isGitAtWork` and
 * `open` can share one look, which `lastLook` keeps track of.
 */
#include "model/FileThere.h"

#include "git/comparing/EditLimits.h"
#include "git/stashes/Stash.h"
#include "model/HalfWritten.h"
#include "platform/text/hash.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/HostFiles.h"
#include "remote/LostAnswers.h"

#include <QDateTime>

#include <algorithm>
#include <utility>

namespace qorv {

static QString notSaved(const QString& reason) { return fill(say("Not saved: %1", "保存失败：%1"), reason); }

void FileThere::begin(const Encounter& text, qint64 own, const std::function<void(const QByteArray&)>& toExpect) {
    FilePlace::begin(text, own, toExpect);
    known = text.known;
    // `lastSeen` is not reset here: it carries over from one meeting to the next, and `open` dates
    // changes by it.
    lastLook = Look::None;
    wasToBeWritten = isReplaced = isUnanswered = false;
    git.reset();
    stamp = HostFiles::stamp(path, root);
}

void FileThere::look() {
    seen = SeenThere::look(path, root, known, std::max(mostEditedBytes, qint64(known.size())));
    isUnanswered = seen.state == SeenThere::State::Unanswered;
    git = seen.git;
    isReplaced = false;
    lastLook = Look::Unused;
}

FileThere::Found FileThere::open(const Encounter& text, bool isToBeWritten) {
    // Before it is written the host compares it anyway.
    const bool isOnlyToBeWritten = isToBeWritten && !std::exchange(wasToBeWritten, isToBeWritten);
    // A look that nobody has used yet is taken as it is, so asking for Git first costs no second
    // exchange.
    if (lastLook != Look::Unused && !isOnlyToBeWritten) look();
    lastLook = Look::Used;
    constexpr qint64 second = 1'000'000'000;
    // Others may have written it several times since the last look. What the first of them had read counts.
    const qint64 changed = lastSeen > 0 ? std::min(seen.changed, lastSeen) : seen.changed;
    Found found{.bytes = seen.bytes, .time = changed * second};
    if (!seen.problem.isEmpty()) found.problem = notSaved(seen.problem);
    switch (seen.state) {
        case SeenThere::State::Gone: found.state = Found::State::Gone; return found;
        case SeenThere::State::Refused:
        case SeenThere::State::Unanswered: found.state = Found::State::Refused; return found;
        case SeenThere::State::Text: break;
    }
    // What was sent of another text of this program is like any other version, but that text has to complete it first.
    const auto sent = found.bytes == known ? std::nullopt : LostAnswers::whatExplains(root.child(path), found.bytes);
    // A text whose answer was lost is known by its digest, and then counts neither as a part nor
    // as half written.
    found.isOurs = sent && text.unanswered.contains(sha256Digest(*sent));
    const bool isPart = sent && !found.isOurs && found.bytes != *sent && seen.now - seen.changed < 10;
    // Changed at 100 and seen at 103 may be little more than two seconds apart, so the age is 2.
    // It never falls below 0.
    const auto age = std::chrono::seconds(std::max<qint64>(seen.now - seen.changed - 1, 0));       // it counts whole ones
    const bool isHalf = isPart || (!found.isOurs && isHalfWritten(found.bytes, known, age));
    found.state = isHalf ? Found::State::Unclear : Found::State::Version;
    return found;
}

std::optional<FileThere::Found> FileThere::write(const QByteArray& text) {
    using Kind = HostFiles::WriteOutcome::Kind;
    // This comes before the exchange, since a write may arrive there although its answer does not.
    expect(text);
    const auto expected = HostFiles::Expected::checksum(posixChecksum(seen.bytes), seen.bytes);
    const auto outcome = HostFiles::writeInPlace(text, root.child(path), expected);
    switch (outcome.kind) {
        case Kind::written:
            seen.now = lastSeen = outcome.time;
            isReplaced = outcome.isInDoubt;
            git.reset();
            return {};
        case Kind::changed: return Found{.state = Found::State::Version, .bytes = outcome.bytes};
        case Kind::gone: return Found{.state = Found::State::Gone};
        case Kind::failed: break;
    }
    isUnanswered = outcome.isUnanswered;
    // Without a hook, a Git that the last look found stays in `git`, and the outcome is unclear
    // instead of refused.
    if (outcome.hook > 0) git = outcome.hook;
    return Found{.state = git ? Found::State::Unclear : Found::State::Refused, .problem = notSaved(outcome.message)};
}

bool FileThere::isGitAtWork() {
    if (lastLook == Look::None) look();
    return git.has_value();
}

QStringList FileThere::youngStashes() {
    // `ownStashes` goes by the clock here, `seen` by that of the host: if 1000 here is 1005 there,
    // 990 becomes 995.
    const qint64 ahead = seen.now - QDateTime::currentSecsSinceEpoch();
    return Git::youngStashes(seen.stashes, seen.log, ownStashes + ahead, seen.now);
}

}  // namespace qorv
