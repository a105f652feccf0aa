// What is typed while Git works in the repository. The files are not what the user has then, so nothing is saved or loaded anew:
// a hook that finds its files changed refuses the commit, and what it has put aside comes back over the saved text. The text waits,
// also that of a file which was left, and is saved at the end.

#include "model/RepositoryWork.h"
#include "model/TextWrite.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"

#include <algorithm>

namespace qorv {

bool ViewerModel::mustWait(const EditorSession& session) { return RepositoryWork::of(session.root)->isStill(); }

QStringList ViewerModel::waitingTexts() const {
    QStringList names;
    for (const auto& session : waiting) names.append(lastName(session->path));
    if (editor && editor->isDirty() && mustWait(*editor)) names.append(lastName(editor->path));
    return names;
}

std::shared_ptr<EditorSession> ViewerModel::takeWaiting(const Location& root, const QString& path) {
    const auto found = std::ranges::find_if(waiting, [&](const auto& session) { return session->root == root && session->path == path; });
    return found == waiting.end() ? nullptr : waiting.takeAt(found - waiting.begin());
}

void ViewerModel::catchUp(const RepositoryWork& moved) {
    const auto isMoved = [&](const auto& session) { return RepositoryWork::of(session->root).get() == &moved; };
    for (const auto& session : std::exchange(waiting, {})) {
        if (isMoved(session)) saveLeft(session);
        else waiting.append(session);
    }
    if (!editor || !isMoved(editor) || !editor->isDirty()) return;
    if (editor->marked) saveSoon();                // not in the middle of a word
    else saveEdits();
}

void ViewerModel::saveLeft(const std::shared_ptr<EditorSession>& session) {
    for (int tries = 0; session->isDirty() && tries < mostTries; ++tries) {
        TextWrite write(*session);
        const auto& [canBeEncoded, digest, file] = write.outcome();
        if (canBeEncoded && session->root.isRemote()) return saveRemotely(session, write);
        const bool isWritten = file && file->state == files::InPlace::Written;
        if (canBeEncoded && (!file || isWritten)) session->markSaved(digest, write.version);
        if (isWritten && onFileWritten) onFileWritten(session->root);
        const bool isChanged = file && file->state == files::InPlace::Changed && file->info.size <= write.limit;
        if (!isChanged || write.hasMetHalfAText() || !joinLeft(*session, file->onDisk)) break;
    }
    keep(session, true);
}

void ViewerModel::saveKept(const std::optional<Location>& root) {
    for (const auto& kept : std::exchange(unsavedTexts, {})) {
        const bool isMeant = kept.session && (!root || kept.session->root == *root) && !mustWait(*kept.session);
        if (isMeant) saveLeft(kept.session);
        else unsavedTexts.append(kept);
    }
}

bool ViewerModel::joinLeft(EditorSession& session, const QByteArray& onDisk) {
    const auto text = EditableText::decode(onDisk);
    return text && session.join(*text, onDisk, EditorSession::Contested::Refuse);
}

}  // namespace qorv
