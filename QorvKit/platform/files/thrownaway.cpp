/*
 * Collects copies of files in a folder of their own and later moves them to the trash under their
 * old names. newFolderForCopies() makes the folder and labelCopies() records where each copy came
 * from. putCopiesInTrash() reads that label, rebuilds the tree and hands it over as one entry.
 */
#include "platform/files/thrownaway.h"

#include "platform/files/files-inside.h"
#include "platform/files/trash.h"

#include <stdlib.h>

namespace qorv {

namespace {

constexpr char labelName[] = ".label";             // its parts end with a NUL: the place, then copy and path of each file

QString folderOf(const QString& processFolder) { return join(processFolder, u"copies"_qs); }

}  // namespace

QString newFolderForCopies() {
    const QString parent = folderOf(processTemporaryFolder());
    files::makeFolders(parent, 0700);
    QByteArray folder = pathToBytes(join(parent, u"XXXXXX"_qs));
    // mkdtemp replaces the six X in the buffer itself, so `folder` then holds the real name.
    if (mkdtemp(folder.data())) return pathFromBytes(folder);
    throw files::failure("A folder for copies could not be made in “%1”: %2.", "无法在“%1”中新建存放副本的文件夹：%2。", parent);
}

void labelCopies(const QString& folder, const QString& place, const QList<ThrownAway>& files) {
    // No path can contain a NUL, so it separates them without escaping.
    QByteArray label = pathToBytes(place) + '\0';
    for (const auto& [copy, path] : files) label += pathToBytes(copy) + '\0' + pathToBytes(path) + '\0';
    files::createFile(join(folder, QString::fromLatin1(labelName)), label, 0600);
}

void putCopiesInTrash(const QString& folder) {
    constexpr qint64 mostBytes = 100 << 20;
    const QByteArray label = files::read(join(folder, QString::fromLatin1(labelName)), mostBytes).bytes;
    if (!label.isEmpty()) {
        const QList<QByteArray> parts = label.split('\0');
        const QString place = pathFromBytes(parts.first()), entry = join(folder, lastName(place));
        // The last NUL leaves an empty part at the end: one file gives 4 parts, and the loop stops
        // after i = 1.
        for (qsizetype i = 1; i + 1 < parts.size(); i += 2) {
            const QString copy = join(folder, pathFromBytes(parts[i])), file = join(entry, pathFromBytes(parts[i + 1]));
            if (!files::info(copy)) continue;      // an undo has taken it, or somebody was interrupted here
            files::makeFolders(parentPath(file), 0700);
            files::moveItem(copy, file);
        }
        // Also true when an interrupted run had already moved the copies here.
        if (files::info(entry)) putInTrash(entry, place);
    }
    // Comes last: if a move throws, folder and label remain for another try.
    files::removeItem(folder);
}

bool putAllCopiesInTrash(const QString& processFolder) {
    bool isAll = true;
    for (const files::Entry& entry : files::list(folderOf(processFolder)).value_or(std::vector<files::Entry>())) {
        try {
            putCopiesInTrash(join(folderOf(processFolder), entry.name));
        } catch (const Error&) {                   // the next start tries it again
            // One failure does not keep the other folders from being handled.
            isAll = false;
        }
    }
    return isAll;
}

}  // namespace qorv
