#include "model/ChangeTree.h"

#include "model/nameorder.h"
#include "platform/language.h"
#include "platform/paths.h"

#include <map>

namespace qorv::ChangeTree {

namespace {

struct Folder {
    std::map<QStringView, Folder> folders;
    QList<const FileChange*> files;
    int count = 0;                                 // of all changes below
};

Folder folderTree(const QList<FileChange>& changes) {
    Folder root;
    for (const FileChange& change : changes) {
        Folder* folder = &root;
        auto names = QStringView(change.path).split('/', Qt::SkipEmptyParts);
        if (!names.isEmpty()) names.removeLast();
        for (QStringView name : names) {
            folder = &folder->folders[name];
            folder->count++;
        }
        folder->files.append(&change);
    }
    return root;
}

QString sectionKey(const FileChange& change) {
    if (change.stage == FileChange::Stage::staged) return "staged";
    return change.kind == FileChange::Kind::untracked ? "unversioned" : "changes";
}

void appendFiles(QList<const FileChange*> files, int depth, QList<ChangeRow>& rows) {
    sortByName(files, [](const FileChange* change) { return fileName(change->path); });
    for (const FileChange* change : files) rows.append({rowID(*change), depth, *change, true});
}

void appendFolder(const Folder& folder, const QString& prefix, int depth, const QSet<QString>& collapsed,
                  QList<ChangeRow>& rows) {
    std::vector<std::pair<QStringView, const Folder*>> children;
    for (const auto& [name, child] : folder.folders) children.emplace_back(name, &child);
    sortByName(children, [](const auto& child) { return child.first; });
    for (const auto& [first, child] : children) {
        const Folder* shown = child;
        QString name = first.toString();
        while (shown->files.isEmpty() && shown->folders.size() == 1) {
            const auto& [next, only] = *shown->folders.begin();
            name.append('/').append(next);
            shown = &only;
        }
        const QString id = prefix + name;
        rows.append({id, depth, ChangeRow::Directory{name, child->count}, !collapsed.contains(id)});
        if (rows.last().isExpanded) appendFolder(*shown, id + '/', depth + 1, collapsed, rows);
    }
    appendFiles(folder.files, depth, rows);
}

}  // namespace

QList<ChangeRow> rows(const QList<FileChange>& all, bool flat, const QSet<QString>& collapsed, const QString& filter,
                      bool sectioned) {
    const QList<FileChange> changes = filtered(all, filter);
    if (!sectioned) return fileRows(changes, "c", 0, flat, collapsed);

    QHash<QString, QList<FileChange>> sections;
    for (const FileChange& change : changes) sections[sectionKey(change)].append(change);
    // The titles stay the same whatever the filter hides.
    bool isSplit = std::ranges::any_of(all, [](const FileChange& change) { return change.stage.has_value(); });
    const std::pair<QString, QString> titles[] = {
        {"staged", say("Staged", "已暂存")},
        {"changes", isSplit ? say("Unstaged", "未暂存") : say("Changes", "变更")},
        {"unversioned", say("Unversioned Files", "未跟踪文件")},
    };

    QList<ChangeRow> rows;
    for (const auto& [key, title] : titles) {
        const QList<FileChange> section = sections.value(key);
        if (section.isEmpty()) continue;
        const QString id = "g:" + key;
        rows.append({id, 0, ChangeRow::Group{title, int(section.size())}, !collapsed.contains(id)});
        if (rows.last().isExpanded) rows.append(fileRows(section, key, 1, flat, collapsed));
    }
    return rows;
}

QList<ChangeRow> fileRows(const QList<FileChange>& changes, const QString& key, int depth, bool flat,
                          const QSet<QString>& collapsed) {
    QList<ChangeRow> rows;
    if (flat) {
        QList<const FileChange*> files;
        for (const FileChange& change : changes) files.append(&change);
        appendFiles(files, depth, rows);
    } else {
        appendFolder(folderTree(changes), "d:" + key + ':', depth, collapsed, rows);
    }
    return rows;
}

QList<FileChange> filtered(const QList<FileChange>& changes, const QString& filter) {
    const QString part = lower(trimBlanks(filter));
    if (part.isEmpty()) return changes;
    QList<FileChange> found;
    std::ranges::copy_if(changes, std::back_inserter(found),
                         [&](const FileChange& change) { return lower(change.path).contains(part); });
    return found;
}

QList<FileChange> files(const QList<ChangeRow>& rows) {
    QList<FileChange> found;
    for (const ChangeRow& row : rows) {
        if (const FileChange* change = row.file()) found.append(*change);
    }
    return found;
}

// ---------------------------------------------------------------------------------------------------------------- Row ids

static constexpr QChar stagedMark = u'\1';

QString rowID(const FileChange& change) {
    return change.stage == FileChange::Stage::staged ? "f:" + (stagedMark + change.path) : "f:" + change.path;
}

QString pathOfRow(const QString& fileRowID) { return fileRowID.sliced(fileRowID.startsWith("f:" + QString(stagedMark)) ? 3 : 2); }

namespace {

struct FolderID {
    QStringView key, path;                         // into the id
};

std::optional<FolderID> folderID(const QString& id) {
    const qsizetype colon = id.indexOf(':', 2);
    if (!id.startsWith("d:") || colon < 0) return {};
    return FolderID{QStringView(id).sliced(2, colon - 2), QStringView(id).sliced(colon + 1)};
}

}  // namespace

QStringList idsHiding(const QString& path, const QSet<QString>& collapsed) {
    QStringList hiding;
    for (const QString& id : collapsed) {
        auto folder = folderID(id);
        bool hides = id.startsWith("g:") || (folder && isInside(path, folder->path.toString()));
        if (hides) hiding.append(id);
    }
    return hiding;
}

QList<FileChange> changesForRows(const QSet<QString>& rowIDs, const QList<FileChange>& changes) {
    QHash<QStringView, QList<QStringView>> keysByFolder;
    for (const QString& id : rowIDs) {
        if (auto folder = folderID(id)) keysByFolder[folder->path].append(folder->key);
    }
    auto isBelowRow = [&](const FileChange& change, const QString& key) {
        if (keysByFolder.isEmpty()) return false;
        const QStringView path = change.path;
        for (qsizetype slash = path.indexOf('/'); slash >= 0; slash = path.indexOf('/', slash + 1)) {
            const auto keys = keysByFolder.value(path.first(slash));
            if (keys.contains(key) || keys.contains(u"c")) return true;
        }
        return false;
    };
    QList<FileChange> found;
    std::ranges::copy_if(changes, std::back_inserter(found), [&](const FileChange& change) {
        const QString key = sectionKey(change);
        return rowIDs.contains("g:" + key) || rowIDs.contains(rowID(change)) || isBelowRow(change, key);
    });
    return found;
}

QHash<QString, Inclusion> inclusions(const QList<FileChange>& changes,
                                     const std::function<Inclusion(const FileChange&)>& inclusionOf) {
    QHash<QString, Inclusion> rows;
    // Whether the row knew that already. Then all rows above it do, too.
    auto add = [&](const QString& id, Inclusion inclusion) {
        auto row = rows.find(id);
        if (row == rows.end()) {
            rows.insert(id, inclusion);
            return false;
        }
        if (*row == inclusion || *row == Inclusion::mixed) return true;
        *row = Inclusion::mixed;
        return false;
    };
    for (const FileChange& change : changes) {
        const Inclusion inclusion = inclusionOf(change);
        const QString key = sectionKey(change);
        add(rowID(change), inclusion);
        QString folder = "d:" + key + ':' + change.path;
        bool isKnown = false;
        while (!isKnown && folder.lastIndexOf('/') > 0) {
            folder.truncate(folder.lastIndexOf('/'));
            isKnown = add(folder, inclusion);
        }
        if (!isKnown) add("g:" + key, inclusion);
    }
    return rows;
}

}  // namespace qorv::ChangeTree
