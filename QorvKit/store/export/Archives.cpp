/*
 * Packs the files of a revision into an archive at a place that the user picks. `askExport` opens
 * the save panel, and its answer starts `write`, which runs as an activity of the project and ends
 * with an error or a toast that can show the file.
 */
#include "store/export/Archives.h"

#include "git/Archive.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/windows/panels.h"
#include "store/AppStore.h"
#include "store/Viewing.h"
#include "store/sync/Activity.h"

namespace qorv::Archives {

static void write(AppStore& store, Project& project, const QString& revision, const QString& label, const QString& file) {
    const QString title = fill(say("Exporting %1…", "正在导出 %1…"), label);
    Activity::run(store, project, title, Activity::Stop::refused, [=, &store](std::shared_ptr<Project> kept) -> Task<> {
        // A failure comes back as a value, so the message can name the revision.
        const auto written = co_await Activity::attempt([=, repo = kept->url] { Git::archive(revision, file, repo); });
        if (!written) co_return store.showError(fill(say("Could not export %1", "无法导出 %1"), label), *written.problem);
        const auto reveal = [&store, place = Location::folder(file)] { Viewing::revealInFileManager(store, place); };
        store.showToast(fill(say("Exported %1 to %2", "已把 %1 导出到 %2"), label, shownPath(lastName(file))),
                        ToastAction{say("Show", "显示"), reveal});
    });
}

void askExport(AppStore& store, Project& project, const QString& revision, const QString& label) {
    // A slash in the label would be taken for a folder, so "origin/main" of the project "app" is
    // offered as "app-origin-main.zip".
    const SavePanel panel{
        .title = fill(say("Export %1", "导出 %1"), label),
        .message = say("Name it .tar.gz for a tarball.", "文件名以 .tar.gz 结尾则导出为 tar.gz。"),
        .button = say("Export", "导出"),
        .name = project.url.name() + '-' + QString(label).replace('/', '-') + ".zip",
        .types = {"zip", "gz", "tgz", "tar"},
    };
    // Holds the project until the panel is answered. Without a file the user has cancelled, and
    // nothing happens.
    const auto chosen = [=, &store, kept = project.shared_from_this()](const std::optional<QString>& file) {
        if (file) write(store, *kept, revision, label, *file);
    };
    savePanel(panel, store.window, chosen);
}

}  // namespace qorv::Archives
