/*
 * Checks that a changed preference takes effect at once wherever it matters: in open projects, in
 * other windows, and in the next Git process. Most changes go through the same calls or dialogs as
 * a user's choice, and the tests then look at the project, the canvas or Git itself. Results that
 * depend on Git or on the file watch arrive later, so they are waited for.
 */
#include "canvas/CodeScrollContainer.h"
#include "git/Git.h"
#include "model/ChangeList.h"
#include "model/FileTreeIndex.h"
#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "model/ViewerModel.h"
#include "settings/LookSettings.h"
#include "settings/TerminalSettings.h"
#include "settings/ViewerSettings.h"
#include "store/WiderSettings.h"
#include "store/store_fixture.h"

using namespace qorv;
using namespace qorv::test;

using StorePreferences = StoreTest;

TEST_F(StorePreferences, ReachTheProjects) {
    const Repository repository;
    repository.write("a.txt", "a\n");
    Project& project = open(repository);
    project.selectedChangeIDs.set({"f:a.txt"});
    // Setting the value that already holds must do nothing, which the missing toast shows. The
    // real change below also empties the selection.
    WiderSettings::setUsesStagingArea(*store, false);  // as it is
    EXPECT_FALSE(store->toast.peek());
    WiderSettings::setUsesStagingArea(*store, true);
    EXPECT_TRUE(store->toast.peek());
    EXPECT_TRUE(project.selectedChangeIDs.peek().isEmpty());
    EXPECT_TRUE(waitFor([&] { return project.status.peek().isSplit; }));
    WiderSettings::toggleIgnoredFiles(*store);
    EXPECT_TRUE(project.files.showsIgnored);
}

// The watch has left them out while nobody saw them.
TEST_F(StorePreferences, ShowIgnoredFilesAsTheyAreOnDisk) {
    const Repository repository;
    repository.write(".gitignore", "*.log\n");
    repository.write("old.log", "1\n");
    Project& project = open(repository);
    repository.write("seen.txt", "1\n");
    // The two changes are .gitignore and seen.txt, as old.log is ignored. Seeing the second proves
    // that the watch runs before old.log goes away.
    ASSERT_TRUE(waitFor([&] { return project.status.peek().changes.size() == 2; }));       // the watch stands
    const auto showsOld = [&] { return project.files.index && project.files.index->ignoredFiles.contains("old.log"); };
    WiderSettings::toggleIgnoredFiles(*store);
    ASSERT_TRUE(waitFor(showsOld));
    repository.remove("old.log");
    EXPECT_TRUE(waitFor([&] { return !showsOld(); }));
}

TEST_F(StorePreferences, AreFollowedByAllWindows) {
    // A second store stands for a second window. Its canvas and its project must follow what is
    // set in the first.
    const auto other = AppStore::make();
    CodeScrollContainer container;
    other->viewer->attach(container);
    const auto project = std::make_shared<Project>(Location::folder("/some/where"));
    other->attach(project);

    store->viewer->toggleUnified();
    EXPECT_EQ(container.canvas->requestedMode, CanvasMode::unified);
    store->viewer->adjustFontSize(3);
    EXPECT_EQ(container.canvas->codeFont.size, *store->settings.viewer.fontSize);
    WiderSettings::setUsesStagingArea(*store, true);
    EXPECT_TRUE(project->changes.shown.peek().of.usesStagingArea);
    EXPECT_FALSE(other->toast.peek());             // only where it was chosen
}

TEST_F(StorePreferences, StayWithinTheirBounds) {
    store->settings.look.uiFontSize.set(16.5);
    // 16.5 + 1 would be 17.5, so the result is held at 17. The terminal's 9 is already the lowest
    // and stays.
    WiderSettings::adjustInterfaceFontSize(*store, 1);
    EXPECT_EQ(store->settings.look.uiFontSize.peek(), 17);
    store->settings.terminals.terminalFontSize.set(9);
    WiderSettings::adjustTerminalFontSize(*store, -1);
    EXPECT_EQ(store->settings.terminals.terminalFontSize.peek(), 9);
}

TEST_F(StorePreferences, AreTypedIntoPrompts) {
    WiderSettings::askForTerminalShell(*store);
    store->answerDialog(true, "/usr/bin/fish -i");
    EXPECT_EQ(store->settings.terminals.terminalShell.peek(), "/usr/bin/fish -i");
    WiderSettings::askForTerminalShell(*store);
    // Blank text takes the setting away instead of storing a shell made of spaces.
    store->answerDialog(true, "  ");
    EXPECT_FALSE(store->settings.terminals.terminalShell.peek());
}

// The next run of Git takes the proxy, without a restart.
TEST_F(StorePreferences, ChangeTheProxyAtOnce) {
    const Repository repository;
    // Asks Git itself what it would use. Without a proxy the default "none" comes back, so both
    // cases give a text to compare.
    auto proxy = [&] {
        return Git::run({"config", "--default", "none", "--get", "http.proxy"}, repository.location()).trimmed();
    };
    WiderSettings::askForNetworkProxy(*store);
    // The space before and the line break after must be gone by the time Git gets the address.
    store->answerDialog(true, " http://127.0.0.1:7890\n");
    EXPECT_EQ(proxy(), "http://127.0.0.1:7890");
    WiderSettings::setNetworkProxy(*store, {});
    EXPECT_EQ(proxy(), "none");
}
