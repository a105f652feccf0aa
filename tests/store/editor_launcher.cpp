/*
 * Runs an external editor on files of a temporary folder and checks what it was given or what the
 * user is told. The editor is a real shell script that writes down its arguments, or a plain
 * command such as cp. It runs as a process of its own, so the tests wait for its file or for a
 * dialog before they compare. The chosen editor lives in settings shared by the whole process, so
 * it is emptied again after use.
 */
#include "store/EditorLauncher.h"

#include "canvas/CodeScrollContainer.h"
#include "platform/tasks/tasks.h"
#include "settings/ToolSettings.h"
#include "store/AppStore.h"
#include "store/Viewing.h"
#include "store/changes_fixture.h"
#include "support/application.h"
#include "support/folder.h"

#include <gmock/gmock.h>

#include <sys/stat.h>

namespace qorv {
namespace {

using testing::HasSubstr;

struct Launching : testing::Test {
    QApplication& application = test::application();
    const std::shared_ptr<AppStore> store = AppStore::make();
    const test::Folder folder;

    // The shared settings outlive the fixture, and the next test would otherwise start with this
    // one's command.
    ~Launching() { Settings::shared().tools.editor.set({}); }

    // Notes its arguments, one a line.
    void chooseScript(const QByteArray& rest = {}) {
        // The arguments go to "new", which is then renamed to "told", so a test waiting for "told"
        // cannot read it half written. `rest` runs after that and can add output or an exit code.
        // The space in the script's own name makes the quotes in the command necessary.
        folder.write("my editor", "#!/bin/sh\ncd \"$(dirname \"$0\")\"\nprintf '%s\\n' \"$@\" >new\nmv new told\n" + rest);
        chmod(folder.path("my editor").toUtf8(), 0755);
        Settings::shared().tools.editor.set(
            ExternalEditor{"Mine", "'" + folder.path("my editor") + "' --at {line}:{column} {file}"});
    }
    bool waitForDialog() {
        return test::waitFor([&] { return store->dialog.peek().has_value(); });
    }
};

struct LaunchingFromAText : test::ChangesTest {};

TEST_F(Launching, OpensAFileWhateverItIsCalled) {
    chooseScript();
    // The name holds both kinds of quotes, a space and a placeholder, and must arrive as one
    // argument with "{line}" left as it is.
    const QString name = "it's \"a\" {line}.txt";
    folder.write(name, "x");
    EditorLauncher::openFile(*store, folder.location(), name, {11, 2});
    ASSERT_TRUE(test::waitFor([&] { return folder.has("told"); }));
    // Positions count from zero and the editor is told them from one: {11, 2} becomes 12:3.
    EXPECT_EQ(folder.read("told"), ("--at\n12:3\n" + folder.path(name) + "\n").toUtf8());
    EXPECT_FALSE(store->dialog.peek());
}

TEST_F(Launching, TellsWhatWentWrong) {
    chooseScript("echo 'no display' >&2\nexit 2\n");
    folder.write("a", "x");
    EditorLauncher::openFile(*store, folder.location(), "a", {});
    ASSERT_TRUE(waitForDialog());
    EXPECT_EQ(store->dialog.peek()->output, "no display");
    // waitForDialog is content with whatever dialog is there, so the old one is answered before
    // the next launch.
    store->answerDialog(false);

    Settings::shared().tools.editor.set(ExternalEditor{"Gone", "no-such-editor {file}"});
    EditorLauncher::openFile(*store, folder.location(), "a", {});
    ASSERT_TRUE(waitForDialog());
    EXPECT_EQ(store->dialog.peek()->output, "no-such-editor was not found.");
    store->answerDialog(false);

    // The command is still the missing one, yet the message is about the file: that is checked
    // first, and at once, without waiting.
    EditorLauncher::openFile(*store, folder.location(), "b", {});
    EXPECT_EQ(store->toast.peek(), "b is not in the working tree");
    EditorLauncher::openFile(*store, SSHTarget{.host = "server"}.location("/srv"), "a", {});
    EXPECT_THAT(store->toast.peek()->toStdString(), HasSubstr("another computer"));
}

TEST_F(Launching, AsksForAnEditorOnceAndGoesOn) {
    folder.write("a", "x");
    EditorLauncher::editCustomCommand(*store, [&] { EditorLauncher::openFile(*store, folder.location(), "a", {}); });
    ASSERT_TRUE(waitForDialog());
    chooseScript();
    const QString command = Settings::shared().tools.editor.peek()->command;
    // The script was chosen only to have it written and its command composed. The setting is
    // emptied so that the answer is what fills it.
    Settings::shared().tools.editor.set({});
    store->answerDialog(true, command);
    // The name comes from the program in the command, without its folder and quotes.
    EXPECT_EQ(Settings::shared().tools.editor.peek(), (ExternalEditor{"my editor", command}));
    EXPECT_TRUE(test::waitFor([&] { return folder.has("told"); }));

    Settings::shared().tools.editor.set({});
    EditorLauncher::openFile(*store, folder.location(), "a", {});
    ASSERT_TRUE(waitForDialog());                  // the choice, or at once the command where nothing is installed
    EXPECT_EQ(store->dialog.peek()->confirmTitle, "Open");
}

// The window is left only once the editor shows its own, and by then it has read the file.
TEST_F(LaunchingFromAText, HandsOverWhatWasTypedAMomentAgo) {
    CodeScrollContainer container;
    container.resize(800, 600);
    open({{"a", "1\n"}}, {{"a", "one\n"}});
    store->viewer->attach(container);
    Viewing::openFile(*store, "a", *project);
    settle();
    container.canvas->placeCaret(0, 3);
    EditorSession& editor = *store->viewer->editor;
    // The empty range at column 3 makes this an insertion behind "one". Nothing here saves it, so
    // openShownFile has to before the editor starts.
    editor.change(0, [&] {
        return QList{editor.edit({{0, 3}, {0, 3}, " and two"}, EditorSession::Kind::typing, *editor.selection)};
    });
    Settings::shared().tools.editor.set(ExternalEditor{"Mine", "cp {file} '" + repository.path("read") + "'"});
    EditorLauncher::openShownFile(*store);
    // cp creates its target before filling it, so being there is not enough.
    ASSERT_TRUE(test::waitFor([&] { return repository.has("read") && !repository.read("read").isEmpty(); }));
    EXPECT_EQ(repository.read("read"), "one and two\n");
    Settings::shared().tools.editor.set({});
}

}  // namespace
}  // namespace qorv
