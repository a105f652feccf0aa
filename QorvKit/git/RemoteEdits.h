// Adding, changing and removing the remotes of a repository. None of it talks to the remote itself.

#pragma once

#include "platform/location.h"

#include <QList>
#include <QString>

#include <optional>

namespace qorv::Git {

// All that Git deletes with a remote. Its fields are for `restoreRemote`.
struct RemovedRemote {
    struct Setting {
        QString key;
        std::optional<QString> value;              // none: a key without "=", which means true
        bool operator==(const Setting&) const = default;
    };
    struct Ref {
        QString name, target;                      // the target is an object, or another ref
        bool isSymbolic = false;
        bool operator==(const Ref&) const = default;
    };
    struct Tracking {
        QString branch;
        std::optional<QString> merge;
        bool tracked = false, pushedTo = false;
        bool operator==(const Tracking&) const = default;
    };
    QString name;
    QList<Setting> settings = {};
    QList<Ref> refs = {};
    QList<Tracking> tracking = {};
    bool wasPushDefault = false;
    bool operator==(const RemovedRemote&) const = default;
};

void addRemote(const QString& name, const QString& url, const Location& repo);
void setRemoteURL(const QString& name, const QString& url, const Location& repo);      // for fetching
void renameRemote(const QString& from, const QString& to, const Location& repo);
RemovedRemote removeRemote(const QString& name, const Location& repo);
void restoreRemote(const RemovedRemote& remote, const Location& repo);

}  // namespace qorv::Git
