// Copies of files whose contents the user has thrown away, for as long as that can be undone. Whatever is left of them in
// the end goes to the trash, where other deleted things are: when nobody can undo it any more, when the program ends, and at
// the next start after a crash. Blocks: workers only.

#pragma once

#include "platform/tasks/error.h"

#include <QList>
#include <QString>

namespace qorv {

QString newFolderForCopies();                      // fresh and empty; without a label it is simply deleted in the end

struct ThrownAway {
    QString copy;                                  // in the folder
    QString path;                                  // of the file, below the place
};
// They become one entry of the trash, which says that it comes from `place`: "/home/me/app/Rolled back main.c".
void labelCopies(const QString& folder, const QString& place, const QList<ThrownAway>& files);

void putCopiesInTrash(const QString& folder);      // throws when the trash takes nothing; then they stay
bool putAllCopiesInTrash(const QString& processFolder);                // false: some stay

}  // namespace qorv
