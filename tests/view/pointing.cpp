// Clicks, hovering, drags, and what is asked at a place.

#include "support.h"

namespace qorv::view {
namespace {

using Pointing = ViewTest;

// Fields are 50 wide, so in a row without spacing the middles lie at 25, 75, 125 and so on.
View field(const QColor& color = Qt::gray) { return Fill(color).frame({50, 50}); }

TEST_F(Pointing, MeetsTheInnermostHandlerWhosePressItWas) {
    QStringList told;
    // Makes a handler that notes its word. It refers to the list of the test, so that list has to
    // outlive the probe.
    auto say = [&](const char* word) { return [&told, word] { told << word; }; };
    Probe probe(HStack({.spacing = 0}, {
        field().onClick(say("first")),
        field().onClick(say("off")).disabled(true),
        field().clickThrough(),
        Gap(50, 50),
        ZStack({field().onClick(say("under")), field().onClick(say("over"))}),
        ZStack({field().onClick(say("lifted")).zOrder(1), field().onClick(say("later"))}),
    }).onClick(say("row")), {300, 50});

    // Six clicks tell five words. The one at 75 says nothing, those at 125 and 175 fall through to
    // the row, and at 275 the order lifts the first view above the later one.
    for (double x : {25, 75, 125, 175, 225, 275}) probe.click({x, 25});
    EXPECT_EQ(told, QStringList({"first", "row", "row", "over", "lifted"}));       // a disabled one swallows it

    told.clear();
    probe.press({25, 25});
    probe.release({225, 25});                      // let go on a neighbour: a click for what is around both
    EXPECT_EQ(told, QStringList({"row"}));
}

// The list is updated between the press and its end.
TEST_F(Pointing, MeansTheRowThatHasMovedFromUnderIt) {
    Observed<QStringList> rows = QStringList{"a", "b"};
    QStringList told;
    // A local struct cannot use the variables of the test, so it is given pointers. The id of a
    // row is its text, which lets a row be known again after others came before it.
    struct List : Component {
        Observed<QStringList>* rows;
        QStringList* told;
        View body() {
            return VStack({.spacing = 0}, {ForEach(rows->get(), [this](const QString& row) {
                return field().onClick([this, row] { told->append(row); }).id(row);
            })});
        }
    };
    Probe probe(List{.rows = &rows, .told = &told}, {50, 150});
    // At 75 lies the second row, "b", from 50 to 100.
    probe.press({25, 75});
    rows.set({"new", "a", "b"});
    // Now "a" lies at 75 and "b" from 100 to 150. A click that went by place alone would tell "a".
    probe.settle();
    probe.release({25, 75});
    EXPECT_EQ(told, QStringList("b"));
}

TEST_F(Pointing, TellsCountAndModifiersOfAClick) {
    QList<int> counts;
    Mods mods;
    Probe probe(field().onClick([&](Click click) { counts << click.count, mods = click.mods; }), {50, 50});
    // A double click is heard twice, first with count 1 and then with 2, and Qt's Control modifier
    // arrives as Mod::Command.
    probe.click({25, 25}, Qt::ControlModifier, 2);
    EXPECT_EQ(counts, QList({1, 2}));
    EXPECT_EQ(mods, Mods(Mod::Command));
}

TEST_F(Pointing, HoversWhatLiesUnderItNow) {
    Observed<bool> moved = false;
    QStringList told;
    struct Window : Component {
        Observed<bool>* moved;
        QStringList* told;
        View body() {
            // Notes "+" and the name when the pointer comes and "-" when it goes, so the order of
            // the calls can be compared as well.
            auto hover = [this](const char* name) { return [this, name](bool on) { *told << QString(on ? "+" : "-") + name; }; };
            return HStack({.spacing = 0}, {
                *moved ? Gap(50, 50) : nothing,
                field().onHover(hover("inner")).padding(0, 0).onHover(hover("outer")),
                field().onHover(hover("other")),
            }).expand(Align::Left);
        }
    };
    Probe probe(Window{.moved = &moved, .told = &told}, {200, 50});
    probe.hover({25, 25});
    EXPECT_EQ(told, QStringList({"+inner", "+outer"}));
    // The gap pushes the first field from 0 to 50, so the resting pointer at 25 is over nothing
    // that listens.
    moved.set(true);
    probe.settle();                                // the pointer rests, the views move
    // Skips the two entries that were checked before; the next check skips four in the same way.
    EXPECT_EQ(told.mid(2), QStringList({"-inner", "-outer"}));
    probe.hover({125, 25});
    probe.leave();
    EXPECT_EQ(told.mid(4), QStringList({"+other", "-other"}));
}

TEST_F(Pointing, DragsEndOnEveryWay) {
    Observed<bool> there = true;
    struct Window : Component {
        Observed<bool>* there;
        std::vector<Drag>* drags;
        int* clicks;
        View body() {
            // The gap shifts the first field by 20, so that places in the space "row" differ from
            // places in the field: a press at 30 would be 10 there. The other field answers false
            // to its first drag, which refuses the rest.
            return HStack({.spacing = 0}, {
                Gap(20, 50),
                *there ? field().onDrag([this](const Drag& drag) { drags->push_back(drag); }, {.space = "row"})
                             .onClick([this] { ++*clicks; })
                       : nothing,
                field().onDrag([this](const Drag& drag) { return drags->push_back(drag), false; }),
            }).expand(Align::Left).space("row");
        }
    };
    std::vector<Drag> drags;
    int clicks = 0;
    Probe probe(Window{.there = &there, .drags = &drags, .clicks = &clicks}, {200, 50});
    probe.press({30, 25});
    probe.move({33, 25});
    EXPECT_TRUE(drags.empty());                    // not yet 5 points
    probe.move({60, 25});
    probe.release({70, 25});
    // One for the move to 60 and one for the release. The move to 33 is not made up for.
    ASSERT_EQ(drags.size(), 2);
    // The start is where the button went down, not where the drag was first recognized.
    EXPECT_EQ(drags[0].start, QPointF(30, 25));
    EXPECT_EQ(drags[1].place, QPointF(70, 25));
    EXPECT_EQ(drags[1].state, Drag::Ended);
    // The same field has a click handler, but a press that became a drag is no click.
    EXPECT_EQ(clicks, 0);

    drags.clear();
    probe.press({30, 25});
    probe.move({60, 25});
    probe.press(Qt::Key_Escape);
    EXPECT_EQ(drags.back().state, Drag::Cancelled);
    probe.release({60, 25});

    drags.clear();
    probe.press({30, 25});
    probe.move({60, 25});
    // Takes the dragged view away while the button is down. Its handler must still hear an end.
    there.set(false);
    probe.settle();
    EXPECT_EQ(drags.back().state, Drag::Cancelled);
    probe.release({60, 25});

    drags.clear();
    // With the first field back, the second one lies from 70 to 120, where the next drag begins at
    // 80.
    there.set(true);
    probe.settle();
    probe.drag({80, 25}, {180, 25});               // refused: it hears of one move only
    EXPECT_EQ(drags.size(), 1);
}

TEST_F(Pointing, FindsToolTips) {
    Probe probe(HStack({.spacing = 0}, {field().toolTip("<b>inner</b>"), field().toolTip("")}).toolTip("outer"), {100, 50});
    EXPECT_EQ(probe.toolTip({25, 25}), "<b>inner</b>");
    // An empty tip counts as none, so the one around it is found.
    EXPECT_EQ(probe.toolTip({75, 25}), "outer");
}

}  // namespace
}  // namespace qorv::view
