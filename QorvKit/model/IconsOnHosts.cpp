// Looking for an icon takes hundreds of questions, and a host answers each only after the way there and back. So it tells once
// what is there, and the search goes through a sketch of the repository on this computer: the names of its pictures, and the
// beginnings of those that stand where icons do.

#include "git/Fields.h"
#include "git/Git.h"
#include "git/comparing/SideBytes.h"
#include "model/IconPatterns.h"
#include "model/IconReferences.h"
#include "model/IconSearch.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"

#include <QSet>

#include <algorithm>

namespace qorv::IconSearch {

namespace {

constexpr qint64 beginning = 32 * 1024;            // mostly the whole icon

// Folder, files, and how much of each: its size, a line feed and its bytes.
const QString beginningsScript = R"sh(cd -- %1 || exit 3
for f in%2; do
  s=0; [ -f "$f" ] && [ ! -L "$f" ] && [ -r "$f" ] && s=$(($(head -c %3 "$f" | wc -c)))
  echo $s
  [ $s = 0 ] || head -c $s "$f"
done)sh";

struct Sketch {
    explicit Sketch(const Location& repo) : repo(repo) {}
    ~Sketch() {
        quietly([this] { files::removeItem(place); });
    }
    Sketch(const Sketch&) = delete;
    Sketch& operator=(const Sketch&) = delete;

    // Whatever a host calls a path, nothing is written anywhere else.
    void put(const QString& path, const QByteArray& bytes) const {
        const QString file = standardPath(join(folder, path));
        if (!isInside(file, folder)) return;
        files::makeFolders(parentPath(file));
        files::removeItem(file);
        files::createFile(file, bytes);
    }

    void readBeginnings(const QStringList& paths) {
        QStringList next;
        QString words;
        for (const QString& path : paths) {
            if (next.size() == 200 || isRead.contains(path)) continue;
            isRead.insert(path);
            next.append(path);
            words += ' ' + quoteShell("./" + path);
        }
        if (next.isEmpty()) return;
        const QString script = fill(beginningsScript, quoteShell(hostPath(repo)), words, beginning);
        const QByteArray output = SSHSession::run(script, *repo.sshTarget()).output;
        QByteArrayView rest = output;
        for (const QString& path : std::as_const(next)) {
            const qsizetype start = rest.indexOf('\n') + 1, size = rest.first(start).trimmed().toLongLong();
            if (start == 0 || size > rest.size() - start) return;            // one of them has just been changed
            put(path, rest.sliced(start, size).toByteArray());
            rest = rest.sliced(start + size);
        }
    }

    void complete(const QString& path) const {
        const auto known = files::info(join(folder, path));
        if (known && known->size == beginning)
            put(path, readWorkingFile(repo.child(path), LinkContents::None, largestFile).bytes);
    }

    const Location repo;
    const QString place = newLocalFolder();
    const QString folder = join(place, repo.name());           // whose name may be that of its icon
    QSet<QString> isRead = {};
};

struct Names {
    QStringList pictures, telling;                 // telling: of files that may name an icon
};

Names namesIn(const Location& repo) {
    QStringList pictures = {"ls-files", "-z", "--"}, telling = pictures;
    for (const char* ending : {"png", "svg", "ico", "icns", "webp", "jpg"}) pictures.append(QString(":(icase)*.") + ending);
    for (const char* name : {"app.json", "app.config.json", "package.json", "pubspec.yaml", "manifest.json", "index.html",
                             "*.webmanifest", "*.csproj", "project.godot"})
        telling += {QString(":(glob,icase)") + name, QString(":(glob,icase)*/") + name};
    const auto answers = Git::runTogether({pictures, telling}, repo);
    Names names{Git::namesIn(answers[0].out), Git::namesIn(answers[1].out)};
    // Thousands are no icons, but the contents of a site or a game, and lie deeper.
    std::ranges::stable_sort(names.pictures, {}, [](const QString& path) { return path.count('/'); });
    names.pictures = names.pictures.first(std::min<qsizetype>(names.pictures.size(), 3000));
    return names;
}

}  // namespace

std::optional<QImage> findOnHost(const Location& repo, int mostPixels) {
    const auto [pictures, telling] = namesIn(repo);
    Sketch sketch(repo);
    for (const QString& path : pictures) sketch.put(path, {});
    IconPatterns patterns(sketch.folder);
    QStringList standing = telling;
    for (const QStringList& tier : iconTiers())
        for (const QString& pattern : tier) standing += patterns.files(pattern);
    sketch.readBeginnings(standing);
    IconPatterns complete(sketch.folder);
    sketch.readBeginnings(manifestIcons(sketch.folder, complete) + webIcons(sketch.folder));
    return find(sketch.folder, mostPixels, [&](const QString& path) { sketch.complete(path); });
}

}  // namespace qorv::IconSearch
