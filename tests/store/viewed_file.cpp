/*
 * Exercises the commands that act on the file in the viewer: copying its path, typing it into a
 * terminal, finding it in the tree and starting a search from it. The fixture puts a code canvas
 * into a window and attaches it to the store's viewer, so the caret and selection that a test sets
 * are what the commands read. A test typically calls show, which writes the file, opens the
 * project if there is none yet and waits for loading to end. Then it runs a command and looks at
 * the clipboard, the terminal, the toast or the popup.
 */
#include "canvas/CodeScrollContainer.h"
#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/input/clipboard.h"
#include "platform/text/language.h"
#include "platform/windows/window.h"
#include "store/ViewedFile.h"
#include "store/Viewing.h"
#include "store/search/FindInPathModel.h"
#include "store/search/Search.h"
#include "store/store_fixture.h"
#include "store/terminals_fixture.h"

#include <gmock/gmock.h>

using namespace qorv;
using namespace qorv::test;
using testing::ElementsAre;

struct ViewedFileTest : StoreTest {
    const Repository repository;
    Window window{{.size = {900, 400}}};
    CodeCanvasView* canvas = nullptr;

    ViewedFileTest() {
        // The expected titles and toasts are English, so the language is fixed first.
        setUsesChinese(false);
        fakes().clipboard = std::make_shared<QMimeData>();
        auto* container = new CodeScrollContainer;
        canvas = container->canvas;
        window.setContent(container);
        window.bringForward();
        store->viewer->attach(*container);
    }
    // The first call opens the repository; later ones reuse the selected project, so a terminal
    // opened in between still belongs to it. A wait that fails ends this helper, not the test that
    // called it.
    void show(const QString& name, const QByteArray& text = "one\ntwo\nthree\nfour\n") {
        repository.write(name, text);
        Project& project = store->selectedProject() ? *store->selectedProject() : open(repository);
        Viewing::showFile(*store, name, project);
        ASSERT_TRUE(waitFor([&] { return !store->viewer->isLoading.peek() && backgroundCalls() == 0; }));
    }
    QStringList menu() const {
        QStringList titles;
        // Separators have empty titles, hence the "" in the expected lists; no menu gives an empty
        // list.
        for (const auto& item : ViewedFile::viewerContextMenu(*store).value_or(Menu())) titles.append(item.title);
        return titles;
    }
};

TEST_F(ViewedFileTest, IsCopiedAsAPath) {
    // Without a shown file there is nothing to copy, and no toast claims otherwise.
    ViewedFile::copyPath(*store, true);
    EXPECT_FALSE(store->toast.peek());
    show("docs/readme.txt");
    ViewedFile::copyPath(*store, false);
    EXPECT_EQ(pastedText(), "docs/readme.txt");
    canvas->placeCaret(2, 1);
    ViewedFile::copyPath(*store, true);
    EXPECT_EQ(pastedText(), "docs/readme.txt:3");
    EXPECT_EQ(store->toast.peek(), "Copied docs/readme.txt:3");
}

TEST_F(ViewedFileTest, IsTypedAsOneWord) {
    // A plain path stays bare. An apostrophe has to close the quotes, stand escaped and open them
    // again. The space at the end keeps the next insertion a word of its own.
    const std::pair<const char*, const char*> cases[]{
        {"src/main.c", "src/main.c "}, {"my file's.txt", "'my file'\\''s.txt' "}, {"ä", "'ä' "}};
    show("src/main.c");
    auto& tab = openEcho(*store, *store->selectedProject());
    for (const auto& [name, text] : cases) {
        show(name);
        ViewedFile::insertPathIntoTerminal(*store);
        EXPECT_EQ(typedInto(tab), text);
    }
    canvas->select({1, 0}, {1, 2});
    ViewedFile::insertPathIntoTerminal(*store);
    canvas->select({1, 0}, {3, 2});
    ViewedFile::insertPathIntoTerminal(*store);
    EXPECT_EQ(typedInto(tab), "'ä':2 'ä':2-4 ");

    // Ctrl-U, a command and Return: a shell would run it, quoted or not.
    show("x\x15touch PWNED\n.txt");
    ViewedFile::insertPathIntoTerminal(*store);
    EXPECT_EQ(typedInto(tab), "");
    EXPECT_TRUE(store->toast.peek());
}

// What comes while the shell still starts would be echoed there, and once more behind the prompt.
TEST_F(ViewedFileTest, IsTypedOnceIntoANewTerminal) {
    for (const char* start : {"PS1='> '", "sleep 0.3; PS1='> '", "sleep 1.2; PS1='> '"}) {
        repository.write("start", start);
        store->settings.terminals.terminalShell.set("/bin/bash --rcfile " + repository.path("start"));
        show("notes.txt");
        // No terminal is open at this point, so the command has to start one itself.
        ViewedFile::insertPathIntoTerminal(*store);
        auto& tab = *store->terminals->shownSession(store->selectedProject());
        tab.setSize({});
        // The wait would also end with the text there twice; the exact comparison after it rules
        // that out.
        EXPECT_TRUE(waitFor([&] { return shown(tab.emulator).endsWith("> notes.txt"); })) << start;
        EXPECT_EQ(shown(tab.emulator), "> notes.txt") << start;
        store->terminals->closeSession(tab);
    }
}

// The shell may have gone to another folder.
TEST_F(ViewedFileTest, IsNamedAsTheShellFindsIt) {
    show("src/main.c");
    const QString root = realPath(store->selectedProject()->url.path());
    // The shell changes to src and is then replaced by cat, so the folder in front differs from
    // the project's.
    auto& tab = *store->terminals->open(store->selectedProject()->id, store->selectedProject()->url,
                                        TerminalStart{"cd src; exec cat", {}});
    tab.setSize({});
    EXPECT_TRUE(waitFor([&] { return tab.folderInFront() == root + "/src"; }));
    ViewedFile::insertPathIntoTerminal(*store);
    EXPECT_EQ(typedInto(tab), "main.c ");
    // Seen from src the name is "-rf", which a command would take for options; "./" prevents that.
    store->terminals->insertPath("src/-rf", *store->selectedProject());
    EXPECT_EQ(typedInto(tab), "./-rf ");
    // This file lies outside src, so its full path is typed.
    store->terminals->insertPath("a.txt", *store->selectedProject());
    EXPECT_EQ(typedInto(tab), root + "/a.txt ");
}

TEST_F(ViewedFileTest, HasAMenuOfItsOwn) {
    EXPECT_FALSE(store->viewer->contextMenuProvider());
    show("a.txt");
    // With nothing on the clipboard, Paste is left out; it appears once text was copied.
    EXPECT_THAT(menu().first(3), ElementsAre("Cut", "Copy", ""));
    copyText("x");
    EXPECT_THAT(menu(), ElementsAre("Cut", "Copy", "Paste", "", "Delete File…", "", "Open in Editor…", "Annotate with Git Blame",
                                    "Show History", "", "Select in File Tree", "Insert Path into Terminal",
                                    "Show in File Manager", "", "Copy Path", "Copy Path with Line Number"));
}

TEST_F(ViewedFileTest, IsFoundInTheTree) {
    show("src/a.txt");
    Project& project = *store->selectedProject();
    project.files.reload();
    ASSERT_TRUE(waitFor([&] { return project.files.index != nullptr; }));
    ViewedFile::locateInTree(*store);
    EXPECT_EQ(project.files.selectedID.peek(), "f:src/a.txt");
    repository.remove("src/a.txt");
    project.files.forceReload = true;
    project.files.isStale = true;
    // Read before reloading, or the wait could not tell the new listing from the old one.
    const int version = project.files.version.peek();
    project.files.reload();
    ASSERT_TRUE(waitFor([&] { return project.files.version.peek() != version; }));
    ViewedFile::locateInTree(*store);
    EXPECT_EQ(store->toast.peek(), "This file is not in the working tree");
}

TEST_F(ViewedFileTest, GivesWhatIsLookedForInAllFiles) {
    show("a.txt");
    canvas->select({0, 0}, {0, 3});
    Search::findInFiles(*store);
    EXPECT_EQ(store->popup.peek(), Popup::findInPath);
    canvas->select({0, 0}, {2, 3});
    Search::findInFiles(*store);
    EXPECT_EQ(store->finder->query.peek(), "one"); // two lines leave the last one
}
