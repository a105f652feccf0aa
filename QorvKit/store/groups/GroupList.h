// The changes of all repositories of a group in one list. What it makes of each repository is kept until that one changes: of a
// hundred, a refresh costs one.

#pragma once

#include "git/status/Inclusion.h"
#include "model/GroupChangeTree.h"
#include "model/Project.h"

#include <map>
#include <memory>

namespace qorv {

class AppStore;

class GroupList {
   public:
    GroupList(AppStore& store, const QString& folder);

    // A view that reads any of it while it is built is built anew when that changes.
    const QList<std::shared_ptr<Project>>& members() const { return *listed; }           // in the sidebar's order
    const QList<ChangeRow>& rows() const { return *all; }
    Inclusion inclusion(const ChangeRow&) const;
    int changeCount() const;                       // before the filter

    const QString folder;

   private:
    struct Member {
        std::shared_ptr<Project> project;
        Derived<QList<ChangeRow>> rows;            // below its own row, which comes first, as if that were open
        Derived<QHash<QString, Inclusion>> inclusions;                   // of sections and folders, by their id in its own list
    };
    Member& member(const std::shared_ptr<Project>&) const;
    QList<ChangeRow> rowsOf(const Project&) const;

    AppStore& store;
    Derived<QList<std::shared_ptr<Project>>> listed;
    Derived<QList<ChangeRow>> all;
    mutable std::map<QUuid, std::unique_ptr<Member>> made;
};

}  // namespace qorv
