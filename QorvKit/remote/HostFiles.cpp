#include "remote/HostFiles.h"

#include "platform/files/paths.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"

#include <algorithm>
#include <mutex>

#include <sys/stat.h>

namespace qorv::HostFiles {

namespace {

// Folder and paths. First the time, then a line for each item that exists: kind and mode, size, both times, inode
// and name. After a zero byte, Git counts the lines of the files that are neither large nor binary. A few
// processes serve all, since a thousand take seconds to start.
const QString surveyText = R"sh(cd -- %1 2>/dev/null || exit 3
set --%2
date +%s
case $__qv_m in
  *-c*) stat -c '%f %s %Y %Z %i %n' "$@" ;;
  *) stat -f '%Xp %z %m %c %i %N' "$@" ;;
esac 2>/dev/null
printf '\0'
find "$@" -prune -type f -size -524289c -exec \
  git -c core.quotepath=false -c grep.fullName=false --literal-pathspecs )sh"
                           R"sh(grep --no-index --no-color -I -c -z '' -- {} + 2>/dev/null
exit 0)sh";

const QString attributesScript =
    R"sh(if [ -L %1 ]; then t=l; elif [ -d %1 ]; then t=d; elif [ -f %1 ]; then t=f; elif [ -e %1 ]; then t=o; else exit 3; fi
w=0; [ -w %1 ] && w=1; x=0; s=0
case $(ls -ld %1) in ???[xs]*) x=1 ;; esac
[ $t = f ] && s=$(wc -c <%1 | tr -d ' ')
printf '%s %s %s %s %s\n' $t $w $x "$s" "$($__qv_m %1 2>/dev/null)")sh";

// Folder, folders in it. "d" or "f", a name and a zero byte for each item; a zero byte more at the end of each folder.
const QString listScript = R"sh(cd -- %1 || exit 3
for d in%2; do
  for f in "$d"/* "$d"/.[!.]* "$d"/..?*; do
    if [ -d "$f" ]; then t=d; elif [ -e "$f" ] || [ -L "$f" ]; then t=f; else continue; fi
    printf '%s%s\0' $t "${f##*/}"
  done
  printf '\0'
done)sh";

// What was found out about the files of hosts, by the key of the repository and the path.
struct Stamps {
    std::mutex lock;
    QMap<QString, QMap<QString, QString>> ofRepository;
    int unsettled = 0;                             // files that had just changed: each look finds another stamp
};
Stamps& stamps() {
    static auto& all = *new Stamps;                // never destroyed: a worker may be busy with it when the program ends
    return all;
}

std::optional<QByteArray> outputOf(const QString& script, const SSHTarget& target) {
    try {
        const SSHReply reply = SSHSession::run(script, target);
        if (reply.status == 0) return reply.output;
    } catch (const SSHError&) {
        // As good as no answer.
    }
    return {};
}

std::optional<QByteArray> readLocal(const QString& path, files::Links links) {
    const files::Contents contents = files::read(path, mostBytes, links);
    return contents.state == files::ReadState::Read ? std::optional(contents.bytes) : std::nullopt;
}

// With "./" in front, no name is taken for an option or for anything else.
QString arguments(const QStringList& paths) {
    QString text;
    for (const QString& path : paths) text += ' ' + quoteShell("./" + path);
    return text;
}

QStringList firstOf(const QStringList& paths) { return paths.first(qMin(paths.size(), qsizetype(1000))); }

// The first part of the answer to a survey.
class SurveyedItems {
   public:
    explicit SurveyedItems(QByteArrayView text)
        : rest(text.sliced(text.indexOf('\n') + 1)), now(text.chopped(rest.size()).trimmed().toLongLong()) {}

    // To be called in the order of the question. A name may hold any byte, line feeds too.
    std::optional<Survey> take(const QString& path) {
        const QByteArray name = " ./" + pathToBytes(path) + '\n';
        const qsizetype end = rest.first(qMin(rest.size(), name.size() + 100)).indexOf(name);
        if (end < 0) return {};                    // there is no such item
        const QList<QByteArray> fields = rest.first(end).toByteArray().split(' ');
        rest = rest.sliced(end + name.size());
        if (fields.size() != 5 || (fields[0].toUInt(nullptr, 16) & S_IFMT) != S_IFREG) return {};
        const files::FileInfo info{.size = fields[1].toLongLong(),
                                   .mtime = fields[2].toLongLong(),
                                   .changed = fields[3].toLongLong(),
                                   .inode = fields[4].toULongLong()};
        // The host's clock counts seconds.
        return Survey{.size = info.size, .version = info.changed + 2 > now ? 0 : files::versionOf(info)};
    }

   private:
    QByteArrayView rest;
    qint64 now;                                    // there
};

// "name", a zero byte, the number and a line feed for each file that has lines.
QMap<QString, int> lineCounts(QByteArrayView answer) {
    QMap<QString, int> counts;
    while (!answer.isEmpty()) {
        const qsizetype nameEnd = answer.indexOf('\0'), end = answer.indexOf('\n', qMax(nameEnd, qsizetype(0)));
        if (nameEnd < 0 || end < 0) break;
        counts[pathFromBytes(answer.first(nameEnd))] = answer.sliced(nameEnd + 1, end - nameEnd - 1).toInt();
        answer = answer.sliced(end + 1);
    }
    return counts;
}

files::Kind kindOf(const QString& letter) {
    if (letter == "f") return files::Kind::File;
    if (letter == "d") return files::Kind::Folder;
    return letter == "l" ? files::Kind::Link : files::Kind::Other;
}

std::optional<Attributes> localAttributes(const QString& path) {
    const auto found = files::info(path);
    if (!found) return {};
    return Attributes{.kind = found->kind,
                      .writable = files::isWritable(path),
                      .executable = (found->mode & 0100) != 0,
                      .size = found->size,
                      .modified = double(found->mtime) / 1e9};
}

}  // namespace

std::optional<QByteArray> read(const Location& location) {
    const auto target = location.sshTarget();
    if (!target) return readLocal(location.path(), files::Links::Follow);
    return outputOf(fill("[ -f %1 ] || exit 3; cat -- %1", quoteShell(hostPath(location))), *target);
}

std::optional<QByteArray> readRegularFile(const Location& location) {
    const auto target = location.sshTarget();
    if (!target) return readLocal(location.path(), files::Links::Refuse);
    return outputOf(fill("[ -f %1 ] && [ ! -L %1 ] || exit 3; cat -- %1", quoteShell(hostPath(location))), *target);
}

QMap<QString, Names> list(const QStringList& folders, const Location& repo) {
    QMap<QString, Names> found;
    const auto add = [&](const QString& folder, const QString& name, bool isFolder) {
        if (name != ".git") found[folder][name] = isFolder;
    };
    for (const QString& folder : folders) found[folder];
    const auto target = repo.sshTarget();
    if (target && !folders.isEmpty()) {
        const auto output = outputOf(fill(listScript, quoteShell(hostPath(repo)), arguments(folders)), *target);
        auto folder = folders.begin();
        for (const QByteArray& item : output.value_or(QByteArray()).split('\0')) {
            if (folder == folders.end()) break;
            if (item.isEmpty()) ++folder;
            else add(*folder, pathFromBytes(item.sliced(1)), item[0] == 'd');
        }
        return found;
    }
    for (const QString& folder : folders) {
        const QString place = join(repo.path(), folder);
        for (const files::Entry& entry : files::list(place).value_or(std::vector<files::Entry>())) {
            const bool isLink = entry.kind == files::Kind::Link;
            add(folder, entry.name, isLink ? files::isFolder(join(place, entry.name)) : entry.kind == files::Kind::Folder);
        }
    }
    return found;
}

QString surveyScript(const QStringList& paths, const Location& repo) {
    return fill(surveyText, quoteShell(hostPath(repo)), arguments(firstOf(paths)));
}

QMap<QString, Survey> surveyIn(const QByteArray& output, const QStringList& paths) {
    const qsizetype end = output.indexOf('\0');
    if (end < 0) return {};
    SurveyedItems items(QByteArrayView(output).first(end));
    const QMap<QString, int> lines = lineCounts(QByteArrayView(output).sliced(end + 1));
    QMap<QString, Survey> surveys;
    for (const QString& path : firstOf(paths)) {
        auto found = items.take(path);
        if (!found) continue;
        if (found->size == 0) found->lines = 0;
        if (lines.contains(path)) found->lines = lines[path];
        surveys[path] = *found;
    }
    return surveys;
}

QMap<QString, Survey> survey(const QStringList& paths, const Location& repo) {
    const auto target = repo.sshTarget();
    if (!target || paths.isEmpty()) return {};
    return surveyIn(outputOf(surveyScript(paths, repo), *target).value_or(QByteArray()), paths);
}

void remember(const QMap<QString, Survey>& survey, const Location& repo) {
    QMap<QString, QString> texts;
    std::lock_guard guard(stamps().lock);
    for (const auto& [path, found] : survey.asKeyValueRange())
        texts[path] = found.version ? QString::number(found.version) : QStringLiteral("new %1").arg(++stamps().unsettled);
    stamps().ofRepository[repo.projectKey()] = texts;
}

QString stamp(const QString& path, const Location& repo) {
    if (repo.isRemote()) {
        std::lock_guard guard(stamps().lock);
        return stamps().ofRepository.value(repo.projectKey()).value(path, "remote");
    }
    const auto found = files::target(join(repo.path(), path));
    return found ? QString::number(files::versionOf(*found)) : QString(stampOfNone);
}

std::optional<Attributes> attributes(const Location& location) {
    const auto target = location.sshTarget();
    if (!target) return localAttributes(location.path());
    const auto output = outputOf(fill(attributesScript, quoteShell(hostPath(location))), *target);
    const QStringList fields = decode(output.value_or(QByteArray())).simplified().split(' ');
    if (fields.size() < 4) return {};
    return Attributes{.kind = kindOf(fields[0]),
                      .writable = fields[1] == "1",
                      .executable = fields[2] == "1",
                      .size = parseInt(fields[3]).value_or(0),
                      .modified = parseDouble(fields.value(4)).value_or(0)};
}

}  // namespace qorv::HostFiles
