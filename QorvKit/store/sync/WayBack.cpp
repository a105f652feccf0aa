/*
 * Makes an undo item out of a WayBack and carries it out when the user asks for it. The item
 * starts an activity, in which takeBack() runs the engine function and tells the result. After a
 * failure, takeBack() may make a new item by itemOf() with the count of refusals carried along, so
 * the two call each other through the item.
 */
#include "store/sync/WayBack.h"

#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/text/language.h"
#include "remote/SSHError.h"
#include "store/AppStore.h"
#include "store/Undo.h"
#include "store/sync/Activity.h"
#include "store/sync/Advice.h"

namespace qorv::Activity {

namespace {

UndoItem itemOf(AppStore&, const std::shared_ptr<Project>&, const QString& message, const WayBack&, int refusals = 0);

struct Outcome {
    std::optional<Error> problem = {};
    bool mayPass = false;                          // by itself, in a moment
};
// Turns what is thrown into a value, and sorts it: trouble with the connection may pass, and so
// may a `.lock` file, which Git holds while another of its processes is at work.
Outcome tried(const std::function<void(const Location&)>& run, const Location& repo) {
    try {
        run(repo);
        return {};
    } catch (const SSHError& error) {
        return {error, true};
    } catch (const Error& error) {
        return {error, error.text.contains(".lock")};
    }
}

// One that was refused stays possible. Refused twice, it lets the older ones go first.
void keep(AppStore& store, const UndoItem& item, int refusals) {
    refusals > 1 ? store.undoStack.prepend(item) : Undo::pushUndo(store, item);
}

Task<> takeBack(AppStore& store, std::shared_ptr<Project> project, QString message, WayBack back, int refusals) {
    const auto engine = [run = back.run, repo = project->url] { return tried(run, repo); };
    // `changesFiles` decides first, so a way back that has both flags runs as a change to the
    // files.
    const auto ended = co_await (back.changesFiles ? change(*project, engine)
                                 : back.isOnServer ? send(project, engine)
                                                   : attempt(engine));
    const auto& [problem, mayPass] = *ended;
    if (!problem) {
        store.showToast(back.done);
        if (back.then) back.then();
        co_return;
    }
    // Only a real refusal counts. The first makes it 1, and the item is pushed as usual; the
    // second makes it 2, and keep() puts it at the other end of the stack. A passing problem
    // leaves the count as it was.
    refusals += mayPass ? 0 : 1;
    if (!back.isOnServer) keep(store, itemOf(store, project, message, back, refusals), refusals);
    const QString again = fill(say("%1 tries it again.", "按 %1 可以再试一次。"), Undo::undoKeys(store));
    store.showError(back.failure.isEmpty() ? say("Could not undo", "无法撤销") : back.failure, *problem,
                    mayPass && !back.isOnServer ? std::optional(again) : advice(*problem));
}

UndoItem itemOf(AppStore& store, const std::shared_ptr<Project>& project, const QString& message, const WayBack& back,
                int refusals) {
    const auto begin = [=, &store] {
        // What is still being typed is saved before the activity starts, so that the undo meets it
        // in the file.
        if (back.changesFiles) store.viewer->typed->save();
        return run(store, *project, say("Undoing…", "正在撤销…"), back.isOnServer ? Stop::offered : Stop::refused,
                   [=, &store](std::shared_ptr<Project> kept) { return takeBack(store, kept, message, back, refusals); });
    };
    return {.parts = {}, .summary = message, .takeBack = begin, .repository = project->url, .endsWithMessage = back.isOnServer};
}

}  // namespace

void tellUndoable(AppStore& store, Project& project, const QString& message, const WayBack& back) {
    Undo::tellUndoable(store, itemOf(store, project.shared_from_this(), message, back));
}

}  // namespace qorv::Activity
