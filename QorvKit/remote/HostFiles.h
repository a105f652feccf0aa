// Files of a repository, wherever it lies: on this computer or on a host. Blocks, but for `stamp`.
// Nothing here throws: a host that cannot be reached reads as "nothing there", so code that would delete or overwrite
// something on such an answer asks `SSHSession::run` instead.

#pragma once

#include "platform/files/files.h"
#include "platform/files/location.h"

#include <QByteArray>
#include <QMap>
#include <QStringList>

#include <optional>

#include <sys/types.h>

namespace qorv::HostFiles {

inline constexpr qint64 mostBytes = qint64(1) << 31;                     // larger local files are neither read nor written

struct Survey {
    qint64 size = 0;
    size_t version = 0;                            // as of `files::versionOf`; 0: just changed, it may do so again unseen
    std::optional<int> lines = {};                 // none: large or binary
};

// What the caller believes that the file holds before it is written.
struct Expected {
    enum class Kind { any, absent, checksum };
    Kind kind = Kind::any;
    QString text = {};                             // of `posixChecksum`
    std::optional<QByteArray> bytes = {};          // that have it, if at hand: a write that breaks off is recognised by them

    static Expected any() { return {}; }
    static Expected absent() { return {.kind = Kind::absent, .bytes = QByteArray()}; }
    static Expected checksum(const QString& text, const std::optional<QByteArray>& bytes = {}) {
        return {Kind::checksum, text, bytes};
    }
};

struct WriteOutcome {
    enum class Kind {
        changed,  // not in the expected state and left alone; `bytes` is what it holds
        failed,   // `message` tells the user why
        written,
        gone,     // a checksum was expected, and there is no such file any more
    };
    Kind kind = Kind::failed;
    QByteArray bytes = {};
    QString message = {};
    bool isUnanswered = false;                     // failed, and the host has not said so itself: later it may do better
    pid_t hook = 0;                                // failed, since that one works in the files there: see `holdUntilEnded`
    qint64 time = 0;                               // written: then, in seconds since 1970, by the host's clock
    bool isInDoubt = false;                        // written, but a Git at work there may write over it
    bool operator==(const WriteOutcome&) const = default;
};

struct Attributes {
    files::Kind kind = files::Kind::Other;
    bool writable = false;
    bool executable = false;                       // by its mode, also where the disk allows no programs
    qint64 size = 0;
    double modified = 0;                           // seconds since 1970; 0: unknown
    bool operator==(const Attributes&) const = default;
};

std::optional<QByteArray> read(const Location& location);                // through links
std::optional<QByteArray> readRegularFile(const Location& location);     // no links

// What stands in each of these folders, without Git's own; true: it is a folder itself, be it behind a link. What cannot be read
// is empty. One exchange.
using Names = QMap<QString, bool>;
QMap<QString, Names> list(const QStringList& folders, const Location& repo);

// Puts other contents into the same file, so that its owner, mode and hard links stay. Makes missing folders. Every later command
// to a host waits for that.
WriteOutcome writeInPlace(const QByteArray& bytes, const Location& location, const Expected& expected);

// The first 1000 files in one exchange, without links and folders. Always empty for local repositories.
QMap<QString, Survey> survey(const QStringList& paths, const Location& repo);
// The same as a part of a longer exchange: what to run there for at least one path, and what its output says.
QString surveyScript(const QStringList& paths, const Location& repo);
QMap<QString, Survey> surveyIn(const QByteArray& output, const QStringList& paths);
void remember(const QMap<QString, Survey>& survey, const Location& repo);        // for `stamp`, in place of what it had
// Changes when the file changes. Asks no host: a file there has the stamp of its last remembered survey, else "remote".
QString stamp(const QString& path, const Location& repo);
inline constexpr QLatin1String stampOfNone("missing");     // of no file, on this computer

std::optional<Attributes> attributes(const Location& location);          // of a link itself

}  // namespace qorv::HostFiles
