// Adding, changing and removing the remotes of a repository. None of it talks to the remote itself.

#pragma once

#include "platform/files/location.h"

#include <QList>
#include <QString>

#include <optional>

namespace qorv::Git {

// All that Git deletes with a remote. Its fields are for `restoreRemote`.
struct RemovedRemote {
    struct Setting {
        QString key;
        std::optional<QString> value;              // none: a key without "=", which means true
    };
    struct Ref {
        QString name, object, target;              // the target is another ref, or empty
    };
    QString name;
    QList<Setting> settings = {};                  // of branches that follow it too, in their order
    QList<Ref> refs = {};
};

void addRemote(const QString& name, const QString& url, const Location& repo);
void setRemoteURL(const QString& name, const QString& url, const Location& repo);      // for fetching
void renameRemote(const QString& from, const QString& to, const Location& repo);
RemovedRemote removeRemote(const QString& name, const Location& repo);
// Refuses when there is a remote of that name again. What has been set up anew since stays as it is.
void restoreRemote(const RemovedRemote& remote, const Location& repo);

}  // namespace qorv::Git
