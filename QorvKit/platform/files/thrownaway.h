// Keeps copies of files that the user has thrown away, as long as that can be undone. Copies that are left in the end go to the
// trash, where one looks for deleted things: once nothing can undo it any more, when the program ends, or at the next start after
// a crash. Blocks: workers only.

#pragma once

#include "platform/tasks/error.h"

#include <QList>
#include <QString>

namespace qorv {

QString newFolderForCopies();  // new and empty; if it gets no label, it is deleted in the end, and not put into the trash

struct ThrownAway {
    QString copy;                                  // the copy, in that folder
    QString path;                                  // where the file was, below `place`
};
// All of them become one entry of the trash, whose original place is `place`: "/home/me/app/Rolled back main.c".
void labelCopies(const QString& folder, const QString& place, const QList<ThrownAway>& files);

void putCopiesInTrash(const QString& folder);      // throws when the trash takes nothing; then they stay
bool putAllCopiesInTrash(const QString& processFolder);                // false: some stay

}  // namespace qorv
