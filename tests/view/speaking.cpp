// What assistive tools are told.

#include "support.h"
#include "view/access.h"
#include "view/focus.h"

#include <QAccessible>
#include <QLineEdit>

#include <QtGui/private/qguiapplication_p.h>
#include <QtGui/qpa/qplatformaccessibility.h>
#include <QtGui/qpa/qplatformintegration.h>

namespace qorv::view {
namespace {

using Speaking = ViewTest;

// Builds small view trees in a Probe or a Host and checks the names, roles, states and focus they
// report to assistive tools. The answers are read in two ways: from the interface that QAccessible
// returns for the host, and from the view module's own spoken, spokenAs and focusedElement. Focus
// is set on real child widgets, while the answer is expected to name a painted element. After a
// view or a model changes, the host is settled before its new answer is read, except where the
// time before settling is itself under test.
TEST_F(Speaking, NamesWhatCanBeClickedAndReadsTheRest) {
    int pressed = 0;
    Probe probe(VStack({
        Text("Title"),
        HStack({Text("Commit"), Text("⌘K")}).toolTip("Commits all").onClick([&] { pressed++; }),
        Symbol("xmark", 10).label("Close (Esc)").toolTip("Close (Esc)").onClick([] {}).disabled(true),
        Text("a.txt").checked(std::nullopt).onClick([] {}),
        Text("row").selected(true),
        partsOf(HStack({Text("Dark").selected(true)}), "Appearance"),
        VStack({Text("a (b).txt").selected(false).toolTip("a (b).txt")}).list("Files"),
        HStack({Gap(10).onClick([] {}).label("Next (F7)")}).toolTip("Next (F7)"),          // as most controls get it
        HStack({Text("A").label({}), Text("app")}).selected(false),      // a letter that is only a picture
        Text("hidden").hidden(),
        Gap(10).onClick([] {}).label({}),          // ground that can be dragged
        Text("lint: line 1").selectable(),
    }), {200, 200});

    auto* host = QAccessible::queryAccessibleInterface(&probe.host());
    ASSERT_TRUE(host);
    struct { const char* name; QAccessible::Role role; } expected[] = {
        {"Title", QAccessible::StaticText}, {"Commit ⌘K", QAccessible::Button}, {"Close", QAccessible::Button},
        {"a.txt", QAccessible::CheckBox}, {"row", QAccessible::RadioButton},
        {"Appearance: Dark", QAccessible::RadioButton}, {"Files", QAccessible::List}, {"Next", QAccessible::Button},
        {"app", QAccessible::RadioButton}, {"lint: line 1", QAccessible::StaticText},
    };
    // Twelve views go in and ten come out: the hidden text and the clickable gap with an empty
    // label are left out. The loop below indexes the table by child number, so the count has to be
    // right first.
    ASSERT_EQ(host->childCount(), std::size(expected));
    for (int i = 0; i < host->childCount(); i++) {
        EXPECT_EQ(host->child(i)->text(QAccessible::Name), expected[i].name);
        EXPECT_EQ(host->child(i)->role(), expected[i].role) << expected[i].name;
        // Asking twice for the same child has to give something that the host finds again under
        // the same number.
        EXPECT_EQ(host->indexOfChild(host->child(i)), i);
    }
    EXPECT_EQ(host->child(1)->text(QAccessible::Description), "Commits all");
    // The key in parentheses is split off the label: "Close (Esc)" gives the name "Close" and the
    // description "Esc". The file name "a (b).txt" further down keeps its parentheses.
    EXPECT_EQ(host->child(2)->text(QAccessible::Description), "Esc");
    EXPECT_TRUE(host->child(2)->state().disabled);
    // A check without a value is the mixed state. A selected row outside a list is told as a radio
    // button, so its selection shows up as checked.
    EXPECT_TRUE(host->child(3)->state().checkStateMixed);
    EXPECT_TRUE(host->child(4)->state().checked);
    // The same selected() that makes a radio button elsewhere makes a list item inside a list.
    EXPECT_EQ(host->child(6)->child(0)->role(), QAccessible::ListItem);
    EXPECT_EQ(host->child(6)->child(0)->text(QAccessible::Name), "a (b).txt");
    EXPECT_EQ(host->child(7)->text(QAccessible::Description), "F7");
    host->child(1)->actionInterface()->doAction(QAccessibleActionInterface::pressAction());
    EXPECT_EQ(pressed, 1);
}

TEST_F(Speaking, TellsWhatHasTheKeyboard) {
    const KeyCatcher keys{.name = {}, .onKey = [](const InputEvent&) { return false; }};
    KeyCatcher ofList = keys;
    ofList.name = "list";
    Probe probe(VStack({
        Text("Commit").onClick([] {}).background(keys),
        Text("Fetch").background(keys).checked(true),
        VStack({Text("light").selected(true), Text("dark").selected(false)}).background(keys).list("Themes"),
        VStack({
            Text("one").selected(false),
            HStack({
                Gap(5).onClick([] {}).expanded(true), Gap(5).checked(false),
                Text("two"), Text("2"), Text("more").onClick([] {}),
            }).selected(true),
        }).background(ofList).list("Changes"),
        VStack({Text("none").selected(false)}).background(ofList).list("Log"),
        // Its ground gives the keyboard.
        HStack({Text("Amend"), Gap(5).onClick([] {}).label("Describe").background(keys)}).onClick([] {}).label({}),
        VStack({Text("Fonts"), Gap(5)}).onClick([] {}).background(keys).selected(false),
    }), {200, 200});

    QStringList told;
    // Each of the seven catchers above is expected to give one child widget, so the answers come
    // in the order of the views.
    for (auto* widget : probe.host().findChildren<QWidget*>()) {
        widget->setFocus();
        const auto now = spokenAs(*focusedElement(probe.host()));
        told << now->name + ' ' + QString::number(int(now->role)) + (now->expanded ? " open" : "");
    }
    auto expected = [](const char* name, Role role) { return QString(name) + ' ' + QString::number(int(role)); };
    EXPECT_EQ(told, QStringList({
        expected("Commit", Role::Button), expected("Fetch", Role::CheckBox), expected("light", Role::Item),
        expected("two 2", Role::CheckBox) + " open", expected("Log", Role::List), expected("Describe", Role::Button),
        expected("Fonts", Role::Item),
    }));
}

TEST_F(Speaking, ReadsARowWithWhatItsButtonsTellOfIt) {
    // Clickable itself, so without tellingOfRow it would stand as a button of its own, as "Fetch"
    // does, whose text is missing from the row's name.
    const View branch = HStack({Text("main"), Text("↓1"), Gap(5).label("Pulling")}).onClick([] {});
    Probe probe(HStack({
        Text("shop"), tellingOfRow(branch), Symbol("network", 10).label("on a host"), Text("Fetch").onClick([] {}),
    }).selected(true), {200, 20});
    EXPECT_EQ(spoken(*probe.host().tree().root).front().name, "shop main ↓1 Pulling on a host");
}

// The keyboard stays in the field, and what the arrows reach is heard.
TEST_F(Speaking, TellsTheRowThatAFieldWouldOpen) {
    Observed<int> selected = 0;
    struct Rows : Component {
        Observed<int>* selected;
        View body() {
            // Just the row at the selected index is marked as serving the field. "tab" is selected
            // too but not marked, which shows that selection alone does not make a row count as
            // focused.
            const auto row = [&](const char* name, int at) {
                const View text = Text(name).selected(*selected == at);
                return *selected == at ? servingField(text) : text;
            };
            return VStack({
                Hosted<QLineEdit>([] { return new QLineEdit; }).frame({100, 20}),
                Text("tab").selected(true), row("one", 0), row("two", 1),
            });
        }
    };
    Probe probe(Rows{.selected = &selected}, {200, 200});
    auto* host = QAccessible::queryAccessibleInterface(&probe.host());
    // Joins the names of all focused children, so two rows claiming the focus at once would fail
    // the comparison as well.
    const auto focused = [&] {
        QStringList names;
        for (int i = 0; i < host->childCount(); i++) {
            if (host->child(i)->state().focused) names << host->child(i)->text(QAccessible::Name);
        }
        return names.join(' ');
    };
    EXPECT_EQ(focused(), "");
    probe.host().findChild<QLineEdit*>()->setFocus();
    EXPECT_EQ(focused(), "one");
    selected.set(1);
    // The new selection reaches the tree only when the body has been built again.
    probe.settle();
    EXPECT_EQ(focused(), "two");
}

// A menu takes the keyboard and gives it back, which a reader hears of by what Qt tells of the keys alone.
TEST_F(Speaking, TellsOfTheSameRowAgainAfterAMenu) {
    auto* tools = QGuiApplicationPrivate::platformIntegration()->accessibility();
    tools->setActive(true);
    const KeyCatcher keys{.name = "list", .onKey = [](const InputEvent&) { return false; }};
    Probe probe(VStack({Text("one").selected(true), Text("two").selected(false)}).background(keys).list("Files"), {200, 200});
    auto* widget = probe.host().findChild<QWidget*>("list");
    probe.host().show();
    probe.host().activateWindow();
    widget->setFocus();
    ASSERT_TRUE(test::waitFor([&] { return probe.host().isActiveWindow(); }));
    tellAssistiveTools(probe.host());

    // Static, because the handler is a plain function pointer and its lambda can capture nothing.
    static QStringList heard;
    // Qt returns the handler that was installed before. Called by hand below, it gets the event
    // for the whole list widget, and what it passes on lands in the recorder: one event, for the
    // row "one".
    const auto pass = QAccessible::installUpdateHandler([](QAccessibleEvent* event) {
        if (event->type() == QAccessible::Focus) heard << event->accessibleInterface()->text(QAccessible::Name);
    });
    QAccessibleEvent back(widget, QAccessible::Focus);
    pass(&back);
    EXPECT_EQ(heard, QStringList("one"));
    QAccessible::installUpdateHandler(pass);
    tools->setActive(false);
}

// A reader may ask at any moment, also after a view has gone and before the next turn, or while the window closes.
TEST_F(Speaking, AnswersWhenWhatItTellsOfHasGone) {
    QWidget window;
    auto* host = new Host(VStack({Text("Title"), Text("Commit").onClick([] {})}), &window);
    host->resize(200, 200);
    host->settle();
    auto* told = QAccessible::queryAccessibleInterface(host);
    ASSERT_EQ(told->childCount(), 2);
    // Held across the change of view on purpose: the interface must still answer isValid() once
    // its text has gone.
    auto* title = told->child(0);

    host->setView(Text("Other"));
    EXPECT_FALSE(title->isValid());
    // Before the host settles, a child may be null or already the new one, but it must not be the
    // old title.
    for (int i = 0; i < told->childCount(); i++)
        EXPECT_FALSE(told->child(i) && told->child(i)->text(QAccessible::Name) == "Title");
    host->settle();
    ASSERT_EQ(told->childCount(), 1);
    EXPECT_EQ(told->child(0)->text(QAccessible::Name), "Other");

    host->setParent(nullptr);                      // as a closing window does it, a turn before the host goes
    EXPECT_EQ(told->childCount(), 0);
    EXPECT_EQ(told->child(0), nullptr);
    // Without a parent, the host is no longer deleted by the window.
    delete host;
}

}  // namespace
}  // namespace qorv::view
