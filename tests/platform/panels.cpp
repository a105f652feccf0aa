/*
 * Drives the real Qt file dialogs through their child widgets, and checks how file names pass
 * through URI lists and the clipboard. Panels report through a callback, so the tests act on the
 * active modal dialog and then turn the event loop until the answer is there. Menus and questions
 * run nested loops that block the caller, so whatever shall happen inside them is scheduled
 * beforehand. Fakes stand in for the clipboard.
 */
#include "platform/windows/panels.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/input/clipboard.h"
#include "platform/input/drag.h"
#include "platform/testing/fakes.h"
#include "platform/windows/window.h"
#include "support/application.h"
#include "support/folder.h"

#include <QAbstractItemView>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QMessageBox>
#include <QPushButton>
#include <QTimer>

#include <gtest/gtest.h>

namespace qorv {
namespace {

using test::application;
using test::waitFor;

struct Panels : testing::Test {
    // Declared first and so destroyed last, after the window.
    FakesScope fakes;
    test::Folder folder;
    std::unique_ptr<Window> window;

    void SetUp() override {
        application();
        window = std::make_unique<Window>(Window::Options{.size = {300, 200}, .leastSize = {100, 100}});
        window->show();
    }
    // Gives null when no modal dialog is open or when the topmost one is something else, such as
    // the question about replacing.
    QFileDialog* panel() const { return qobject_cast<QFileDialog*>(QApplication::activeModalWidget()); }
};

TEST_F(Panels, SeveralFoldersCanBeChosen) {
    for (auto* name : {"one", "two"}) files::makeFolders(folder.path(name));
    std::optional<QStringList> chosen;
    openPanel({.title = u"Add"_qs, .folders = true, .many = true, .start = folder.path()}, window.get(),
              [&](QStringList paths) { chosen = paths; });
    ASSERT_TRUE(panel());
    auto* list = panel()->findChild<QAbstractItemView*>(u"listView"_qs);
    // The dialog lists folders in the background, so the rows come later than the dialog itself.
    ASSERT_TRUE(waitFor([&] { return list->model()->rowCount(list->rootIndex()) == 2; }));
    for (int row : {0, 1}) {
        list->selectionModel()->select(list->model()->index(row, 0, list->rootIndex()),
                                       QItemSelectionModel::Select | QItemSelectionModel::Rows);
    }
    panel()->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Open)->click();
    ASSERT_TRUE(waitFor([&] { return chosen.has_value(); }));
    // The order in which the dialog reports a selection is not what is tested.
    chosen->sort();
    EXPECT_EQ(*chosen, (QStringList{folder.path("one"), folder.path("two")}));
}

TEST_F(Panels, AnExistingFileIsNotReplacedUnasked) {
    folder.write("keys.txt", "old");
    // The outer optional tells whether the callback came, the inner one whether a path was chosen
    // or the panel cancelled.
    std::optional<std::optional<QString>> chosen;
    auto save = [&] {
        chosen.reset();
        savePanel({.title = u"Export"_qs, .name = folder.path("keys"), .extension = u"txt"_qs}, window.get(),
                  [&](std::optional<QString> path) { chosen = path; });
        // With the extension added the name is keys.txt, which exists, so this click returns only
        // after the question is answered.
        panel()->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Save)->click();
    };
    for (auto [answer, expected] : {std::pair{QMessageBox::No, false}, {QMessageBox::Yes, true}}) {
        QTimer::singleShot(0, [answer] {           // the question has a loop of its own
            qobject_cast<QMessageBox*>(QApplication::activeModalWidget())->button(answer)->click();
        });
        save();
        // After a No the panel stays open, so it has to be closed before the callback comes,
        // without a path.
        if (!expected) panel()->reject();
        ASSERT_TRUE(waitFor([&] { return chosen.has_value(); }));
        EXPECT_EQ(*chosen, expected ? std::optional(folder.path("keys.txt")) : std::nullopt);
    }
}

TEST_F(Panels, MayCloseUnderTheMenuOfTheirFiles) {
    bool ended = false;
    openPanel({.title = u"Add"_qs, .folders = true, .start = folder.path()}, window.get(), [&](QStringList) { ended = true; });
    auto* shown = panel();
    ASSERT_TRUE(shown);
    QTimer::singleShot(0, [&] { shown->close(); });        // the menu has a loop of its own
    // Raises the menu as a right click would. The timer closes the panel while the menu is open,
    // so the panel is not touched afterwards.
    shown->findChild<QAbstractItemView*>(u"treeView"_qs)->customContextMenuRequested({});
    EXPECT_TRUE(waitFor([&] { return ended; }));
}

TEST(Drops, KeepEveryByteOfAName) {
    const QString odd = pathFromBytes("/tmp/caf\xe9 100%/a\nb");
    // The byte E9 is written as it is, not as UTF-8, and the percent sign and the line break are
    // escaped too.
    EXPECT_EQ(uriListOf({odd}), "file:///tmp/caf%E9%20100%25/a%0Ab\r\n");
    EXPECT_EQ(filesOfUriList(uriListOf({odd, u"/ü"_qs})), (QStringList{odd, u"/ü"_qs}));
    const char* foreign = "# comment\r\nhttp://host/a\r\nfile://localhost/b\r\nfile:/c\n"
                          "file://elsewhere/d\r\nfile:///bad%zz\r\nfile:relative";
    // An empty host and localhost both mean this machine, one slash is enough, and lines may end
    // without a carriage return. The comment, the web address, the other host, the bad escape and
    // the relative path are dropped.
    EXPECT_EQ(filesOfUriList(foreign), (QStringList{u"/b"_qs, u"/c"_qs}));
}

TEST(Clipboards, FilesAreNoText) {
    application();
    FakesScope scope;
    fakes().clipboard = std::make_shared<QMimeData>();
    fakes().clipboard->setData(u"text/uri-list"_qs, "file:///a\r\n");
    // Qt itself counts a list of URLs as text, so files have to be told apart here.
    EXPECT_EQ(pastedText(), std::nullopt);
    EXPECT_EQ(pastedFiles(), QStringList{u"/a"_qs});
    // Copying text replaces the whole content, so the files are gone afterwards.
    copyText(u"plain"_qs);
    EXPECT_EQ(pastedText(), u"plain"_qs);
    EXPECT_TRUE(pastedFiles().isEmpty());
}

TEST(Clipboards, ATextBringsNoNullCharacters) {
    application();
    FakesScope scope;
    fakes().clipboard = std::make_shared<QMimeData>();
    // Some programs hand over the terminator of a C string as part of the text.
    fakes().clipboard->setText(QString(u"ended as in C"_qs) + QChar::Null);
    EXPECT_EQ(pastedText(), u"ended as in C"_qs);
}

}  // namespace
}  // namespace qorv
