/*
 * Exports the Markdown text of the viewer as HTML or PDF. `ask` copies the page before the save
 * panel opens, so what is typed or opened while the panel is up doesn't change the export. The
 * chosen file starts `write` as a job, which renders and saves in the background and reports the
 * result. For a PDF, `showPrinting` also publishes that job through `printing`, which all windows
 * share.
 */
#include "store/export/MarkdownExport.h"

#include "markdown/MarkdownImages.h"
#include "markdown/MarkdownPage.h"
#include "markdown/PdfPrinter.h"
#include "model/MarkdownPanes.h"
#include "model/ViewerModel.h"
#include "platform/desktop/desktop.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/windows/panels.h"
#include "remote/BrokenLine.h"
#include "settings/ViewerSettings.h"
#include "store/AppStore.h"

namespace qorv::MarkdownExport {

namespace {

// Both the request and the document must be there, as they are read without a check; `ask` makes
// sure of it with `isPossible`.
MarkdownPage pageOf(const ViewerModel& viewer) {
    const DiffRequest& shown = *viewer.shown.peek();
    MarkdownPage page{.text = viewer.document.peek()->right->lines.join('\n'),
                      .name = lastName(shown.path),
                      .webFiles = MarkdownImages::webFiles()};
    page.pictures = pictureSource(shown);
    return page;
}

// Also when the window has been closed meanwhile; then nobody is told.
Task<> write(AppStore& store, MarkdownPage page, MarkdownExportFormat format, QString file) {
    const QString name = shownPath(lastName(file));
    std::optional<Error> failure;
    try {
        // The setting is read while the lambda is being made, so before the background work
        // begins. It matters only for printing, as `html` doesn't take it.
        co_await background([page, format, file, loadsWebPictures = store.settings.viewer.markdownWebPictures.peek()] {
            const bool prints = format == MarkdownExportFormat::pdf;
            const QByteArray text = whollyAnswered(
                page.pictures.root, [&] { return prints ? page.printable(loadsWebPictures) : page.html(); });
            prints ? printToPdf(text, file) : files::writeAtomic(file, text);
        });
    } catch (const Error& error) {
        failure = error;
    }
    if (failure) co_return store.showError(fill(say("Couldn't export %1", "无法导出 %1"), name), *failure);
    store.showToast(fill(say("Exported %1", "已导出 %1"), name),
                    ToastAction{say("Show in File Manager", "在文件管理器中显示"), [file] { showInFileManager({file}); }});
}

void showPrinting(const Job& job, const QString& file) {
    // Only the job begun last may clear the entry. If number 1 ends while number 2 is printing,
    // `latest` is 2 and the title of the second stays. If number 2 ends first, the entry is
    // cleared although number 1 goes on.
    static int latest = 0;
    printing().set(Printing{fill(say("Exporting %1…", "正在导出 %1…"), shownPath(lastName(file))), job});
    spawn([job, number = ++latest]() -> Task<> {
        co_await job.ended();
        if (number == latest) printing().set({});
    });
}

}  // namespace

Observed<std::optional<Printing>, Always>& printing() {
    static Observed<std::optional<Printing>, Always> printing;
    return printing;
}

bool isPossible(const AppStore* store) {
    if (!store) return false;
    // Text that isn't Markdown and a viewer without a request are both refused, since `pageOf`
    // needs the one and the export the other.
    const auto& document = store->viewer->document.get();
    return document && document->isText() && store->viewer->shown.get() &&
           document->language->family == LanguageSpec::Family::markdown;
}

void ask(AppStore& store, MarkdownExportFormat format) {
    if (!isPossible(&store)) return;
    const MarkdownPage page = pageOf(*store.viewer);
    const QString ending = format == MarkdownExportFormat::html ? "html" : "pdf";
    const Location& folder = page.pictures.folder;
    // A local "guide.md" is offered as "guide.html" or "guide.pdf" in its own folder. The path of
    // a remote folder means nothing to a panel for local files, so there only the name is given.
    const SavePanel panel{
        .title = format == MarkdownExportFormat::html ? say("Export as HTML", "导出为 HTML") : say("Export as PDF", "导出为 PDF"),
        .button = say("Export", "导出"),
        .name = join(folder.isRemote() ? QString() : folder.path(), stem(page.name) + '.' + ending),
        .types = {ending},
        .extension = ending,
    };
    savePanel(panel, store.window, [&store, page, format](const std::optional<QString>& file) {
        if (!file) return;
        const Job job = spawn(store.weak_from_this(), [&store, page, format, file] { return write(store, page, format, *file); });
        if (format == MarkdownExportFormat::pdf) showPrinting(job, *file);
    });
}

}  // namespace qorv::MarkdownExport
