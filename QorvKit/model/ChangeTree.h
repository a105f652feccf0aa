// The rows of a list of changed files: sections, folders and files. RowIds.h tells of their ids.

#pragma once

#include "git/status/FileChange.h"
#include "git/status/Inclusion.h"

#include <QHash>
#include <QSet>
#include <QStringList>

#include <functional>
#include <variant>

namespace qorv {

struct ChangeRow {
    struct Repository {                            // only in the list of a whole group
        QString title;
        std::optional<QString> branch;
        int count = 0;
        bool operator==(const Repository&) const = default;
    };
    struct Group {                                 // a section
        QString title;
        int count = 0;
        bool operator==(const Group&) const = default;
    };
    struct Directory {
        QString name;                              // "a/b/c" for a chain of folders that hold nothing else
        int count = 0;                             // of all changes below
        bool operator==(const Directory&) const = default;
    };
    using Kind = std::variant<Repository, Group, Directory, FileChange>;

    QString id;
    int depth = 0;
    Kind kind;
    bool isExpanded = true;
    bool operator==(const ChangeRow&) const = default;

    const FileChange* file() const { return std::get_if<FileChange>(&kind); }
};

namespace ChangeTree {

// `flat`: files by name, without folders. `collapsed` holds ids of rows. `sectioned`: by what Git knows of the files.
QList<ChangeRow> rows(const QList<FileChange>&, bool flat, const QSet<QString>& collapsed, const QString& filter, bool sectioned);
// Those of one section; with the key "c" and depth 0 of a list without sections.
QList<ChangeRow> fileRows(const QList<FileChange>&, const QString& key, int depth, bool flat, const QSet<QString>& collapsed);

// Open rows without what stands below the closed ones. Without any it stays the very same list.
QList<ChangeRow> folded(const QList<ChangeRow>& open, const std::function<bool(const QString& id)>& isClosed);
// The row of the next file, or with a `way` of -1 of the one before. From no file it begins at an end; the ends are ends.
const ChangeRow* fileBeside(const std::optional<QString>& file, int way, const QList<ChangeRow>& open);
// What is selected and not hidden, by a filter or in a closed folder. A `current` row that isn't among them was chosen since, as
// by a step to the next file while the list was hidden, and is the only one.
QSet<QString> selectedRows(const QSet<QString>& selected, const std::optional<QString>& current, const QList<ChangeRow>& rows);
const ChangeRow* rowAround(const ChangeRow& row, const QList<ChangeRow>& rows);      // the folder or section that it stands in

QList<FileChange> filtered(const QList<FileChange>&, const QString& filter);   // those whose path contains it

QString rowID(const FileChange&);
const FileChange* find(const QString& rowID, const QList<FileChange>&);        // into the list; null: it has none of this row
QStringList idsHiding(const QString& path, const QSet<QString>& collapsed);    // to be opened before the path can be seen
QList<FileChange> changesForRows(const QSet<QString>& rowIDs, const QList<FileChange>&);     // each once, in the order given

// How much of each section and folder goes into the next commit, by the row's id, folded rows included. In one pass: to ask
// `changesForRows` for each row takes rows × changes. Give it the changes that the filter shows, in a list with sections.
QHash<QString, Inclusion> inclusions(const QList<FileChange>&, const std::function<Inclusion(const FileChange&)>& inclusionOf);

// A submodule that stays behind, or has changes of its own, is nobody's work here: the boxes of folders
// and sections don't tick it along.
bool isApart(const FileChange&);
QList<FileChange> meantTogether(const QList<FileChange>&);             // without those, unless there is nothing else

}  // namespace ChangeTree
}  // namespace qorv
