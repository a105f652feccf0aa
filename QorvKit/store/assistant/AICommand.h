// The user's own AI tool: a shell command that reads a prompt and prints an answer. It always runs on this computer, as written.
// What comes from a repository reaches it on its input alone. These functions block: workers only.

#pragma once

#include "platform/files/location.h"
#include "platform/tasks/error.h"

#include <QByteArray>
#include <QStringList>

#include <optional>

namespace qorv::AICommand {

struct Failure : Error {
    QString output = {};                           // what the command had to say
};

// In the folder of a local repository. Throws `Failure`; a stop ends everything that the command has started.
QString run(const QString& command, const QByteArray& prompt, const Location& repo);

QString displayName(const QString& command);       // of the program, without its folder
std::optional<QString> cleanOutput(QString answer);                      // without fences, colours and labels; none when empty
QStringList suggestedCommands(const QString& searchPath);                // for the known tools that are there

}  // namespace qorv::AICommand
