// Tags, here and on remotes. Nothing ever replaces a tag that exists.

#pragma once

#include "platform/files/location.h"

#include <QSet>
#include <QString>

#include <optional>

namespace qorv::Git {

// The problem with a name that the user types; none: fine.
std::optional<QString> tagNameProblem(const QString& name, const QSet<QString>& existing);

void createTag(const QString& name, const QString& at, const Location& repo);
void deleteTag(const QString& name, const Location& repo);
void takeTagBack(const QString& name, const QString& at, const Location& repo);      // made at that commit; refuses if it moved
std::optional<QString> tagTarget(const QString& name, const Location& repo);         // for restoring the tag; none on failure
void restoreTag(const QString& name, const QString& at, const Location& repo);       // with its message, if it had one

// The tag as it was seen at that commit; refuses if it has moved.
void pushTag(const QString& name, const QString& at, const QString& remote, const Location& repo);

struct RemoteTag {
    QString object;
    QString commit;                                // the same, unless the tag has a message
};
std::optional<RemoteTag> remoteTag(const QString& name, const QString& remote, const Location& repo);      // asks the server
// Unless it has become another one since it was seen.
void deleteRemoteTag(const QString& name, const QString& seen, const QString& remote, const Location& repo);

}  // namespace qorv::Git
