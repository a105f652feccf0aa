// Git and its hooks write to one error output. A test that a hook runs may say "Connection refused", and Git has said nothing of
// the kind. So Git notes there, too, when each hook begins and how it ends: what stands between is the hook's.

#pragma once

#include "platform/processes/environment.h"

#include <QByteArray>
#include <QString>

#include <optional>

namespace qorv {

// For a Git that may start hooks. The notes go to this descriptor, which leads to the errors, wherever those of a hook lead.
constexpr int notesOfHooks = 7;
Environment notingHooks(Environment);

struct WhoSaid {
    QByteArray git;
    struct Hook {
        QString name;                              // "pre-commit"
        QByteArray words;
    };
    std::optional<Hook> refusal;                   // the hook that has ended the command
    bool isNoted = false;                          // else all that was said counts as Git's: it is too old, or wasn't asked
};
WhoSaid whoSaid(const QByteArray& errors);

// A server and its hooks may say anything as well. What Git hands on from them is for people, and tells nothing of this side.
QString withoutServer(const QString& said);

}  // namespace qorv
