// An edition that is confined to the folders the user has chosen asks for those of its projects.

#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "platform/windows/panels.h"
#include "store/AppStore.h"

namespace qorv {

void AppStore::grantAccess(Project& project) {
    const QString folder = project.url.path();
    const OpenPanel panel{
        .title = say("Grant Access", "授权访问"),
        .message = fill(say("Qorvel needs access to “%1” to show its changes.", "Qorvel 需要访问「%1」才能显示其中的改动。"),
                        shownPath(lastName(folder))),
        .button = say("Grant Access", "授权访问"),
        .folders = true,
        .start = folder,
    };
    openPanel(panel, window, weakly(shared_from_this(), [this, name = project.name.peek(), folder](const QStringList& chosen) {
        auto covers = [&](const QString& path) {
            return !chosen.isEmpty() && (realPath(path) == realPath(chosen.first()) || isInside(realPath(path), realPath(chosen.first())));
        };
        if (!covers(folder)) return showToast(fill(say("Still no access to %1", "仍然无法访问 %1"), name));
        for (const auto& waiting : projects.peek()) {
            if (!waiting->needsAccess.peek() || !covers(waiting->url.path())) continue;
            waiting->needsAccess.set(false);
            waiting->errorMessage.set({});
            waiting->refresh();
        }
        updateViewer();
    }));
}

}  // namespace qorv
