// The user's own editor: a name to show and the command line that opens a file at a line.
//
// The command is cut into words as a shell would do it; then {file}, {line} and {column} are filled in, so a path always
// stays in one word, whatever it holds.

#pragma once

#include "platform/text/linenumber.h"

#include <QList>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv {

struct ExternalEditor {
    QString name, command;
    bool operator==(const ExternalEditor&) const = default;

    static QList<ExternalEditor> detect();         // those installed, by name. Blocks: workers only
    static QStringList searchFolders();            // blocks as well

    // Program and arguments; none when the command cannot be used. Columns count from 1.
    static std::optional<QStringList> arguments(const QString& command, const QString& file, LineNumber line, int column);
    static std::optional<QStringList> folderArguments(const QString& command, const QString& folder);

    static std::optional<QStringList> splitWords(const QString& text);     // none: a quote is left open
    static std::optional<QString> problem(const QString& command);         // for the user; none: it can be used
    static QString nameOf(const QString& command);
};

}  // namespace qorv
