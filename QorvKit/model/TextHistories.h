// The steps of undo of files that were left saved, for when the user opens them again. Only the last few are kept, and all in
// which undo alone brings back words that were typed.

#pragma once

#include "editing/EditorSession.h"

#include <memory>
#include <optional>

namespace qorv {

class TextHistories {
   public:
    struct History {
        Location root;
        QString path;
        EditorSession::History steps;
        std::shared_ptr<EditorSession> session;    // where only undo brings back what was typed
    };
    void keep(const std::shared_ptr<EditorSession>& left);     // nothing where there is nothing to undo
    void add(const TextHistories& others) { all += others.all; }
    std::optional<History> take(const Location& root, const QString& path);
    void endConflicts(const Location& root);
    void fileMoved(const Location& root, const QString& from, const QString& to);          // or a folder

    std::optional<QStringList> lines(const Location& root, const QString& path) const;     // as it was left
    QStringList files(const Location& root) const;

   private:
    QList<History> all;                            // the latest last
};

// A conflict is over: undo no longer leads back into it, unless only that brings back words that were typed.
void endConflict(QList<EditorSession::Group>& undo);

}  // namespace qorv
