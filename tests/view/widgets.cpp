// Real widgets among painted views, floating layers, and the keyboard.

#include "support.h"
#include "view/focus.h"

#include <QHelpEvent>
#include <QLineEdit>

namespace qorv::view {
namespace {

// Checks how real Qt widgets live among painted views: where they stand, when they are hidden,
// kept or deleted, what covers or clips them, and who gets the keyboard. The tests describe a tree
// with Hosted, Floating, Scroll or KeyCatcher, change an Observed value or the size, and look at
// the host's child widgets. A change of a value takes effect when the probe settles, so the checks
// come after that. The widget's identity matters as much as its place, since a new widget in the
// same spot would have lost its text, cursor and focus.
class Widgets : public ViewTest {
   protected:
    // Looks at direct children of the host only and returns the first line edit, or null when
    // there is none.
    static QLineEdit* edit(Probe& probe) {
        for (auto* child : probe.host().children()) {
            if (auto* found = dynamic_cast<QLineEdit*>(child)) return found;
        }
        return nullptr;
    }
};

struct Form : Component {
    Observed<QString>* text;
    Observed<int>* state;                          // 0 shown, 1 hidden, 2 gone
    View body() {
        // The first function makes the widget and the second brings the model's text into it.
        // textEdited is not emitted by setText, so writing the model into the field does not come
        // back as an edit.
        auto field = Hosted<QLineEdit>([this] {
            auto* edit = new QLineEdit;
            QObject::connect(edit, &QLineEdit::textEdited, [this](const QString& now) { text->set(now); });
            // A mark that would overwrite the typed text if the field reported its end while being
            // removed.
            QObject::connect(edit, &QLineEdit::editingFinished, [this] { text->set("finished"); });
            return edit;
        }, [this](QLineEdit& edit) { edit.setText(*text); });
        return VStack({.spacing = 0}, {
            *state == 2 ? nothing : field.frame({100, 20}).hidden(*state == 1),
            Text("below"),
        }).expand(Align::Top);
    }
};

TEST_F(Widgets, StandInTheirFrameAndFollowWhatTheyShow) {
    Observed<QString> text = QString("a");
    Observed<int> state = 0;
    Probe probe(Form{.text = &text, .state = &state}, {200, 100});
    QPointer<QLineEdit> field = edit(probe);
    ASSERT_TRUE(field);
    // Centred in the width: (200 - 100) / 2 = 50. The column is aligned to the top, hence y = 0.
    EXPECT_EQ(field->geometry(), QRect(50, 0, 100, 20));
    EXPECT_EQ(field->text(), "a");
    text.set("b");
    probe.settle();
    EXPECT_EQ(field->text(), "b");

    state.set(1);
    probe.settle();
    EXPECT_TRUE(field->isHidden());
    // A hidden field keeps its 20 points of height, so the text below does not move up.
    EXPECT_EQ(probe.find("below").frame().top(), 20);
    state.set(0);
    probe.settle();
    EXPECT_FALSE(field->isHidden());
    // Hiding and showing must not make a second widget.
    EXPECT_EQ(edit(probe), field);
}

TEST_F(Widgets, GoWithoutAWord) {
    Observed<QString> text = QString("a");
    Observed<int> state = 0;
    Probe probe(Form{.text = &text, .state = &state}, {200, 100});
    probe.host().show();
    probe.host().activateWindow();
    QPointer<QLineEdit> field = edit(probe);
    field->setFocus();
    field->insert("typed");
    state.set(2);
    probe.settle();
    // Deferred deletes are sent by hand, as no event loop runs here that would get to them.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(field);
    EXPECT_EQ(text.peek(), "atyped");              // no editingFinished on its way out
    EXPECT_EQ(probe.host().focusWidget(), &probe.host());
}

TEST_F(Widgets, LieBelowWhatFloatsLater) {
    int clicks = 0;
    auto field = [] { return Hosted<QLineEdit>([] { return new QLineEdit; }).frame({100, 20}); };
    Probe probe(ZStack({
        field(),
        Floating(Text("over").frame({60, 20}).background(Qt::red).onClick([&] { clicks++; })),
        Floating(VStack({Text("passes").background(Qt::blue)})).clickThrough(),
    }), {200, 100});
    // The middle of the host, where the field (x 50 to 150), the red card (70 to 130) and the blue
    // text lie on top of each other. The topmost lets clicks through, so the card gets this one.
    probe.click({100, 50});
    EXPECT_EQ(clicks, 1);
    // Inside the field but left of the card: a floating layer must not cover the field beyond what
    // it shows.
    EXPECT_EQ(probe.host().childAt(55, 50), edit(probe));
    EXPECT_EQ(probe.picture().pixelColor(72, 50), QColor(Qt::red));
}

// Qt's timer for tips still reaches the layer of a popup that has just closed.
TEST_F(Widgets, OutliveWhatTheyPaint) {
    struct Popup : Component {
        Observed<bool>* isOpen;
        View body() { return *isOpen ? Floating(Text("card").toolTip("tip")) : nothing; }
    };
    Observed<bool> isOpen = true;
    Probe probe(Popup{.isOpen = &isOpen}, {200, 100});
    // A guarded pointer, so that the check below can tell whether the layer outlived its popup.
    QPointer<QWidget> layer = probe.host().childAt(probe.find("card").frame().center().toPoint());
    isOpen.set(false);
    probe.settle();
    ASSERT_TRUE(layer);
    QHelpEvent tip(QEvent::ToolTip, {5, 5}, {});
    // event() is protected in QWidget but public in QObject, hence the cast. Events start out
    // accepted, so the last check shows that the layer turned the tip down.
    static_cast<QObject&>(*layer).event(&tip);
    EXPECT_FALSE(tip.isAccepted());
}

TEST_F(Widgets, AreCutOffByTheirScrollView) {
    Probe probe(Scroll(VStack({.spacing = 0}, {
        Gap(1, 90), Hosted<QLineEdit>([] { return new QLineEdit; }).frame({80, 20}), Gap(1, 200),
    })), {100, 100});
    // The field runs from 90 to 110 in a view 100 high, so its upper 10 points remain.
    EXPECT_EQ(edit(probe)->mask(), QRegion(0, 0, 80, 10));
    probe.wheel({5, 5}, -1);
    // The wheel moved the content by 60, from y = 90 to 30. The field now lies wholly in view, and
    // an empty region means that no mask is set.
    EXPECT_TRUE(edit(probe)->mask().isEmpty());
    EXPECT_EQ(edit(probe)->y(), 30);
}

TEST_F(Widgets, StayWhenTheirRowTakesAnotherForm) {
    const auto row = [](double more) {
        return HStack({.spacing = 0}, {
            Hosted<QLineEdit>([] { return new QLineEdit; }).frame({50, 20}),
            more > 0 ? Gap(more, 20) : nothing,
        });
    };
    // The forms are 200, 110 and 50 wide. The widths tried below, 120, 60 and 300, choose the
    // second, the third and the first again, each of which describes a field of its own.
    Probe probe(FirstThatFits(Qt::Horizontal, {row(150), row(60), row(0)}), {300, 40});
    // Fields of forms not chosen may exist as hidden children, so hidden ones are passed over.
    const auto shown = [&] {
        QWidget* found = nullptr;
        for (auto* child : probe.host().children()) {
            auto* field = dynamic_cast<QLineEdit*>(child);
            if (field && !field->isHidden()) found = field;
        }
        return found;
    };
    auto* field = shown();
    for (int width : {120, 60, 300}) {
        probe.resize({double(width), 40});
        EXPECT_EQ(shown(), field) << width;
    }
}

TEST_F(Widgets, GoHomeWhileNobodyChoosesWhoHasTheKeyboard) {
    struct Window : Component {
        Observed<bool>*hasList, *hasRows;
        View body() {
            const auto list = [](const char* name, Home home) {
                return Text(name).background(KeyCatcher{.name = name, .home = home});
            };
            // A list without rows asks for the keyboard less strongly than one with rows, and the
            // tree is the spare place for it.
            const View changes = list("list", *hasRows ? Home::First : Home::Empty);
            return VStack({list("tree", Home::Spare), *hasList ? changes : nothing});
        }
    };
    Observed<bool> hasList = false, hasRows = true;
    Probe probe(Window{.hasList = &hasList, .hasRows = &hasRows}, {100, 60});
    probe.host().show();
    probe.host().activateWindow();
    const auto holder = [&] {
        probe.settle();
        return probe.host().focusWidget()->objectName();
    };
    // Twice, because losing the list and getting it back must work the same as long as no key was
    // pressed.
    for (int time = 0; time < 2; time++) {
        hasList.set(true);
        EXPECT_EQ(holder(), "list");               // a start ends there, however late its rows come
        // Becoming empty must not cost a list the keyboard it already holds.
        hasRows.set(false);
        EXPECT_EQ(holder(), "list");               // somebody may look at it by now
        // Rows are back before the list goes, so that it returns as Home::First in the next round.
        hasRows.set(true);
        hasList.set(false);
        EXPECT_EQ(holder(), "tree");
    }
    probe.press(Qt::Key_Down);
    hasList.set(true);
    EXPECT_EQ(holder(), "tree");                   // somebody is on the way through it
}

TEST_F(Widgets, CatchKeysForPaintedLists) {
    struct List : Component {
        Observed<FocusToken>* token;
        QStringList* told;
        ListFocus focus = {};
        // Set by onFocusChange and shown as "on" or "off", which lets the test read the focus from
        // the painted text.
        State<bool> hasKeyboard = false;
        View body() {
            return Text(hasKeyboard ? "on" : "off").onClick([this] { focus.take(); })
                .background(KeyCatcher{.focus = focus, .focusToken = *token, .name = "tree",
                                       .onKey = [this](const InputEvent& e) { return *told << e.base, e.base == "x"; },
                                       .onFocusChange = [this](bool on) { hasKeyboard = on; }})
                .onExit([this] { *told << "exit"; });
        }
    };
    Observed<FocusToken> token = FocusToken::next();
    // Handed out before the list is built, so the token the list starts with is no longer the
    // latest one.
    const FocusToken newer = FocusToken::next();
    QStringList told;
    auto make = [&] {
        // Takes the keyboard at the start, so that the list has to win it from somebody.
        const View home = Text("home").background(KeyCatcher{.name = "home", .home = Home::First});
        auto probe = std::make_unique<Probe>(VStack({home, List{.token = &token, .told = &told}}), QSizeF(100, 60));
        probe->host().show();
        probe->host().activateWindow();
        test::waitFor([&] { return probe->host().isActiveWindow(); });
        QCoreApplication::processEvents();
        probe->settle();
        return probe;
    };
    auto probe = make();
    EXPECT_TRUE(probe->has("off"));                // a new one takes the keyboard only when it was just asked to
    token.set(newer);
    EXPECT_TRUE(test::waitFor([&] { return probe->has("on"); }));
    // onKey claims only "x". Escape is noted as well but returned unclaimed, and so goes on to
    // onExit.
    probe->press(Qt::Key_X, {}, "x");
    probe->press(Qt::Key_Escape);
    EXPECT_EQ(told.first(), "x");
    EXPECT_EQ(told.last(), "exit");                // climbs outwards

    // The old window has to go first. The new list is built with the newer token from the start
    // and still takes the keyboard from "home".
    probe.reset();
    probe = make();                                // the wish was not met by anybody else
    EXPECT_TRUE(test::waitFor([&] { return probe->has("on"); }));
}

}  // namespace
}  // namespace qorv::view
