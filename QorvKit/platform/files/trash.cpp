#include "platform/files/trash.h"

#include "platform/files/files-inside.h"

#include <QDateTime>

namespace qorv {

namespace {

Error notTrashed(const QString& path, int code = errno) {
    return files::failure("“%1” could not be moved to the Trash: %2.", "无法将“%1”移到回收站：%2。", path, code);
}

// One of the trash folders of the system: `files` holds the items, `info` for each of them a note on where it came from.
struct Trash {
    QString folder;
    QString root;                                  // notes name places below it; empty: in full
};

bool makePrivate(const QString& folder) {
    try {
        files::makeFolders(folder, 0700);
    } catch (const Error&) {
        return false;
    }
    // A folder that somebody else laid out, or a link to one, is no place for private files.
    struct stat found;
    return lstat(pathToBytes(folder).constData(), &found) == 0 && S_ISDIR(found.st_mode) && found.st_uid == getuid();
}

bool prepare(const Trash& trash) {
    const QString items = join(trash.folder, u"files"_qs), notes = join(trash.folder, u"info"_qs);
    return makePrivate(trash.folder) && makePrivate(items) && makePrivate(notes);
}

Trash homeTrash() {
    const QString data = pathFromBytes(qgetenv("XDG_DATA_HOME"));
    return {join(data.startsWith(u'/') ? data : join(homeFolder(), u".local/share"_qs), u"Trash"_qs), {}};
}

quint64 deviceOf(const QString& folder) {
    const auto found = files::target(folder);
    return found ? found->device : 0;
}

// The topmost folder on the same disk.
QString mountOf(QString folder) {
    const quint64 device = deviceOf(folder);
    while (folder != u"/" && deviceOf(parentPath(folder)) == device) folder = parentPath(folder);
    return folder;
}

// The trash for what stands in `folder`: moving within one disk is quick and needs no space.
Trash trashFor(const QString& folder) {
    const Trash home = homeTrash();
    const bool homeWorks = prepare(home);
    if (homeWorks && deviceOf(home.folder) == deviceOf(folder)) return home;
    const QString mount = mountOf(folder), user = QString::number(getuid());
    const QString shared = join(mount, u".Trash"_qs);
    const auto found = files::info(shared);
    const bool sharedIsSafe = found && found->kind == files::Kind::Folder && found->mode & S_ISVTX;
    if (const Trash trash{join(shared, user), mount}; sharedIsSafe && prepare(trash)) return trash;
    if (const Trash trash{join(mount, u".Trash-"_qs + user), mount}; prepare(trash)) return trash;
    if (homeWorks) return home;
    throw Error{say("There is no Trash that could take it.", "没有可用的回收站。")};
}

QByteArray noteOn(const QString& path, const Trash& trash) {
    const QString place = trash.root.isEmpty() ? path : relativePath(path, trash.root);
    return "[Trash Info]\nPath=" + percentEncode(pathToBytes(place), "/-._~").toLatin1() +
           "\nDeletionDate=" + QDateTime::currentDateTime().toString(u"yyyy-MM-ddTHH:mm:ss").toLatin1() + '\n';
}

// "notes.txt", "notes 2.txt", … The note's name is ten bytes longer and must fit too.
QString nameInTrash(const QString& name, int attempt) {
    const QString number = attempt > 1 ? u' ' + QString::number(attempt) : QString();
    const QString end = extension(name).isEmpty() ? QString() : u'.' + extension(name);
    if (pathToBytes(name).size() + number.size() <= 240) return stem(name) + number + end;
    return cutBytes(name, 200) + number;
}

QString itemPath(const QString& trashFolder, const QString& name) { return join(trashFolder, u"files/"_qs + name); }
QString notePath(const QString& trashFolder, const QString& name) {
    return join(trashFolder, u"info/"_qs + name + u".trashinfo"_qs);
}

// Writing the note is what takes a name: others may be at work in the same trash.
QString takeName(const QString& item, const QString& place, const Trash& trash) {
    for (int attempt = 1;; attempt++) {
        const QString name = nameInTrash(lastName(item), attempt);
        if (files::info(itemPath(trash.folder, name))) continue;
        try {
            files::createFile(notePath(trash.folder, name), noteOn(place, trash), 0600);
            return name;
        } catch (const Error& problem) {
            if (problem.code != EEXIST) throw;
        }
    }
}

// Takes the note away again when its item did not arrive.
struct Arrival {
    QString item, note;
    ~Arrival() {
        if (!files::info(item)) unlink(pathToBytes(note).constData());
    }
};

}  // namespace

QString putInTrash(const QString& path, const QString& place) {
    if (!files::info(path)) throw notTrashed(path, ENOENT);
    const QString folder = realPath(parentPath(path).isEmpty() ? u"."_qs : parentPath(path));
    const QString item = join(folder, lastName(path));
    const Trash trash = trashFor(folder);
    if (item == trash.folder || isInside(trash.folder, item) || isInside(item, trash.folder)) throw notTrashed(path, EINVAL);
    try {
        const QString name = takeName(item, place.isEmpty() ? item : place, trash);
        const Arrival arrival{itemPath(trash.folder, name), notePath(trash.folder, name)};
        files::moveItem(item, arrival.item);
        return arrival.item;
    } catch (const Error& problem) {
        throw notTrashed(path, problem.code);
    }
}

void takeBack(const QString& where, const QString& to) {
    files::makeFolders(parentPath(to));            // the folder may have gone with its last file
    files::moveItem(where, to);
    const QString folder = parentPath(where);
    if (lastName(folder) == u"files") unlink(pathToBytes(notePath(parentPath(folder), lastName(where))).constData());
}

}  // namespace qorv
