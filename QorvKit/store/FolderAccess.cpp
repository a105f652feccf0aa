/*
 * Opens a folder panel and, once the user has answered, gives the projects that were waiting for
 * access another try if the chosen folder covers them. Both entry points go through `ask`, which
 * clears the waiting flag and the error of such a project, refreshes what follows it and then
 * updates the viewer. One starts at the project's own folder and tells the user when that is still
 * not covered; the other starts at the home folder and tells nothing afterwards.
 */
#include "store/FolderAccess.h"

#include "model/Following.h"
#include "model/Project.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "platform/windows/panels.h"
#include "store/AppStore.h"
#include "store/Viewing.h"

namespace qorv::FolderAccess {

namespace {

// Both paths go through `realPath` before they are compared. A grant for /a covers /a itself and
// /a/b, while a grant for /a/b does not cover /a.
bool covers(const QString& granted, const QString& folder) {
    const QString inner = realPath(folder), outer = realPath(granted);
    return inner == outer || isInside(inner, outer);
}

// `then` gets the folder that the user has chosen, which need not be the suggested one, once its projects are being read.
void ask(AppStore& store, const QString& suggested, const QString& message,
         std::function<void(const QString& granted)> then = {}) {
    const OpenPanel panel{
        .title = say("Grant Access", "授权访问"),
        .message = message,
        .button = say("Grant Access", "授权访问"),
        .folders = true,
        .start = suggested,
    };
    openPanel(panel, store.window, [&store, then](const QStringList& chosen) {
        // Empty when nothing was chosen. The loop then skips each project, but the viewer is still
        // updated and `then` still runs, with the empty path.
        const QString granted = chosen.value(0);
        for (const auto& waiting : store.projects.peek()) {
            if (granted.isEmpty() || !waiting->needsAccess.peek() || !covers(granted, waiting->url.path())) continue;
            waiting->needsAccess.set(false);
            waiting->errorMessage.set({});
            waiting->following.refresh();
        }
        Viewing::updateViewer(store);
        if (then) then(granted);
    });
}

}  // namespace

void grantAccess(AppStore& store, Project& project) {
    const QString folder = project.url.path();
    const QString message =
        fill(say("Qorvel needs access to “%1” to show its changes.", "Qorvel 需要访问“%1”才能显示其中的改动。"),
             shownPath(lastName(folder)));
    // Holds copies of the name and the folder instead of the project, so the answer does not
    // depend on the project still being there.
    ask(store, folder, message, [&store, name = project.name.peek(), folder](const QString& granted) {
        if (granted.isEmpty() || !covers(granted, folder)) store.showToast(fill(say("Still no access to %1", "仍然无法访问 %1"), name));
    });
}

void askForHomeFolder(AppStore& store) {
    ask(store, realHomeDirectory(),
        say("Grant your home folder so Qorvel can read your Git settings (~/.gitconfig) and every repository in it. A narrower "
            "folder "
            "works too.",
            "授权你的个人文件夹后，Qorvel 能读取 Git 设置（~/.gitconfig）和其中的所有仓库。也可以只选更小的文件夹。"));
}

}  // namespace qorv::FolderAccess
