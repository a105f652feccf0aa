// Views in a real window, acted on through the window system.

#include "support.h"

#include "platform/input/clipboard.h"
#include "support/folder.h"
#include "support/window.h"
#include "view/focus.h"

#include <QMimeData>

namespace qorv::view {
namespace {

struct InWindow : ViewTest, test::ViewWindow {};

TEST_F(InWindow, PopoversCloseByThemselves) {
    struct Bar : Component {
        State<bool> open = false;
        int* chosen;
        View body() {
            return VStack({
                Spacer(),
                Text("button").onClick([this] { open = !open; })
                    .popover(open, [this] { return Text("choice").padding(10).background(Qt::white, 8).onClick([this] { ++*chosen; }); }, Align::Top),
                Text("elsewhere"),
            });
        }
    };
    int chosen = 0;
    show(Bar{.chosen = &chosen});
    auto isOpen = [&] { return has("choice"); };

    click("button");
    ASSERT_TRUE(isOpen());
    EXPECT_LT(at("choice").y(), at("button").y());
    click("choice");
    EXPECT_TRUE(isOpen());
    EXPECT_EQ(chosen, 1);
    click("elsewhere");
    EXPECT_FALSE(isOpen());
    click("button");
    click("button");                               // closes it, and does not open it again
    EXPECT_FALSE(isOpen());
    click("button");
    robot::press(window.get(), "⎋");
    EXPECT_FALSE(isOpen());
}

TEST_F(InWindow, TextsAreSelectedAndCopied) {
    qorv::fakes().clipboard = std::make_shared<QMimeData>();
    show(VStack({.align = Align::Left}, {Text("first words here"), Text("second")}).selectable());
    QPointF first = at("first words here"), second = at("second");
    robot::click(window.get(), first, 2);
    robot::press(window.get(), "⌘C");
    EXPECT_EQ(pastedText(), "words");
    robot::drag(window.get(), second - QPointF(200, 0), second + QPointF(200, 0));
    robot::press(window.get(), "⌘C");
    EXPECT_EQ(pastedText(), "words");              // it began beside the text
    robot::drag(window.get(), second, second + QPointF(200, 0));
    robot::press(window.get(), "⌘A");
    robot::press(window.get(), "⌘C");
    EXPECT_EQ(pastedText(), "second");
}

TEST_F(InWindow, FilesAreDroppedWhereTheyAreWanted) {
    test::Folder folder;
    folder.write("it's 1.txt", "x");
    QStringList told;
    show(VStack({.spacing = 0}, {
        Fill(Qt::red).dropTarget({.over = [](const Drop&) { return false; }, .perform = [&](const Drop&) { told << "refused"; }}),
        Fill(Qt::blue).dropTarget({.over = [](const Drop& drop) { return drop.list.isEmpty(); },
                                   .perform = [&](const Drop& drop) { told += drop.files; }, .left = [&] { told << "left"; }}),
    }));
    robot::drop(window.get(), {200, 50}, {folder.path("it's 1.txt")});
    robot::drop(window.get(), {200, 250}, {folder.path("it's 1.txt")});
    test::waitFor([&] { return told.size() > 1; });
    EXPECT_EQ(told, QStringList({"left", folder.path("it's 1.txt")}));
}

TEST_F(InWindow, ListsHaveTheKeyboardUntilAnotherFieldTakesIt) {
    QStringList keys;
    bool all = false;
    struct Panel : Component {
        QStringList* keys;
        bool* all;
        ListFocus focus = {};
        View body() {
            return Text("list").onClick([this] { focus.take(); }).background(KeyCatcher{
                .focus = focus, .name = "tree", .onKey = [this](const InputEvent& e) { return *keys << shownKeys(*chordOf(e)), true; },
                .onSelectAll = [this] { *all = true; }});
        }
    };
    show(Panel{.keys = &keys, .all = &all});
    robot::press(window.get(), "x");
    EXPECT_TRUE(keys.isEmpty());
    robot::click(window.get(), at("list"));
    for (auto key : {"x", "⇥", "⌘A", "↩"}) robot::press(window.get(), key);
    EXPECT_EQ(keys, QStringList({"X", "Tab", "Return"}));
    EXPECT_TRUE(all);
}

}  // namespace
}  // namespace qorv::view
