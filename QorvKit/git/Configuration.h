// The settings of a repository, as `git config -z` lists them.

#pragma once

#include "platform/files/location.h"
#include "platform/processes/environment.h"

#include <QList>
#include <QString>

#include <optional>

namespace qorv::Git {

struct ConfigEntry {
    QString section, subsection, variable;         // "branch.feature.x.merge": the middle may hold dots, and its case counts
    std::optional<QString> value;                  // none: a key without "=", which means true

    QString key() const { return section + '.' + (subsection.isEmpty() ? "" : subsection + '.') + variable; }
    bool operator==(const ConfigEntry&) const = default;
};

// The entries whose keys begin with one of the sections, in order. `scope` is empty for all files that Git reads, or "--local".
QList<ConfigEntry> configEntries(const QString& sections, const QString& scope, const Location& repo,
                                 const Environment& environment = {});

// Only those that the repository brings along, also by files that it includes: a question to Git, and what its answer says.
QStringList questionAboutOwnEntries(const QString& sections);
QList<ConfigEntry> ownEntries(QByteArrayView answer);

// The file in which they stand, in small letters, wherever the Git folder of a working tree lies: only on this computer. To look
// whether it may hold a setting at all costs no process; it may also be in a file that this one names.
QByteArray ownConfiguration(const Location& repo);
bool mayName(const char* setting, const QByteArray& ownConfiguration);

}  // namespace qorv::Git
