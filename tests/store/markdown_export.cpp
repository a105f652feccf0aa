/*
 * Exports the Markdown file in the viewer through a faked save panel and checks what the user gets
 * to see. A test shows a file, asks for the export and waits, as the result arrives later: a toast
 * on success, a dialog on failure, and neither after a cancellation. The fixture's panel answers
 * with a path in a temporary folder, and tests that need another target replace it after show().
 */
#include "store/Viewing.h"
#include "store/export/MarkdownExport.h"

#include "model/ViewerModel.h"
#include "platform/text/language.h"
#include "store/store_fixture.h"

#include <QFile>

using namespace qorv;
using namespace qorv::test;

struct MarkdownExports : StoreTest {
    const Repository repository;
    const Folder place;
    std::optional<SavePanel> asked;

    MarkdownExports() {
        setUsesChinese(false);
        fakes().savePanel = [this](const SavePanel& panel) {
            asked = panel;
            return place.path("out.html");
        };
    }
    // Opens the repository on first use only. Loading takes a while, so it waits for this very
    // path; otherwise the file shown before could pass for the new one.
    void show(const QString& name) {
        Project& project = store->selectedProject() ? *store->selectedProject() : open(repository);
        Viewing::showFile(*store, name, project);
        ASSERT_TRUE(waitFor([&] {
            return !store->viewer->isLoading.peek() && store->viewer->shown.peek() && store->viewer->shown.peek()->path == name;
        }));
    }
};

TEST_F(MarkdownExports, TakeWhatIsInTheEditor) {
    repository.write("docs/read me.md", "# Old title\n");
    repository.write("code.c", "int x;\n");
    EXPECT_FALSE(MarkdownExport::isPossible(store.get()));
    show("code.c");
    EXPECT_FALSE(MarkdownExport::isPossible(store.get()));
    show("docs/read me.md");
    // Replaces "Old", columns 2 to 5, in the document only. The disk still says "Old title", so
    // "Typed title" in the result proves that the editor's text was taken.
    store->viewer->document.peek()->right->replace({0, 2}, {0, 5}, "Typed");    // as the editor does, before it saves

    MarkdownExport::ask(*store, MarkdownExportFormat::html);
    ASSERT_TRUE(waitFor([&] { return store->toast.peek().has_value(); }));
    EXPECT_EQ(asked->name, repository.path("docs/read me.html"));
    EXPECT_EQ(store->toast.peek(), "Exported out.html");
    EXPECT_TRUE(place.read("out.html").contains("<h1 id=\"typed-title\">Typed title</h1>"));
}

TEST_F(MarkdownExports, TellWhyTheyFailed) {
    repository.write("a.md", "a");
    show("a.md");
    // The folder "missing" does not exist, so the file cannot be written.
    fakes().savePanel = [&](const SavePanel&) { return place.path("missing/out.html"); };
    MarkdownExport::ask(*store, MarkdownExportFormat::html);
    ASSERT_TRUE(waitFor([&] { return store->dialog.peek().has_value(); }));
    EXPECT_EQ(store->dialog.peek()->title, "Couldn't export out.html");
    EXPECT_FALSE(store->toast.peek());
}

TEST_F(MarkdownExports, OfLongDocumentsAreShownAndCanBeStopped) {
    repository.write("a.md", "a");
    show("a.md");
    // Stands in for the PDF converter, being first in PATH, and runs long enough to be cancelled
    // midway. With exec, sleep takes the shell's place, so no child is left behind when the
    // process is ended.
    place.write("qorvel-html2pdf", "#!/bin/sh\nexec sleep 60\n");
    ASSERT_TRUE(QFile::setPermissions(place.path("qorvel-html2pdf"), QFile::ReadOwner | QFile::ExeOwner));
    qputenv("PATH", place.path().toUtf8() + ':' + qgetenv("PATH"));
    fakes().savePanel = [&](const SavePanel&) { return place.path("out.pdf"); };
    MarkdownExport::ask(*store, MarkdownExportFormat::pdf);
    const auto& printing = MarkdownExport::printing();
    ASSERT_TRUE(waitFor([&] { return printing.peek().has_value(); }));
    EXPECT_EQ(printing.peek()->title, "Exporting out.pdf…");
    printing.peek()->job.cancel();
    ASSERT_TRUE(waitFor([&] { return !printing.peek(); }));
    EXPECT_FALSE(store->toast.peek() || store->dialog.peek());
    EXPECT_FALSE(place.has("out.pdf"));
}
