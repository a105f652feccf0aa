// The one way in which the program runs `git`, on this computer and on SSH hosts. Everything in this folder stands on it.
//
// All functions of the namespace block and belong on workers. A cancelled run ends Git and throws `Cancelled`; clean-up and
// commands that change a working tree run under a `Shield`, and go on when this program is killed.

#pragma once

#include "platform/files/location.h"
#include "platform/processes/process.h"
#include "platform/tasks/error.h"
#include "platform/text/limitedtext.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <functional>
#include <optional>
#include <set>

namespace qorv::Git {

// Git ended with a status that the caller does not accept: `code` is the status, `text` what Git said. The lines of a
// conflict come first, since they tell more than the error after them. Thrown after a success as well where files are missing.
struct Failure : Error {};

struct RunOptions {
    std::set<int> okStatuses = {0};
    Environment environment = {};                  // wins over everything but the proxy
    std::optional<QByteArray> input = {};
    QList<std::pair<QString, QString>> settings = {};       // over those of the user; other people of the machine do not see them
    // Nobody has asked for it: nothing that the repository names is run, no question is asked, and a
    // server that says nothing for some minutes is given up.
    bool startsByItself = false;
    bool outlivesUs = false;                       // a stop ends it, but not the end of this program; always so under a Shield
};

// Runs Git in a folder and answers with its output. Throws `Failure`, `process::LaunchError` when there is no Git or no such
// folder, and `SSHError` when the host cannot be reached. Other programs hold the index for some milliseconds when they ask for
// the status: whatever changes it waits for them, for up to two seconds.
QByteArray runData(const QStringList& arguments, const Location& folder, const RunOptions& = {});
QString run(const QStringList& arguments, const Location& folder, const RunOptions& = {});        // decoded, with repair

// Several questions at once, and in one exchange with a host. Each has its answer, in their order; the
// statuses are for the caller to judge.
QList<process::Output> runTogether(const QList<QStringList>& commands, const Location& folder);

// Hands on the output as it comes (of a host: all at once), until `onChunk` answers false. The status is for the caller to judge.
process::Output stream(const QStringList& arguments, const Location& folder, const std::function<bool(QByteArrayView)>& onChunk,
                       const Environment& = {});
// The beginning of long output; throws like `run`.
LimitedText beginning(const QStringList& arguments, const Location& folder, const Environment& = {});
Failure failure(const process::Output& ended);     // for a status that the caller does not accept

// The first argument of every command that names chosen files, or "app/[id].tsx" also means app/i.tsx.
inline const char literalPathspecs[] = "--literal-pathspecs";

// Cuts a list so that no command line grows too long. An item that crosses the limit still belongs to its batch.
QList<QStringList> batches(const QStringList& paths);

// False for an empty text and for what Git would take for an option: a hostile history may offer "--output=/some/file".
bool isRevision(const QString& text);
// For commands that take any number of revisions: "--all" and its like are fine too, other options throw `Failure`.
void checkRevisions(const QStringList& revisions);
// Full or abbreviated, SHA-1 or SHA-256.
bool isObjectName(QByteArrayView text);
// The object name of the empty tree, in the format of another object name of the repository.
QString emptyTree(const QString& like);

// Looked up until it is found. Without any Git it is "/usr/bin/git", which then does not exist.
QString executablePath();
// The user's network proxy for all later runs; nothing or blank: none.
void setProxy(const std::optional<QString>& proxy);

}  // namespace qorv::Git
