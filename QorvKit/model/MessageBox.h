// The box in which a commit message is written, and what it is for. Usually that is the next commit. While the last
// one is amended or a merge is concluded, it has the message of that; the draft for the next commit waits behind it
// and comes back at the end, however that comes about.

#pragma once

#include "platform/tasks/observe.h"

#include <QMap>
#include <QStringList>

#include <optional>

namespace qorv {

class MessageBox {
   public:
    explicit MessageBox(Observed<QString>& text) : text(text) {}

    struct Purpose {
        bool isMerge = false;                      // else the last commit is amended
        QString message;                           // that the commit has, or that Git proposes for the merge
        QString hash = {};                         // of the commit
        QStringList pushedTo = {};                 // remote branches that have it
        QString name() const { return isMerge ? message : hash; }          // under which the user's own version of it is kept
        bool operator==(const Purpose&) const = default;
    };
    Observed<std::optional<Purpose>> purpose;      // none: the next commit
    bool amends() const { return *purpose && !purpose->isMerge; }
    Observed<bool> isBeingWritten = false;         // its field has the keyboard, or is about to get it, and so it stays
    bool hasWriter() const;                        // who has begun with a message

    // With what was made of its message the last time. `asked` is the text as it was when somebody asked for it: what he has
    // written since is meant for this purpose, and stays.
    void begin(const Purpose&, const std::optional<QString>& asked = {});
    void end();
    void committed(const QString& message, const QString& hash);             // what was typed since stays
    std::optional<QString> reworded(const QString& name);                    // what was made of a message; then it is forgotten
    void reword(const QString& name, const QString& message);

    // All that the user has written and that stands nowhere else.
    struct Written {
        QString draft;
        QMap<QString, QString> reworded;           // by the name of their purpose
        bool operator==(const Written&) const = default;
    };
    Written written() const;
    void restore(const Written&);

   private:
    bool isReworded() const;

    Observed<QString>& text;
    QString draft;                                 // waits while there is a purpose
    QMap<QString, QString> rewordings;
};

}  // namespace qorv
