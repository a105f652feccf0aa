/*
 * Turns a flat list of changes into rows in drawing order, each parent right before what stands
 * below it, and turns row ids back into changes. For the rows, files are grouped by section, put
 * into a temporary tree of folders and written out depth first. `folded`, `fileBeside` and
 * `rowAround` then need only the order and depth of the rows, with no tree. The tree and the sets
 * used for lookup hold pointers and views into the caller's lists, which have to outlive them.
 * Where nothing is left out, functions such as `filtered` and `folded` return the list they were
 * given, so that callers can tell by its shared memory that it is unchanged.
 */
#include "model/ChangeTree.h"

#include "model/RowIds.h"
#include "model/nameorder.h"
#include "platform/files/paths.h"
#include "platform/tasks/parallel.h"
#include "platform/text/language.h"

#include <QStringBuilder>

#include <map>
#include <numeric>

namespace qorv::ChangeTree {

namespace {

using Files = QList<const FileChange*>;

// The names are views into the paths of the changes, and the files are pointers to them. A
// `std::map` doesn't move its entries, so a pointer to a folder stays good while others are added.
struct Folder {
    std::map<QStringView, Folder> folders;
    Files files;

    int count() const {                            // of all changes below
        return std::accumulate(folders.begin(), folders.end(), int(files.size()),
                               [](int sum, const auto& folder) { return sum + folder.second.count(); });
    }
};

QStringView folderOf(QStringView path) {
    // "src/a/b.txt" becomes "src/a/" here and "src/a" below; "b.txt" becomes empty, which stands
    // for the root. Applied to its own result it climbs one folder at a time, until it is empty.
    path.chop(fileName(path).size() + path.endsWith('/'));
    return path.chopped(!path.isEmpty());
}

Folder folderTree(const Files& files) {
    Folder root;
    Folder* folder = &root;
    QStringView place;                             // of `folder`: files of one folder mostly follow each other
    for (const FileChange* file : files) {
        // The walk from the root is made only when the folder changes. Files in any other order
        // give the same tree, just more slowly.
        if (const auto next = folderOf(file->path); next != place) {
            place = next;
            folder = &root;
            for (QStringView name : place.tokenize(u'/', Qt::SkipEmptyParts)) folder = &folder->folders[name];
        }
        folder->files.append(file);
    }
    return root;
}

// Conflicts stand first, since the user has to decide them. A merge may list thousands of other files, which need no
// decision.
constexpr int sectionCount = 4;
// `sectionOf` returns an index into these, and the titles in `rows` have the same order. The keys
// are part of the ids of sections and folders, by which closed and selected rows are found again.
const QString sectionKeys[sectionCount] = {"conflicts", "staged", "changes", "unversioned"};

int sectionOf(const FileChange& change) {
    // Comes before the stage, so a conflicted file is listed as a conflict whatever its stage.
    if (change.kind == FileChange::Kind::conflicted) return 0;
    if (change.stage == FileChange::Stage::staged) return 1;
    return change.kind == FileChange::Kind::untracked ? 3 : 2;
}

void appendFiles(Files files, int depth, QList<ChangeRow>& rows) {
    sortByName(files, [](const FileChange* change) { return fileName(change->path); });
    for (const FileChange* change : files) rows.append({rowID(*change), depth, *change, true});
}

struct Child {
    QStringView name;
    const Folder* folder;
};

void appendFolder(const Folder& folder, const QString& prefix, int depth, const QSet<QString>& collapsed, QList<ChangeRow>& rows);

void appendChild(const Child& child, const QString& prefix, int depth, const QSet<QString>& collapsed, QList<ChangeRow>& rows) {
    const Folder* shown = child.folder;
    QString name = child.name.toString();
    // If "src" holds only "main", and that only two files, one row "src/main" with a count of 2
    // stands for both. A file beside the single folder ends the chain, since it needs a parent row
    // of its own.
    while (shown->files.isEmpty() && shown->folders.size() == 1) {
        const auto& [next, only] = *shown->folders.begin();
        name.append('/').append(next);
        shown = &only;
    }
    // The id has the whole chain, as in "d:changes:src/main". There is no row for "src" then.
    const QString id = prefix + name;
    rows.append({id, depth, ChangeRow::Directory{name, child.folder->count()}, !collapsed.contains(id)});
    if (rows.last().isExpanded) appendFolder(*shown, id + '/', depth + 1, collapsed, rows);
}

void appendFolder(const Folder& folder, const QString& prefix, int depth, const QSet<QString>& collapsed,
                  QList<ChangeRow>& rows) {
    std::vector<Child> children;
    for (const auto& [name, child] : folder.folders) children.push_back({name, &child});
    sortByName(children, &Child::name);
    constexpr qsizetype many = 32;                 // so many folders are worth a thread
    // Each stretch fills a list of its own and only reads what is shared. The lists are joined in
    // the order of the folders, so threads don't change the result.
    const auto rowsOf = [&](qsizetype from, qsizetype to) {
        QList<ChangeRow> some;
        for (qsizetype i = from; i < to; i++) appendChild(children[size_t(i)], prefix, depth, collapsed, some);
        return some;
    };
    for (auto& some : inStretches(qsizetype(children.size()), many, rowsOf)) rows.append(std::move(some));
    appendFiles(folder.files, depth, rows);
}

void appendRows(const Files& files, const QString& key, int depth, bool flat, const QSet<QString>& collapsed,
                QList<ChangeRow>& rows) {
    if (flat) return appendFiles(files, depth, rows);
    appendFolder(folderTree(files), RowIds::folder(key, u""), depth, collapsed, rows);
}

}  // namespace

QList<ChangeRow> rows(const QList<FileChange>& all, bool flat, const QSet<QString>& collapsed, const QString& filter,
                      bool sectioned) {
    // Has to live until the rows are made: the sections below point into it. The rows themselves
    // hold copies.
    const QList<FileChange> changes = filtered(all, filter);
    if (!sectioned) return fileRows(changes, "c", 0, flat, collapsed);

    Files sections[sectionCount];
    for (const FileChange& change : changes) sections[sectionOf(change)].append(&change);
    // The titles stay the same whatever the filter hides.
    bool isSplit = std::ranges::any_of(all, [](const FileChange& change) { return change.stage.has_value(); });
    const QString titles[sectionCount] = {
        say("Conflicts", "冲突"),
        say("Staged", "已暂存"),
        isSplit ? say("Unstaged", "未暂存") : say("Changes", "变更"),
        say("Unversioned Files", "未跟踪文件"),
    };

    QList<ChangeRow> rows;
    // For 1000 changes this is room for 1254 rows.
    rows.reserve(changes.size() + changes.size() / 4 + sectionCount);    // with their folders
    for (int i = 0; i < sectionCount; i++) {
        const Files& section = sections[i];
        if (section.isEmpty()) continue;
        const QString id = RowIds::section(sectionKeys[i]);
        rows.append({id, 0, ChangeRow::Group{titles[i], int(section.size())}, !collapsed.contains(id)});
        if (rows.last().isExpanded) appendRows(section, sectionKeys[i], 1, flat, collapsed, rows);
    }
    return rows;
}

QList<ChangeRow> fileRows(const QList<FileChange>& changes, const QString& key, int depth, bool flat,
                          const QSet<QString>& collapsed) {
    Files files;
    for (const FileChange& change : changes) files.append(&change);
    QList<ChangeRow> rows;
    appendRows(files, key, depth, flat, collapsed, rows);
    return rows;
}

QList<ChangeRow> folded(const QList<ChangeRow>& open, const std::function<bool(const QString& id)>& isClosed) {
    const auto hides = [&](const ChangeRow& row) { return !row.file() && isClosed(row.id); };
    // Returning `open` itself keeps its memory shared, by which `listsSame` sees that nothing has
    // changed.
    if (std::ranges::none_of(open, hides)) return open;
    QList<ChangeRow> left;
    std::optional<int> depth;                      // of the closed row above
    for (const ChangeRow& row : open) {
        // Below a row closed at depth 1, those of depth 2 and more are skipped; the next one of
        // depth 1 or 0 ends that. Closed rows inside a closed one are skipped like others.
        if (depth && row.depth > *depth) continue;
        depth.reset();
        left.append(row);
        if (!hides(row)) continue;
        left.last().isExpanded = false;
        depth = row.depth;
    }
    return left;
}

const ChangeRow* fileBeside(const std::optional<QString>& file, int way, const QList<ChangeRow>& open) {
    const auto found = std::ranges::find(open, file.value_or(QString()), &ChangeRow::id);
    const bool isThere = found != open.end() && found->file();
    // One place outside the list, so that the first step lands on its first or last row. An id
    // that belongs to a folder or section starts there as well.
    qsizetype row = isThere ? found - open.begin() : way > 0 ? -1 : open.size();
    do row += way;
    while (row >= 0 && row < open.size() && !open[row].file());
    return row >= 0 && row < open.size() ? &open[row] : nullptr;
}

const ChangeRow* rowAround(const ChangeRow& row, const QList<ChangeRow>& rows) {
    auto place = std::ranges::find(rows, row.id, &ChangeRow::id);
    while (place != rows.begin()) {
        // Parents stand before their children, so the nearest row above with a smaller depth is
        // the parent. A row of depth 0 has none.
        if ((--place)->depth < row.depth) return &*place;
    }
    return nullptr;
}

QList<FileChange> filtered(const QList<FileChange>& changes, const QString& filter) {
    const QString part = lower(trimBlanks(filter));
    if (part.isEmpty()) return changes;
    QList<FileChange> found;
    std::ranges::copy_if(changes, std::back_inserter(found), [&](const FileChange& change) {
        // The filter is in lower case, so a direct hit spares the conversion of the path. " Src/ "
        // finds "src/a" by the first test and "SRC/a" by the second.
        return change.path.contains(part) || lower(change.path).contains(part);
    });
    return found;
}

// ---------------------------------------------------------------------------------------------------------------- Row ids

QString rowID(const FileChange& change) {
    // A partly staged file is listed twice under one path, and its two rows need different ids.
    return change.isIndexHalf() ? RowIds::stagedFile(change.path) : RowIds::file(change.path);
}

const FileChange* find(const QString& rowID, const QList<FileChange>& changes) {
    const auto path = RowIds::filePath(rowID);
    // An id is two characters and the path, with one more as the mark of a staged file. For
    // "a.txt" that makes 7 or 8 characters.
    const bool isStaged = path && rowID.size() > path->size() + 2;
    const auto isMeant = [&](const FileChange& change) {
        return change.path == path && change.isIndexHalf() == isStaged;
    };
    const auto found = path ? std::ranges::find_if(changes, isMeant) : changes.end();
    return found == changes.end() ? nullptr : &*found;
}

namespace {

struct FolderID {
    QStringView key, path;                         // into the id
};

std::optional<FolderID> folderID(const QString& id) {
    // The first colon after "d:" ends the key, and later ones belong to the path: "d:changes:a:b"
    // gives "changes" and "a:b".
    const qsizetype colon = id.indexOf(':', 2);
    if (!id.startsWith("d:") || colon < 0) return {};
    return FolderID{QStringView(id).sliced(2, colon - 2), QStringView(id).sliced(colon + 1)};
}

}  // namespace

QSet<QString> selectedRows(const QSet<QString>& selected, const std::optional<QString>& current, const QList<ChangeRow>& rows) {
    // Calls itself at most once, as it passes no current row on. If the current row is hidden too,
    // the result is empty.
    if (current && !selected.contains(*current)) return selectedRows({*current}, {}, rows);
    QSet<QString> found;
    for (auto row = rows.begin(); row != rows.end() && found.size() < selected.size(); ++row) {
        if (selected.contains(row->id)) found.insert(row->id);
    }
    return found;
}

QStringList idsHiding(const QString& path, const QSet<QString>& collapsed) {
    QStringList hiding;
    for (const QString& id : collapsed) {
        auto folder = folderID(id);
        // The path doesn't tell which section the file is in, so every closed section counts, and
        // a closed folder around it counts in whichever section it is.
        bool hides = RowIds::isSection(id) || (folder && isInside(path, folder->path.toString()));
        if (hides) hiding.append(id);
    }
    return hiding;
}

QList<FileChange> changesForRows(const QSet<QString>& rowIDs, const QList<FileChange>& changes) {
    if (rowIDs.size() == 1 && RowIds::isFile(*rowIDs.begin())) {
        const FileChange* change = find(*rowIDs.begin(), changes);
        return change ? QList{*change} : QList<FileChange>();
    }
    QSet<QStringView> sections, staged, others;
    // By path, as the same folder can be selected in several sections.
    QHash<QStringView, QList<QStringView>> keysByFolder;
    for (const QString& id : rowIDs) {
        const QStringView rest = QStringView(id).mid(2);
        if (RowIds::isSection(id)) sections.insert(rest);
        if (RowIds::isFile(id)) rest.startsWith(RowIds::stagedMark) ? staged.insert(rest.mid(1)) : others.insert(rest);
        if (auto folder = folderID(id)) keysByFolder[folder->path].append(folder->key);
    }
    bool isWhole[sectionCount];
    std::ranges::transform(sectionKeys, isWhole, [&](const QString& key) { return sections.contains(key); });
    auto isBelowRow = [&](const FileChange& change, const QString& key) {
        if (keysByFolder.isEmpty()) return false;
        const QStringView path = change.path;
        // Looks up each folder above the file, for "a/b/c.txt" first "a" and then "a/b". The cost
        // depends on the depth of the path, not on how many rows are selected.
        for (qsizetype slash = path.indexOf('/'); slash >= 0; slash = path.indexOf('/', slash + 1)) {
            const auto keys = keysByFolder.value(path.first(slash));
            // Folders in a list without sections have the key "c", which fits a change of any
            // section.
            if (keys.contains(key) || keys.contains(u"c")) return true;
        }
        return false;
    };
    const auto isChosen = [&](const FileChange& change) {
        const QString& key = sectionKeys[sectionOf(change)];
        const auto& files = change.isIndexHalf() ? staged : others;
        return isWhole[sectionOf(change)] || files.contains(change.path) || isBelowRow(change, key);
    };
    if (std::ranges::all_of(changes, isChosen)) return changes;          // the same list, however long it is
    Files chosen;  // room for all of them: a list that grows would move thousands of changes each time
    for (const FileChange& change : changes)
        if (isChosen(change)) chosen.append(&change);
    QList<FileChange> found;
    found.reserve(chosen.size());
    for (const FileChange* change : chosen) found.append(*change);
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
        // Mixed is final, and an equal value adds nothing, so the climb can stop. With "src/a" on,
        // a file in "src/b" that is off makes "src" and the section mixed; the next one that is
        // off in "src/b" stops right there.
        if (*row == inclusion || *row == Inclusion::mixed) return true;
        *row = Inclusion::mixed;
        return false;
    };
    // One for each section, since changes of different sections may alternate in the list.
    std::optional<std::pair<QStringView, Inclusion>> lasts[sectionCount];
    QList<FileChange> apart;
    for (const FileChange& change : changes) {
        if (isApart(change)) {
            apart.append(change);
            continue;
        }
        const std::pair now(folderOf(change.path), inclusionOf(change));
        auto& last = lasts[sectionOf(change)];
        if (last == now) continue;                 // as the file beside it
        last = now;
        const QString& section = sectionKeys[sectionOf(change)];
        const auto& [place, inclusion] = now;
        bool isKnown = false;
        // Folders inside a chain get an entry too, although they have no row.
        for (QStringView folder = place; !folder.isEmpty() && !isKnown; folder = folderOf(folder)) {
            isKnown = add(RowIds::folder(section, folder), inclusion);
        }
        if (!isKnown) add(RowIds::section(section), inclusion);
    }
    // Submodules that are apart don't decide how a row is ticked, unless it holds nothing else.
    const QHash<QString, Inclusion> known = rows;
    // `known` is a copy from before this loop. Two such submodules, one on and one off, can make a
    // folder mixed between them, but can't change one that an ordinary file has decided. Each id
    // is tested by itself, as a folder may be unknown while the section above it is known.
    for (const FileChange& change : apart) {
        const QString& section = sectionKeys[sectionOf(change)];
        QStringList ids{RowIds::section(section)};
        for (QStringView folder = folderOf(change.path); !folder.isEmpty(); folder = folderOf(folder))
            ids.append(RowIds::folder(section, folder));
        for (const QString& id : ids)
            if (!known.contains(id)) add(id, inclusionOf(change));
    }
    return rows;
}

bool isApart(const FileChange& change) { return change.isBehind || change.isOnlyInside; }

QList<FileChange> meantTogether(const QList<FileChange>& changes) {
    // One change alone is returned even if it is apart, so a submodule can still be ticked by its
    // own row.
    if (changes.size() < 2 || std::ranges::none_of(changes, isApart)) return changes;        // the same list, however long it is
    QList<FileChange> meant = changes;
    meant.removeIf(isApart);
    return meant.isEmpty() ? changes : meant;
}

}  // namespace qorv::ChangeTree
