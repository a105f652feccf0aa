#include "git/files/Backups.h"

#include "git/WorkingTree.h"
#include "platform/files/files.h"
#include "platform/files/thrownaway.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/tasks/tasks.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"
#include "remote/FullDisk.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"

#include <QRegularExpression>

namespace qorv::WorkingTree {

namespace {

// Makes a folder for copies inside of the Git directory, where moving a file there copies nothing. Each user has one, since
// several may share a repository. A folder that came with an unpacked archive is not used, nor one that is a link. What earlier
// runs have left is deleted after a week.
const QString undoFolderScript = R"sh(h=$(git rev-parse --git-path qorvel-undo) || exit 4
case $h in /*|[A-Za-z]:[/\\]*) ;; *) h=$PWD/$h;; esac
h=$h-$(id -u)
[ -d "$h" ] || [ -L "$h" ] || mkdir -m 700 -- "$h" || exit 4
if [ -L "$h" ] || [ ! -O "$h" ]; then echo "$h: not a folder of yours" >&2; exit 4; fi
cd -- "$h" || exit 4
find . ! -name . -prune -type d -name '????????' -mtime +7 -exec rm -rf -- {} + 2>/dev/null
mktemp -d "$h/XXXXXXXX")sh";

// Whether the script above has made it.
bool isUndoFolder(const QString& path) {
    static const QRegularExpression ours("/qorvel-undo-\\d+/\\w{8}$");
    return (path.startsWith('/') || hasDriveLetterPrefix(path)) && path.contains(ours);
}

// Gets the command, the folder and the paths. Brings all items at once, and only if that fails one by one, to find out which of
// them can't be brought. Goes on when the connection is lost.
const QString bringFunction = R"sh(trap '' HUP
exists() { [ -e "$1" ] || [ -L "$1" ]; }
bring() {
  how=$1 to=$2; shift 2; n=$# k=
  for f do
    if exists "$f"; then k=${k}1; set -- "$@" "$f"; else k=${k}0; fi
  done
  mkdir -- "$to"
  (shift "$n"; [ $# = 0 ] || $how -- "$@" "$to/") 2>/dev/null || {
    k=
    for f do
      [ "$n" -gt 0 ] || break
      n=$((n-1))
      if exists "$f"; then $how -- "$f" "$to/" && k=${k}1 || k=${k}e
      elif exists "$to/${f##*/}"; then k=${k}1
      else k=${k}0; fi
    done
  }
  echo "$k"
}
)sh";

std::optional<Stamp> localStamp(const QString& path) {
    const auto found = files::info(path);
    if (!found) return {};
    return Stamp{.size = found->size, .modified = QDateTime::fromMSecsSinceEpoch(found->mtime / 1'000'000, Qt::UTC)};
}

Failure notCopied(const QString& path) { return {{fill(say("“%1” could not be copied.", "无法复制“%1”。"), shownPath(path))}}; }

}  // namespace

// Prints time, checksum and size of each item; of a link the checksum of the path in it. Ordinary files are done together in two
// processes. `cksum` also prints their names, so a name with a line feed needs a call of its own.
const QString stampFunctions = R"sh(qv_stamp() {
  if [ -L "$1" ]; then s=$(readlink -- "$1" | cksum)
  elif [ -f "$1" ]; then s=$(cksum <"$1")
  elif [ -e "$1" ]; then s='0 0'
  else s=-; return; fi
  m=$($__qv_m "$1" 2>/dev/null)
  s="${m:-0} $s"
}
qv_stamps() {
  n=$# k=
  for f do
    if [ -f "$f" ] && [ ! -L "$f" ]; then
      case $f in
        *'
'*) k=$k- ;;
        *) k=${k}f; set -- "$@" "$f" ;;
      esac
    else k=$k-; fi
  done
  (shift "$n"; [ $# = 0 ] || { $__qv_m "$@" >"$__qv_d/m" && cksum "$@" >"$__qv_d/c"; }) 2>/dev/null || k=$(echo "$k" | tr f -)
  case $k in *f*) ;; *) : >"$__qv_d/m"; : >"$__qv_d/c" ;; esac
  for f do
    [ "$k" ] || break
    case $k in
      f*) read -r m <&3; read -r c z f <&4; s="$m $c $z" ;;
      *) qv_stamp "$f" ;;
    esac
    echo "$s"; k=${k#?}
  done 3<"$__qv_d/m" 4<"$__qv_d/c"
}
)sh";

QString stampLine(const std::optional<Stamp>& stamp) {
    if (!stamp) return "-";
    return fill("%1 %2 %3", stamp->modified.toSecsSinceEpoch(), stamp->checksum.value_or("0"), stamp->size);
}

std::optional<Stamp> stampIn(const QString& line) {
    const QStringList words = line.split(' ', Qt::SkipEmptyParts);
    const auto size = parseInt(words.value(2)), time = parseInt(words.value(0));
    if (words.size() != 3 || !size || !time) return {};
    return Stamp{.size = *size, .modified = QDateTime::fromSecsSinceEpoch(*time, Qt::UTC), .checksum = words[1]};
}

QString shellWords(const QStringList& paths) {
    QString text;
    for (const QString& path : paths) text += ' ' + quoteShell(path.startsWith('-') ? "./" + path : path);
    return text;
}

QStringList runOnHost(const QString& script, qsizetype count, const Location& repo) {
    const SSHTarget host = repo.sshTarget().value();
    const SSHReply reply = SSHSession::run("cd -- " + quoteShell(hostPath(repo)) + " || exit 3\n" + script, host);
    if (reply.status != 0) {
        const QString said = reply.errorText();
        if (const auto full = fullDiskIn(said, repo)) throw Failure{{*full}};
        throw Failure{{said.isEmpty() ? fill(say("The command failed on %1.", "命令在 %1 上失败了。"), host.address()) : said}};
    }
    const QStringList lines = pathFromBytes(reply.output).split('\n', Qt::SkipEmptyParts);
    if (lines.size() < count) throw Failure{{say("An answer was cut short.", "回复不完整。")}};
    return lines.first(count);
}

Location makeUndoFolder(const Location& repo) {
    const auto host = repo.sshTarget();
    if (!host) return Location::folder(newFolderForCopies());
    const QString path = runOnHost(undoFolderScript, 1, repo).first();
    if (!isUndoFolder(path)) {
        throw Failure{{fill(say("No folder for the copies could be made on %1.", "无法在 %1 上创建存放副本的文件夹。"), host->address())}};
    }
    return host->location(path);
}

QStringList backupPlaces(const QStringList& paths) {
    struct Together {
        qsizetype number = 0, count = 0;
    };
    QHash<QString, Together> folders;
    qsizetype last = 0;
    QStringList places;
    for (const QString& path : paths) {
        Together& folder = folders[parentPath(path)];
        if (folder.count++ % mostTogether == 0) folder.number = ++last;
        places.append(fill("%1/%2", folder.number, lastName(path)));
    }
    return places;
}

QString bring(const QString& command, const QStringList& paths, const QStringList& places, const Location& folder,
              const Location& repo) {
    QMap<QString, QList<qsizetype>> together;
    for (qsizetype i = 0; i < paths.size(); i++) together[parentPath(places[i])].append(i);
    QString script = bringFunction;
    QList<qsizetype> order;
    for (const auto& [name, items] : together.asKeyValueRange()) {
        QStringList sources;
        for (const qsizetype i : items) sources.append(paths[i]);
        script += fill("bring %1 %2%3\n", quoteShell(command), quoteShell(hostPath(folder.child(name))), shellWords(sources));
        order += items;
    }
    const QString answers = runOnHost(script, together.size(), repo).join("");
    QString letters(paths.size(), u'e');
    for (qsizetype i = 0; i < qMin(order.size(), answers.size()); i++) letters[order[i]] = answers[i];
    return letters;
}

QList<std::optional<Location>> copy(const QStringList& paths, const Location& undoFolder, bool contentsOnly,
                                    const Location& repo) {
    const QStringList places = backupPlaces(paths);
    const QString answers = repo.isRemote() ? bring(contentsOnly ? "cp -fp" : "cp -fpPR", paths, places, undoFolder, repo)
                                            : QString();
    QList<std::optional<Location>> copies;
    for (qsizetype i = 0; i < paths.size(); i++) {
        const Location target = undoFolder.child(places[i]);
        const QString source = repo.child(paths[i]).path();
        const bool exists = repo.isRemote() ? answers[i] != '0' : files::info(source).has_value();
        if (!exists) {
            copies.append(std::nullopt);
            continue;
        }
        if (repo.isRemote()) {
            if (answers[i] != '1') throw notCopied(paths[i]);
        } else {
            files::makeFolders(parentPath(target.path()));
            contentsOnly ? files::copyContents(source, target.path()) : files::copyItem(source, target.path());
        }
        copies.append(target);
    }
    return copies;
}

QList<std::optional<Stamp>> stamps(const QStringList& paths, const Location& repo) {
    QList<std::optional<Stamp>> all;
    if (paths.isEmpty()) return all;
    if (!repo.isRemote()) {
        for (const QString& path : paths) all.append(localStamp(repo.child(path).path()));
        return all;
    }
    QString script = stampFunctions;
    for (qsizetype i = 0; i < paths.size(); i += mostTogether)
        script += "qv_stamps" + shellWords(paths.mid(i, mostTogether)) + '\n';
    for (const QString& line : runOnHost(script, paths.size(), repo)) all.append(stampIn(line));
    return all;
}

void Record::label(const QString& name) const {
    if (root.isRemote()) return;                   // no trash there
    const QString place = join(files().path(), QString(name).replace('/', '-'));
    QList<Location> folders = moreDirectories;
    if (directory) folders.prepend(*directory);
    for (const Location& folder : folders) {
        QList<ThrownAway> copies;
        for (const Entry& entry : entries)
            if (entry.backup && isInside(entry.backup->path(), folder.path()))
                copies.append({relativePath(entry.backup->path(), folder.path()), entry.path});
        if (!copies.isEmpty()) quietly([&] { labelCopies(folder.path(), place, copies); });
    }
}

void Record::retire() const {
    if (root.isRemote()) return;                   // swept after a week
    const Shield shield;
    QList<Location> folders = moreDirectories;
    if (directory) folders.prepend(*directory);
    for (const Location& folder : folders) quietly([&] { putCopiesInTrash(folder.path()); });
}

void Record::discard() const {
    const Shield shield;
    QList<Location> folders = moreDirectories;
    if (directory) folders.prepend(*directory);
    for (const Location& folder : folders) {
        const QString path = hostPath(folder);
        if (!folder.isRemote()) {
            try {
                files::removeItem(path);
            } catch (const Error&) {               // goes with the folder of this process
            }
        } else if (isUndoFolder(path)) {
            runOnWorker(Lane::Work, nullptr, [host = *folder.sshTarget(), path] {
                try {
                    SSHSession::run("rm -rf -- " + quoteShell(path), host);
                } catch (const Error&) {           // swept after a week
                }
            });
        }
    }
}

}  // namespace qorv::WorkingTree
