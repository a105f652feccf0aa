// The card that tells all about the commit under the pointer, once that has rested on it for half a second. One for the whole
// program, for all lists of commits. A row that keys have brought below the pointer waits until that moves.

#pragma once

#include "git/history/Commit.h"
#include "platform/files/location.h"
#include "platform/input/input.h"
#include "platform/tasks/tasks.h"
#include "platform/windows/floatingcard.h"
#include "settings/Settings.h"

#include <QHash>

namespace qorv {

class CommitHoverCard {
   public:
    static CommitHoverCard& shared();

    // Told by each row when the pointer comes and when it goes. Without a root only the commit itself is known.
    void hover(const Commit&, const std::optional<Location>& root, bool hovering, Settings::AuthorAvatars, bool onGitHub);
    void hide();

   private:
    struct Hovered {
        Commit commit;
        std::optional<Location> root;
        Settings::AuthorAvatars avatars;
        bool onGitHub;
    };
    CommitHoverCard();
    void begin();
    Task<> wait(Hovered);
    Task<QString> bodyOf(Hovered);
    void present(const Hovered&, const QString& body);

    FloatingCard card;
    TaskSlot pending;
    std::optional<QString> current;                // the commit that the card waits for or shows
    std::optional<Hovered> next;                   // until its wait begins
    std::optional<EventMonitor> monitor;
    QHash<QString, QString> bodies;                // by commit
};

QString messageBody(const QString& message);       // all after the first empty line

}  // namespace qorv
