#include "remote/KnownLogins.h"

#include <algorithm>

namespace qorv {

void KnownLogins::told(const LoginSubject& subject, const QString& answer, const QList<Asker>& givenTo) {
    if (!subject.isLasting() || answer.isEmpty()) return;
    all.removeIf([&](const Known& known) { return known.subject == subject; });
    all.append({subject, answer, givenTo});
}

KnownLogins::Answer KnownLogins::answerFor(const LoginSubject& subject, const Asker& asker) {
    const auto known = std::ranges::find(all, subject, &Known::subject);
    if (known == all.end()) return {};
    const bool isAgain =
        std::ranges::any_of(known->givenTo, [&](const Asker& before) { return before.program == asker.program; });
    if (isAgain && subject.kind != LoginSubject::Kind::account) {
        all.erase(known);
        return {.text = {}, .wasRefused = true};
    }
    known->givenTo.append(asker);
    return {.text = known->text};
}

void KnownLogins::refused(const LoginSubject& account, const QString& answer) {
    all.removeIf([&](const Known& known) {
        return known.subject.kind == account.kind && known.subject.place == account.place && known.text == answer;
    });
}

// Not every key or server is asked again in the same run.
void KnownLogins::commandEnded(const AskingCommand::Ended& ended) {
    const auto isOfIt = [&](const Asker& asker) { return asker.command == ended.number; };
    all.removeIf([&](const Known& known) {
        return ended.wasRefused && known.subject.kind != LoginSubject::Kind::account &&
               std::ranges::any_of(known.givenTo, isOfIt);
    });
    for (Known& known : all) known.givenTo.removeIf(isOfIt);
}

}  // namespace qorv
