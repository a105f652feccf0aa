// The changes of all repositories of a group in one list, as their own lists show them. What it makes of each repository is kept
// until that one changes: of a hundred, a refresh costs one.

#pragma once

#include "model/ChangeList.h"
#include "model/GroupChangeTree.h"
#include "model/Project.h"

namespace qorv {

class AppStore;

struct GroupShown;

struct GroupAsked {
    struct Member {
        GroupChangeTree::Member listed;
        ChangesAsked of;                           // its own list
        std::optional<QString> problem;            // why it cannot be read
    };
    QList<Member> members = {};                    // in the sidebar's order
    QString filter = {};
    bool isFlat = false;
    QSet<QString> folded = {};                     // ids of repository rows

    qsizetype size() const;
    bool onlyFolds(const GroupShown&) const;
};

struct GroupShown {
    struct Part {                                  // of one repository
        GroupAsked::Member of;
        QList<FileChange> files = {};              // those that the filter leaves
        QList<ChangeRow> open = {};                // below its own row, which comes first, with nothing closed
        QList<ChangeRow> rows = {};                // the same as its own list shows them
        QHash<QString, Inclusion> folders = {};    // by the row's id in its own list; sections too
    };
    GroupAsked of = {};
    QList<Part> parts = {};
    QList<ChangeRow> rows = {};
    QList<ChangeRow> open = {};                    // the same with nothing closed: the order in which one goes from file to file

    int count() const;                             // of all changes, before the filter
    Inclusion inclusion(const ChangeRow&) const;
    bool listsSame(const GroupShown&) const;
    bool operator==(const GroupShown&) const;
};

class GroupList : public ListMaker<GroupAsked, GroupShown> {
   public:
    GroupList(AppStore& store, const QString& folder);

    const QString folder;
    const QList<std::shared_ptr<Project>>& members() const { return *present; }
    Observed<bool> isMessageBeingWritten = false;  // as `MessageBox::isBeingWritten`

   private:
    GroupAsked wanted() const;
    void follow();

    AppStore& store;
    Derived<QList<std::shared_ptr<Project>>> present;
    Reader follower{[this] { follow(); }};
};

}  // namespace qorv
