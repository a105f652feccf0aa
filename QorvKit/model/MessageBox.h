// The box in which a commit message is written. Usually that is for the next commit. While the last one is amended or a merge is
// concluded, the box has the message of that commit; the draft for the next one waits, and comes back at the end.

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
        // Under which `reworded` keeps what the user has made of the message.
        QString name() const { return isMerge ? message : hash; }
        bool operator==(const Purpose&) const = default;
    };
    Observed<std::optional<Purpose>> purpose;      // none: the next commit
    bool amends() const { return *purpose && !purpose->isMerge; }
    Observed<bool> willAmend = false;              // somebody has asked for it, and Git is still reading the last message
    Observed<bool> isBeingWritten = false;         // its field has the keyboard, or is about to get it: so it stays on the screen
    bool hasWriter() const;                        // somebody is writing a message in it

    // If the user had changed this message before, the changed version comes back. `asked` is the text as it was when the purpose
    // was asked for: what was written since is meant for it, and stays.
    void begin(const Purpose&, const std::optional<QString>& asked = {});
    void end();
    void committed(const QString& message);        // clears the box, but for what was typed since the commit began
    std::optional<QString> reworded(const QString& name);  // the user's version of a message, which is forgotten then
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
