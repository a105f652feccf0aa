#include "model/Meet.h"

#include "editing/TextJoin.h"

#include <algorithm>
#include <functional>
#include <ranges>
#include <utility>

namespace qorv {

namespace {

constexpr qint64 young = 5'000'000'000;            // nanoseconds that a formatter may take between reading and writing
constexpr int mostSaves = 8, mostSteps = 16, mostTries = 20;
constexpr qsizetype mostStepBytes = 16'000'000;

// A version as it would be without one of our saves. None: what was typed later belongs to the same words.
std::optional<QByteArray> versionWithout(const Save& save, const QByteArray& version) {
    return version == save.after ? save.before : joinedVersions(save.after, version, save.before);
}

// What the writer of a version had read. Our latest saves may have come too late for him: he has made his version of the one from
// which it differs least. `known`: what the file held after all of them.
QByteArray readBefore(const QList<Save>& saves, const QByteArray& known, const QByteArray& version,
                      const std::function<bool(const Save&)>& mayBeUnread) {
    QByteArray read = known, without = known, withoutAll = known;                  // the last one from this save on
    qsizetype least = differenceBetween(known, version);
    for (const Save& save : saves | std::views::reverse) {
        withoutAll = versionWithout(save, withoutAll).value_or(withoutAll);
        if (!mayBeUnread(save)) continue;
        without = versionWithout(save, without).value_or(withoutAll);
        const qsizetype difference = differenceBetween(without, version);
        if (difference > least) continue;
        least = difference;
        read = without;
    }
    return read;
}

class Meeting {
   public:
    Meeting(const Encounter& text, const FileRecord& file, Surroundings& around)
        : text(text), around(around), known(text.known), isQuiet(!file.isInDoubt() || !around.isGitAtWork()) {
        met.file = file;
    }

    Met carryOut() {
        for (int tries = 0; tries < mostTries; ++tries) {
            const auto found = around.open(text, isToBeWritten);
            if (knowsAllStashes() && isSettled(found)) break;
        }
        around.letGo();
        return met;
    }

   private:
    FileRecord& file() { return met.file; }

    // What comes after this look takes the file away from under its descriptor, so that a write harms nobody.
    bool knowsAllStashes() {
        const QStringList all = around.youngStashes();
        file().stashes.removeIf([&](const StashedChange& change) { return !all.contains(change.stash); });
        if (!all.contains(file().overruled)) file().overruled.clear();
        const auto isKnown = [&](const QString& stash) {
            return std::ranges::find(file().stashes, stash, &StashedChange::stash) != file().stashes.end();
        };
        if (std::ranges::all_of(all, isKnown)) return true;
        around.letGo();
        for (const QString& stash : all)
            if (!isKnown(stash)) file().stashes.append(around.lookInto(stash));
        std::ranges::sort(file().stashes, {}, [&](const StashedChange& change) { return all.indexOf(change.stash); });
        return false;
    }

    StashedChange* aside() {
        const auto it = std::ranges::find_if(file().stashes, &StashedChange::isOne);
        return it == file().stashes.end() || it->stash == file().overruled ? nullptr : &*it;
    }

    // False: begin anew.
    bool isSettled(const Surroundings::Found& found) {
        using State = Surroundings::Found::State;
        if (found.state == State::Gone) return end(aside() ? Met::State::Aside : Met::State::Gone);
        if (found.state == State::Unclear) return end(Met::State::Unclear);
        if (found.state == State::Refused) return met.problem = found.problem, end(Met::State::Refused);
        if (found.bytes != known && around.isGitAtWork()) return end(Met::State::Unclear);
        if (!around.isStillThere()) return false;
        // A text that was opened since knows more than the former file.
        if (found.bytes != known && around.isOther())
            if (const auto last = around.lastOfFormer()) {
                if (last->bytes != lastSeen()) meetFirst(*last, last->time - young);
                take(last->bytes, last->time - young);
            }
        if (auto* change = aside()) {
            const QByteArray whole = withBack(*change, found.bytes);
            if (!mayBeBack(*change, whole, found.bytes)) return waitFor(*change, whole, found);
            if (isBack(*change, found)) file().overruled = change->stash;
            return false;
        }
        if (found.bytes != known || found.bytes != lastSeen()) return takeIn(found);
        if (mended) return write(*mended, found.bytes) && met.state != Met::State::Together;   // which the text takes in then
        around.remember();
        forgetOldSaves();
        return text.text && met.theirs.isEmpty() ? write(*text.text, found.bytes) : end(Met::State::Together);
    }

    bool end(Met::State state) {
        met.state = state;
        return true;
    }

    static QByteArray withBack(const StashedChange& change, const QByteArray& found) {
        const QByteArray& stashed = *change.stashed;
        if (!change.before || found == change.before) return stashed;
        return joinedVersions(*change.before, stashed, found).value_or(stashed);
    }

    static QByteArray without(const StashedChange& change, const QByteArray& version) {
        const QByteArray before = change.before.value_or(QByteArray());
        return version == change.stashed ? before : joinedVersions(*change.stashed, version, before).value_or(before);
    }

    // The file has the changes, though Git keeps the stash: after `git stash apply`, or where they clash with what is there now.
    bool mayBeBack(const StashedChange& change, const QByteArray& whole, const QByteArray& found) const {
        const QByteArrayView end = "> Stashed changes";        // of the line behind them in a conflict
        const bool isInConflict = found.contains(end) && !change.stashed->contains(end);
        return (found == whole || isInConflict) && found != notBack;
    }

    // What `--keep-index` leaves in a file is staged, and goes with a later reset.
    bool isBack(const StashedChange& change, const Surroundings::Found& found) {
        around.letGo();
        notBack = found.bytes;
        return !around.isGitAtWork() && !around.isStagedSince(change.stash) && around.isStillThere();
    }

    // The text goes on from what the file will hold when the changes are back. Written now, it would keep them from that.
    bool waitFor(StashedChange& change, const QByteArray& whole, const Surroundings::Found& found) {
        // Opened since then, or nobody typed when they went: it shows what the file holds. But whoever comes back to his sentence
        // goes on behind it.
        const bool isWithout = without(change, known) == known;
        change.isDoneWithout |= isWithout && text.isGoingOn && !text.isAsRead;
        const bool lacksThem = isWithout && (change.isDoneWithout || !text.isAsRead);
        if (text.isAsked && known == (lacksThem ? found.bytes : whole)) {
            around.remember();
            if (!write(text.text.value_or(known), found.bytes)) return false;
            if (met.state == Met::State::Together) file().overruled = change.stash;
            return true;
        }
        if (!lacksThem) take(whole, found.time - young);
        const bool isTyped = text.isAsked || text.isGoingOn || text.text;
        if (lacksThem) take(found.bytes, found.time - young);
        else if (!isTyped && found.bytes != known) goOnFrom(found.bytes, known);       // the stash has all of that
        met.hasStashed = known != found.bytes;
        return end(Met::State::Aside);
    }

    // In whichever window.
    QByteArray lastSeen() const { return met.file.steps.isEmpty() ? known : met.file.steps.last().to; }

    // Who has written a version is told once, by the first text that meets it: soon nothing will tell any more that it was Git.
    bool takeIn(const Surroundings::Found& found) {
        const bool isOther = around.isOther();
        around.letGo();
        if (found.bytes != lastSeen()) {
            const qint64 checkedOut = !found.isOurs && isOther ? around.lastCheckout(found, lastSeen()) : 0;
            if (!around.isStillThere()) return false;
            if (found.isOurs) takeOurs(found);
            else meetFirst(found, std::max(found.time - young, checkedOut));
        }
        take(found.bytes, found.time - young);
        around.remember();
        return !mended && !met.theirs.isEmpty() && end(Met::State::Together);
    }

    // This version may lack words that had been saved too late for its writer. Of all texts only one that goes on from the last
    // version has them.
    void meetFirst(const Surroundings::Found& found, qint64 readUntil) {
        const QByteArray last = lastSeen(), read = readBy(last, found.bytes, readUntil);
        const QByteArray whole = mended.value_or(known == last ? read : last);
        remember(Step{last, read, found.bytes});
        mended = read == whole ? std::nullopt : joinedVersions(read, whole, found.bytes);
        if (mended == found.bytes) mended.reset();
    }

    // Another text of this program has come from `known` to that version.
    bool goesAfterOthers(const QByteArray& version) {
        QList<Met::Theirs> way;
        QByteArray next = version;
        for (const Step& step : file().steps | std::views::reverse) {
            if (step.to != next) return false;
            way.prepend({step.read, step.to});
            next = step.from;
            if (next == known) return met.theirs += way, known = version, true;
        }
        return false;
    }

    // `readUntil`: of the saves after that its writer may know nothing.
    void take(const QByteArray& version, qint64 readUntil) {
        if (version != known && !goesAfterOthers(version)) goOnFrom(version, readBy(known, version, readUntil));
    }

    // `read`: by its writer.
    void goOnFrom(const QByteArray& version, const QByteArray& read) {
        met.theirs.append({read, version});
        // Else others have got there already, from a version that they have in common.
        if (version != lastSeen()) remember(Step{known, read, version});
        known = version;
    }

    QByteArray readBy(const QByteArray& before, const QByteArray& version, qint64 readUntil) const {
        const auto mayBeUnread = [&](const Save& save) { return save.isInDoubt || save.time > readUntil; };
        const auto& saves = met.file.saves;
        return isCutOff(version, saves) ? version : readBefore(saves, before, version, mayBeUnread);
    }

    // It has arrived after all.
    void takeOurs(const Surroundings::Found& found) {
        mended.reset();
        if (found.bytes == known) return;
        met.theirs.append({found.bytes, found.bytes});
        remember(Step{known, known, found.bytes});
        remember(Save{known, found.bytes, found.time});
        known = found.bytes;
    }

    bool write(const QByteArray& now, const QByteArray& onDisk) {
        if (now == onDisk) return end(Met::State::Together);
        if (!std::exchange(isToBeWritten, true)) {
            // It may have asked for the length of the file: see `isCutOff`.
            const bool mayBeRead = !text.isAsked && around.isGitAtWork();
            return mayBeRead && end(Met::State::Unclear);
        }
        if (const auto found = around.write(now)) {
            const bool isAnother = found->state == Surroundings::Found::State::Version;        // somebody was faster
            return isAnother ? false : isSettled(*found);
        }
        isQuiet = !around.isGitAtWork() && around.isStillThere();      // in this order: a whole reset may go by between them
        const QByteArray& found = onDisk == known ? known : onDisk;      // of which there is a copy already
        remember({found, found, now});
        remember({found, now, around.now(), !isQuiet});
        forgetOldSaves();
        met.isWritten = true;
        return end(Met::State::Together);
    }

    void remember(const Step& step) {
        auto& steps = file().steps;
        steps.append(step);
        const qsizetype most = std::clamp<qsizetype>(mostStepBytes / (step.to.size() + 1), 2, mostSteps);
        if (steps.size() > most) steps.remove(0, steps.size() - most);
    }

    void remember(const Save& save) {
        auto& saves = file().saves;
        saves.append(save);
        if (saves.size() <= mostSaves) return;
        const Save oldest = saves.takeFirst();
        saves.first().before = oldest.before;
        saves.first().isInDoubt |= oldest.isInDoubt;
    }

    void forgetOldSaves() {
        if (isQuiet)
            for (Save& save : file().saves) save.isInDoubt = false;
        file().saves.removeIf([&](const Save& save) { return !save.isInDoubt && around.now() - save.time > young; });
    }

    const Encounter& text;
    Surroundings& around;
    QByteArray known;                              // by now
    bool isQuiet;
    bool isToBeWritten = false;
    std::optional<QByteArray> mended;              // the version found, with the words that it lacks
    std::optional<QByteArray> notBack;             // has the changes of a stash, which is still to take them away
    Met met;
};

}  // namespace

bool isCutOff(const QByteArray& version, const QList<Save>& saves) {
    return std::ranges::any_of(saves, [&](const Save& save) {
        const bool isAsLongAsBefore = version.size() == save.before.size() && version != save.before;
        return isAsLongAsBefore && version.size() < save.after.size() && save.after.startsWith(version);
    });
}

bool FileRecord::isInDoubt() const { return std::ranges::any_of(saves, &Save::isInDoubt); }

Met meet(const Encounter& text, const FileRecord& file, Surroundings& around) { return Meeting(text, file, around).carryOut(); }

}  // namespace qorv
