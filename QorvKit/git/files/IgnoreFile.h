// Lines for `.gitignore` and `.git/info/exclude`.

#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv {

QString ignorePattern(const QString& path, bool isDirectory);   // a line that hides this path and no other

namespace Git {

// The file with those lines added that it lacks, its own bytes unchanged. None: nothing is missing.
std::optional<QByteArray> appendingIgnoreLines(const QStringList& lines, const QByteArray& contents);

}  // namespace Git
}  // namespace qorv
