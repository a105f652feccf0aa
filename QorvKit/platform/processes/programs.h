// Installed programs that open files and folders, as desktop entries tell of them.

#pragma once

#include <QString>
#include <QStringList>

#include <optional>
#include <vector>

namespace qorv {

struct Program {
    QString path;                                  // of its desktop entry, or its own; this is what preferences store
    QString name, icon, command;
    QStringList types;                             // media types
    bool inTerminal = false;
    bool operator==(const Program&) const = default;
};

std::vector<Program> programs();                   // sorted by name. Blocks: workers only
std::optional<Program> programAt(const QString& path);     // a desktop entry or an executable file. Blocks
bool openWith(const Program&, const QStringList& paths);               // absolute paths; never through a shell

// The command line cut into words, its field codes filled word by word. A program that takes one file at a time gives one list
// for each path.
std::vector<QStringList> commandLines(const Program&, const QStringList& paths);

}  // namespace qorv
