// What the Quick Open popup shows: the files, commands, branches or stashes that match what is typed, and what choosing one of
// them does. Files are ranked on workers while the last list stays. Return waits for the new one, and what is typed right after
// it waits for the file. Later keys belong to the search that is still there, and end the waiting.

#pragma once

#include "git/branches/GitRef.h"
#include "git/stashes/StashEntry.h"
#include "git/status/FileChange.h"
#include "platform/input/keysahead.h"
#include "platform/tasks/errand.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/taskslot.h"
#include "platform/tasks/timers.h"
#include "platform/text/linenumber.h"
#include "store/AppCommand.h"
#include "view/focustoken.h"

#include <QUuid>

#include <memory>
#include <optional>
#include <variant>

namespace qorv {

class AppStore;
class Project;

class QuickOpenModel : public std::enable_shared_from_this<QuickOpenModel> {
   public:
    enum class Scope { all, files, actions, recent, branches, stashes };

    // `positions` are those of the typed letters, as in `Fuzzy::Ranked`.
    struct File {
        QUuid projectID;
        QString path;
        QList<int> positions = {};
        std::optional<FileChange::Kind> kind = {}; // of its change in the working tree
    };
    struct Ref {
        GitRef ref;
        QList<int> positions = {};                 // in its short name
    };
    struct Revision {                              // to compare with, if there is such a commit
        QString text;
    };
    struct Stash {
        StashEntry entry;
        QList<int> positions = {};                 // in its short message, and behind it
    };
    struct LocalChanges {                          // which can be stashed
        int count;
    };
    using Item = std::variant<File, AppCommand, Ref, Revision, Stash, LocalChanges>;
    static QString idOf(const Item&);

    struct Query {
        QString text;
        std::optional<LineNumber> line = {};
        bool operator==(const Query&) const = default;
    };
    static Query parse(const QString& typed);      // "main.c:42"

    std::weak_ptr<AppStore> store;

    Observed<Scope> scope = Scope::all;
    Observed<QString> query;                       // written by `setQuery`
    Observed<QList<Item>, Always> items;
    Observed<int> selected = 0;
    Observed<int> generation = 0;                  // grows with each new list
    Observed<bool> isIndexing = false;             // what is to be searched is still being read
    Observed<QString> problem;                     // why it could not be read, or only what was known before
    Observed<FocusToken> focusToken;               // of the search field

    void open(Scope);                              // makes it ready; the store shows it
    void setScope(Scope);
    void cycleScope(int step);                     // all, files, actions
    void setQuery(const QString&);
    void moveSelection(int step);                  // around the ends
    void activateSelected();                       // once the list is that of the query
    void activate(int index);                      // a row that was seen

   private:
    struct Refs;
    struct Stashes;

    void rebuild();
    void show(QList<Item>, int selected);
    void passKeysOn();
    void rankFiles(const std::shared_ptr<Project>&, const QString& text, const QList<Item>& commands);
    void listRefs(Project*, const QString& text);
    void listStashes(Project*, const QString& text);
    template <class List>
    void load(const Project&, std::shared_ptr<const List>& list);
    QList<Item> commandsMatching(const QString& text) const;

    void perform(const File&, AppStore&);
    void perform(const AppCommand&, AppStore&);
    void perform(const Ref&, AppStore&);
    void perform(const Revision&, AppStore&);
    void perform(const Stash&, AppStore&);
    void perform(const LocalChanges&, AppStore&);

    TaskSlot ranking, loading;
    bool isPending = false;                        // `items` are still those of another query
    std::optional<Errand> returned;                // Return waits for the items that are to come
    KeysAhead keysAhead;                           // typed right after it
    Timer typingOn;                                // when they turn out to have been meant for the search
    std::shared_ptr<const Refs> refs;              // read anew at each opening
    std::shared_ptr<const Stashes> stashes;
};

}  // namespace qorv
