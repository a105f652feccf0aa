// The list of branches and tags beside the commit graph: two histories to choose from, the branches visited last, then everything
// in folders, as the slashes in the names say. Pure functions.

#pragma once

#include "git/branches/GitRef.h"

#include <QSet>

#include <array>
#include <variant>

namespace qorv {

// The refs of a repository, put in order once for all lists that are made of them. Takes a while for thousands; any thread.
class SortedRefs {
   public:
    struct Entry {
        GitRef ref;
        QStringList path;                          // "origin", "feature", "login"
        QString folded;                            // in lower case, for the filter
    };

    SortedRefs() = default;
    explicit SortedRefs(const QList<GitRef>&);

    const QList<Entry>& of(GitRef::Kind kind) const { return kinds[size_t(kind)]; }
    const GitRef* find(const QString& fullName) const;
    const GitRef* head() const;                    // the branch that is checked out here; none: HEAD is detached
    bool isEmpty() const;

   private:
    std::array<QList<Entry>, 3> kinds;
    QHash<QString, std::pair<size_t, qsizetype>> places;
};

struct BranchRow {
    struct Heading {                               // of a section
        QString key, title;
        int count;                                 // of the refs in it
        bool isOpen;
        bool operator==(const Heading&) const = default;
    };
    struct Folder {
        QString key, title;
        int count;
        bool isOpen;
        bool operator==(const Folder&) const = default;
    };
    struct History {
        QStringList refs;                          // as in `LogQuery`
        QString title, symbol;
        bool operator==(const History&) const = default;
    };

    QString id;                                    // a branch that was visited lately is there twice
    std::variant<Heading, Folder, History, GitRef> content;
    int depth = 0;
    bool fullName = false;                         // not only the last part

    const GitRef* ref() const { return std::get_if<GitRef>(&content); }
    bool hasHistory() const { return ref() || std::holds_alternative<History>(content); }
    std::optional<bool> isOpen() const {           // of a heading or folder
        if (const auto* heading = std::get_if<Heading>(&content)) return heading->isOpen;
        if (const auto* folder = std::get_if<Folder>(&content)) return folder->isOpen;
        return {};
    }
    bool operator==(const BranchRow&) const = default;
};

struct BranchListState {
    QString filter = {};
    QSet<QString> closedSections = {"tags"};
    QSet<QString> openFolders = {"remote:origin"};
    QSet<QString> closedWhileFiltering = {};       // of both, since a filter opens all that it finds; forgotten with it
    QMap<QString, bool> favorites = {};            // by full name: set or cleared by the user
    bool isDetached = false;                       // HEAD is a commit, not a branch: one without commits is no ref yet

    bool isFavorite(const GitRef&) const;          // main and master are, unless the user says otherwise
    bool filters() const;
    void find(const QString& text);                // what the filter is to be
    bool operator==(const BranchListState&) const = default;
};

QList<BranchRow> branchRows(const SortedRefs&, const QStringList& recentCheckouts, const BranchListState&);

// The keys of the folders around a branch, to be opened when it is checked out.
QStringList foldersAround(const GitRef& localBranch);

}  // namespace qorv
