/*
 * Decides which stored answer an asking program gets, and when an answer is dropped. `told` stores
 * an answer along with the askers that have received it, and `answerFor` adds each later one.
 * Through that record, a second question from the same program or the end of a command is traced
 * back to the answer concerned. Nothing here locks, so calls must not overlap.
 */
#include "remote/KnownLogins.h"

#include <algorithm>

namespace qorv {

static QString taskOf(const KnownLogins::Asker& asker) { return asker.task + ' ' + asker.folder; }

// The latest answer that is allowed to do this; if none is, one that isn't.
KnownLogins::Known* KnownLogins::find(const LoginSubject& subject, const Asker& asker) {
    Known* found = nullptr;
    for (Known& known : all) {
        const bool fits = known.subject == subject && (known.onlyFor.isEmpty() || known.onlyFor == asker.folder);
        if (fits && (!found || !known.forbidden.contains(taskOf(asker)))) found = &known;
    }
    return found;
}

void KnownLogins::told(const LoginSubject& subject, const QString& answer, const QList<Asker>& givenTo) {
    if (!subject.isLasting() || answer.isEmpty()) return;
    // `givenTo` must not be empty here: its last entry tells for which task and folder the answer
    // was asked.
    const Asker& asker = givenTo.last();
    const Known* before = find(subject, asker);
    // If even the best account known is forbidden to "push /home/me/app", the new one is kept for
    // /home/me/app alone, and the old one stays for other folders. Otherwise the new one is for
    // all.
    const QString onlyFor = before && before->forbidden.contains(taskOf(asker)) ? asker.folder : QString();
    all.removeIf([&](const Known& known) { return known.subject == subject && known.onlyFor == onlyFor; });
    all.append({subject, answer, givenTo, onlyFor});
}

KnownLogins::Answer KnownLogins::answerFor(const LoginSubject& subject, const Asker& asker) {
    Known* const known = find(subject, asker);
    if (!known) return {};
    const bool isAgain =
        std::ranges::any_of(known->givenTo, [&](const Asker& before) { return before.program == asker.program; });
    // A repeated question does not condemn an account: that is left to `refused`.
    if (isAgain && subject.kind != LoginSubject::Kind::account) {
        all.removeAt(known - all.data());
        return {.text = {}, .wasRefused = true};
    }
    known->givenTo.append(asker);
    return {.text = known->text, .isForbidden = known->forbidden.contains(taskOf(asker))};
}

void KnownLogins::refused(const LoginSubject& account, const QString& answer) {
    all.removeIf([&](const Known& known) {
        return known.subject.kind == account.kind && known.subject.place == account.place && known.text == answer;
    });
}

// Not every program asks again after a wrong answer: some just fail.
void KnownLogins::commandEnded(const AskingCommand::Ended& ended) {
    const auto isOfIt = [&](const Asker& asker) { return asker.command == ended.number; };
    // Has to come before the loop below, which clears the askers that are looked for here.
    all.removeIf([&](const Known& known) {
        return ended.wasRefused && known.subject.kind != LoginSubject::Kind::account &&
               std::ranges::any_of(known.givenTo, isOfIt);
    });
    for (Known& known : all) {
        for (const Asker& asker : std::as_const(known.givenTo))
            if (ended.wasForbidden && isOfIt(asker)) known.forbidden.insert(taskOf(asker));
        known.givenTo.removeIf(isOfIt);
    }
}

}  // namespace qorv
