// The ids of rows in lists of files. An id tells by itself what its row stands for, so that sets of them, such as a selection or
// the collapsed rows, outlive every refresh:
//
//     f:src/app/main.c       a file; with U+0001 before its path the staged half of a change
//     d:src/app              a folder in the file tree
//     d:changes:src/app      a folder in a section of a list of changes; d:c:src/app in a list without sections
//     g:staged               a section: staged, changes or unversioned
//     r:<UUID>               a repository in the list of a group

#pragma once

#include <QString>
#include <QStringBuilder>
#include <QUuid>

#include <optional>

namespace qorv::RowIds {

inline constexpr QChar stagedMark = u'\1';

inline QString file(const QString& path) { return QLatin1String("f:") % path; }
inline QString stagedFile(const QString& path) { return QLatin1String("f:") % stagedMark % path; }
inline QString folder(const QString& path) { return QLatin1String("d:") % path; }
inline QString folder(const QString& section, QStringView path) { return QLatin1String("d:") % section % u':' % path; }
inline QString section(const QString& key) { return QLatin1String("g:") % key; }
inline QString repository(const QUuid& id) { return QLatin1String("r:") % id.toString(QUuid::WithoutBraces); }

inline bool isFile(const QString& id) { return id.startsWith(QLatin1String("f:")); }
inline bool isSection(const QString& id) { return id.startsWith(QLatin1String("g:")); }
inline bool isRepository(const QString& id) { return id.startsWith(QLatin1String("r:")); }

inline std::optional<QString> filePath(const QString& id) {        // nothing for the row of anything else
    if (!isFile(id)) return {};
    return id.sliced(id.size() > 2 && id[2] == stagedMark ? 3 : 2);
}

}  // namespace qorv::RowIds
