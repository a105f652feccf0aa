// Notices what other programs do to the shown file and to the commit that it is compared with.

#include "canvas/CodeScrollContainer.h"
#include "editing/KeptSelection.h"
#include "git/comparing/SideBytes.h"
#include "git/comparing/SideText.h"
#include "model/BlameColumn.h"
#include "model/MarkdownPanes.h"
#include "model/ReadingPlaces.h"
#include "model/RepositoryWork.h"
#include "model/TypedText.h"
#include "model/UnsavedTexts.h"
#include "markdown/editor/MarkdownView.h"
#include "model/ViewerModel.h"
#include "platform/input/keys.h"
#include "platform/tasks/tasks.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

void ViewerModel::setBaseStamp(const std::optional<QString>& stamp) { baseStamp.set(stamp); }

QString ViewerModel::signatureOf(const QString& fileStamp, const std::optional<QString>& base) {
    return fileStamp + '|' + base.value_or(QString());
}

void ViewerModel::refresh(const std::optional<QString>& stamp) {
    setBaseStamp(stamp);                           // documents from now on are loaded for this other side
    // The status has come, so the host answers again, and may take texts that could not be sent to it.
    typed->askHostAgain();
    lookAtFile();
    if (markdown->view) markdown->view->text->lookAtPictures();
}

void ViewerModel::lookAtFile() {
    if (!*request || std::holds_alternative<DiffRequest::Commit>(request->source)) return;
    wasToLook = isLoading;                         // the file may have changed after it was read: look again when it is loaded
    if (wasToLook) return;
    const auto isStill = [this] { return RepositoryWork::of(request.peek()->root)->isStill(); };
    if (isStill()) return;                         // at its end this is called again
    spawn(weak_from_this(), [this, isStill, shown = *request.peek()]() -> Task<> {
        const QString stamp = co_await background([shown] { return HostFiles::stamp(shown.path, shown.root); });
        if (request.peek() != shown || isStill()) co_return;             // another one is being loaded
        if (isLoading.peek()) co_return lookAtFile();
        const QString now = signatureOf(stamp, baseStamp.peek());
        if (now == signature) co_return;
        if (!editor) co_return reload();
        if (editor->marked) co_return;             // not while a word is being composed: when it is saved, this is called again
        baseStamp.peek() != loadedStamp && !editor->waitsForHost ? reload() : typed->look();
    });
}

// Its text is shown on as long as only that has what was typed.
void ViewerModel::noteGone() {
    if (!editor->holdsOnlyCopy()) return reload();
    toast(say("The file was deleted · your changes are kept here, not written", "文件已被删除 · 修改还在这里，没有写入"));
}

bool ViewerModel::adoptOutsideChange(const SideBytes& onDisk, const std::optional<QByteArray>& before) {
    const auto text = onDisk.state == SideBytes::State::read ? EditableText::decode(onDisk.bytes) : std::nullopt;
    const bool wasOnlyCopy = editor->holdsOnlyCopy();
    if (!text || textProblem(onDisk.bytes, text, EditLimits::with(editor->lines()))) {
        if (wasOnlyCopy) {
            const auto session = editor;
            session->isKnownUnsaved = true;
            endEditing();                          // keeps the text for when the file can be edited again
            toast(say("The file was changed by another program and can no longer be edited here · your changes are kept",
                      "文件被其他程序改成了无法在这里编辑的内容 · 你的修改已保留"));
            if (!isShown(*session)) return false;
        }
        reload();
        return false;
    }
    finishComposition();
    const auto selection = editor->selection.value_or(EditorSession::Selection());
    const auto typed = editor->isDirty() ? std::optional(UnsavedTexts::textOf(*editor)) : std::nullopt;
    const bool isOnlyRead = editor->version == editor->readVersion;
    std::optional<EditorSession::Joined> joined;
    editor->change(selection.head.row, [&] {
        const QStringList known = editor->lines();
        const auto then = editor->selection;
        joined = editor->join(*text, onDisk.bytes, before);
        if (joined && !editor->isDirty())
            editor->selection = selectionIn(editor->lines(), editor->selection, known, then);
        if (joined) return joined->outcomes;
        const auto kept = keptSelection(selection, editor->lines(), text->lines);
        const auto outcome = editor->adoptDiskText(*text, onDisk.bytes, selection);
        editor->selection = kept;
        return QList{outcome};
    });
    if (isOnlyRead) editor->readVersion = editor->version;
    blame->updateSoon();
    if (!joined && !wasOnlyCopy) {                 // nothing of what was typed could be taken back in such a text
        editor->undoStack.clear();
        editor->redoStack.clear();
        return true;
    }
    if (joined && !joined->hasGivenWay) return true;
    if (typed) UnsavedTexts::all().keepHidden(editor, *typed);
    if (!onWarning) return false;
    const QString news =
        joined ? say("Another program changed the same lines · its version of them is loaded; %1 brings yours back",
                     "其他程序也改了这几行，已载入它的版本；%1 找回你的修改")
               : say("Changed by another program · its version is loaded; %1 brings yours back",
                     "文件被其他程序改了，已载入新版本；%1 找回你的修改");
    onWarning(fill(news, shownKeys("⌘Z")));
    return false;
}

}  // namespace qorv
