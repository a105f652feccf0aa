// How a `git` child is started on this computer: which program, with which options and environment.

#pragma once

#include "git/Git.h"

namespace qorv::Git {

process::Spawn localCommand(const QStringList& arguments, const QString& folder, const RunOptions& run);

QString hostCommand(const QStringList& arguments, const Location& folder);     // for a script that runs on its host

// Stand before every command, local or remote.
QStringList leadingOptions();

// What our runs bring along, whatever the configuration says; those of a command on this computer, or on a host.
using Setting = std::pair<QString, QString>;
QList<Setting> ownSettings(const QString& command, bool isHere, bool startsByItself = false);
Environment ownVariables(const QStringList& arguments, const Location& folder, const RunOptions&);
// Adds settings to those that `environment` brings along in GIT_CONFIG_COUNT and its like. Unlike `-c`, they are neither in the
// argument list nor seen by other users of the machine.
Environment withSettings(const QList<Setting>&, Environment environment);

std::optional<QString> subcommand(const QStringList& arguments);
bool isNetworkCommand(const QStringList& arguments);
bool isChange(const QStringList& arguments);                 // of anything; all others merely look, as far as anybody knows
bool locksIndexOnce(const QStringList& arguments);           // before it changes anything
bool locksIndexInSteps(const QStringList& arguments);        // and leaves a half where it cannot have it in between

}  // namespace qorv::Git
