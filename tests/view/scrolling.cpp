// Scroll views and lists.

#include "support.h"
#include "view/currentrow.h"

namespace qorv::view {
namespace {

using Scrolling = ViewTest;

TEST_F(Scrolling, MovesWithinItsContentAndPassesTheRestOn) {
    Scroller outer, inner;
    auto lines = [](int count) { return Fill(Qt::gray).frame({50, count * 10.0}); };
    Probe probe(Scroll(VStack({.spacing = 0}, {Scroll(lines(30), {.scroller = inner}).frame({.height = 100}), lines(50)}),
                       {.scroller = outer}), {100, 200});
    // The inner view counts with its frame of 100 and not with its 300 of content: 100 + 500.
    EXPECT_EQ(outer.contentLength(), 600);
    probe.wheel({50, 50}, -2);
    // One step of the wheel is 60 points, and turning it by a negative number goes down.
    EXPECT_EQ(inner.offset(), 120);
    probe.wheel({50, 50}, -100);
    // The inner end is 300 - 100 = 200. What is left of this turn does not go to the outer view,
    // as the next check shows.
    EXPECT_EQ(inner.offset(), 200);
    EXPECT_EQ(outer.offset(), 0);
    probe.wheel({50, 50}, -1);                     // the inner one has reached its end
    EXPECT_EQ(outer.offset(), 60);
    // Any target is cut to the end, here 600 - 200 = 400. In a taller host the end comes sooner,
    // 600 - 500 = 100, and the offset has to follow.
    outer.scrollTo(1e9);
    probe.settle();
    EXPECT_EQ(outer.offset(), 400);
    probe.resize({100, 500});
    EXPECT_EQ(outer.offset(), 100);
}

// Nobody in the window has the keyboard: there is only something to read.
TEST_F(Scrolling, IsDoneByTheKeysForPagesToo) {
    Scroller aside, read;
    const View lines = Fill(Qt::gray).frame({50, 1000}), beside = Scroll(lines, {.scroller = aside}).frame({.width = 50});
    Probe probe(HStack({.spacing = 0}, {beside, Scroll(lines, {.scroller = read})}), {200, 124});
    // The offsets build on each other, as each key starts where the one before has ended. A page
    // is 100 of the 124 in sight, so a little of the old page stays, and the end is 1000 - 124 =
    // 876.
    const std::pair<Qt::Key, double> keys[] = {{Qt::Key_PageDown, 100}, {Qt::Key_PageDown, 200}, {Qt::Key_PageUp, 100},
                                           {Qt::Key_End, 876}, {Qt::Key_Home, 0}};
    for (const auto& [key, offset] : keys) {
        probe.press(key);
        EXPECT_EQ(read.offset(), offset);
    }
    // The view beside has the same content and comes first, yet the keys must not move it.
    EXPECT_EQ(aside.offset(), 0);
}

// A list that counts how often a row is made. The count belongs to the test, so it goes on over
// rebuilds.
struct Rows : Component {
    Observed<int>* selected;
    int* builds;
    int count = 10'000;
    Scroller scroller = {};
    View body() {
        // Halving the index gives rows 0 and 1 the same id, then 2 and 3, and so on.
        return List({.count = count, .height = 20, .id = [](int i) { return i / 2; },          // equal ids are survived
                     .row = [this](int i) {
                         ++*builds;
                         // The selection is read while the row is made, so a row that was selected
                         // has to be made again to get its mark.
                         return Text(QString::number(i) + (*selected == i ? "!" : "")).expand(Align::Left)
                             .onClick([this, i] { selected->set(i); });
                     },
                     .margin = {.top = 4, .bottom = 4}, .scroller = scroller});
    }
};

TEST_F(Scrolling, MakesOnlyRowsInSight) {
    Observed<int> selected = -1;
    int builds = 0;
    Probe probe(Rows{.selected = &selected, .builds = &builds}, {200, 100});
    // Below the margin of 4 there are 96 points for rows of 20, which is 4.8 and so five rows, the
    // last one cut.
    EXPECT_EQ(builds, 5);
    // The margin of 4 and half a row of 20.
    EXPECT_EQ(probe.find("0").frame().center().y(), 14);
    probe.wheel({50, 50}, -1);                     // three rows on
    // At 60 the rows 2 to 7 are in sight. Rows 2, 3 and 4 are kept, so only 5, 6 and 7 are made.
    EXPECT_EQ(builds, 8);
    EXPECT_EQ(probe.texts(), QStringList({"2", "3", "4", "5", "6", "7"}));

    probe.find("4").click();
    EXPECT_TRUE(probe.has("4!"));
    EXPECT_EQ(probe.texts().size(), 6);
}

TEST_F(Scrolling, RevealsRowsThatAreMadeInTheSameTurn) {
    struct Window : Component {
        Observed<int>* count;
        Scroller* scroller;
        View body() {
            return List({.count = *count, .height = 20, .row = [](int i) { return Text(QString::number(i)); },
                         .scroller = *scroller});
        }
    };
    Observed<int> count = 3;
    Scroller scroller;
    Probe probe(Window{.count = &count, .scroller = &scroller}, {200, 100});
    // The cases run in this order, each from the offset the last one left. Row 50 ends at 1020, so
    // at least 920 is needed in a height of 100. Rows 49 and 46 are then in sight already and move
    // nothing. Row 40 lies above and goes to the top at 800. Row 20 in the middle gives 410 - 50 =
    // 360. Row 99 is held at the end, 1900, and row 500 does not exist, so the offset stays.
    const struct { int row; double where, offset; } cases[] = {
        {50, Scroller::Least, 920}, {49, Scroller::Least, 920}, {46, Scroller::Least, 920}, {40, Scroller::Least, 800},
        {20, Scroller::Middle, 360}, {20, Scroller::Top, 400}, {99, Scroller::Top, 1900},
        {0, Scroller::Least, 0}, {500, Scroller::Top, 0},
    };
    // Not settled here on purpose of the first case: row 50 is asked for while the view still
    // shows three rows.
    count.set(100);
    for (auto& c : cases) {
        scroller.reveal(c.row, c.where);
        probe.settle();
        EXPECT_EQ(scroller.offset(), c.offset) << c.row;
    }
}

TEST_F(Scrolling, KeepsRowsInPlaceWhenOthersComeAboveThem) {
    struct Window : Component {
        Observed<QStringList>* names;
        Scroller* scroller;
        View body() {
            // Copied once and captured by value, so the functions for ids and rows speak of the
            // same names even after the observed list has changed.
            const QStringList now = *names;
            return List({.count = int(now.size()), .height = 20, .id = [now](int i) { return Id(now[i]); },
                         .row = [now](int i) { return Text(now[i]); }, .scroller = *scroller});
        }
    };
    QStringList all;
    for (int i = 0; i < 50; i++) all.append(QString::number(i));
    Observed<QStringList> names = all;
    Scroller scroller;
    Probe probe(Window{.names = &names, .scroller = &scroller}, {200, 100});
    // Changes the names in place, lets the list follow and gives back the offset, so each check
    // below reads as a change and its result.
    const auto change = [&](const std::function<void(QStringList&)>& how) {
        names.modify(how);
        probe.settle();
        return scroller.offset();
    };
    EXPECT_EQ(change([](auto& rows) { rows.prepend("new"); }), 0);       // at the top what is new is seen
    // Row "9" is now the first one in sight, from 200 to 220, and "12" stands at 260 - 205 = 55.
    scroller.scrollTo(205);
    probe.settle();
    const double y = probe.find("12").frame().y();
    // One row more above adds 20 to the offset, and the four taken away below subtract 80.
    EXPECT_EQ(change([](auto& rows) { rows.insert(3, "newer"); }), 225);
    EXPECT_EQ(change([](auto& rows) { rows.remove(0, 4); }), 145);
    EXPECT_EQ(probe.find("12").frame().y(), y);
    // The row that held the place is gone, so the next one does: "10" was 15 below the top and
    // still is, at 140 - 125.
    EXPECT_EQ(change([](auto& rows) { rows.removeOne("9"); }), 125);     // the first one in sight
    // Row "8" is the first in sight and moves far down. Following it would carry the view away, so
    // the rows that stay hold the place.
    EXPECT_EQ(change([](auto& rows) { rows.move(rows.indexOf("8"), 40); }), 105);             // nobody goes along with it
    EXPECT_EQ(probe.find("12").frame().y(), y);
    // Takes out "10" to "13", right after "7", which is first in sight and does not move.
    EXPECT_EQ(change([](auto& rows) { rows.remove(rows.indexOf("7") + 1, 4); }), 105);        // folded, so the folder stays
    // Two rows are 40 high and fit into 100, so there is nothing left to scroll.
    EXPECT_EQ(change([](auto& rows) { rows = {"a", "b"}; }), 0);
}

TEST_F(Scrolling, KeepsTheCurrentRowInSightUntilItsUserLeavesIt) {
    struct Window : Component {
        Observed<QStringList, Always>* names;
        Observed<QString>* current;
        Scroller* scroller;
        CurrentRow* how;
        View body() {
            const QStringList now = *names;
            // Looks up the current name when it is called, and gives an empty id for an empty
            // name, which stands for no current row.
            const auto id = [current = current] { return current->get().isEmpty() ? Id() : Id(current->get()); };
            // Called anew with each build, so the values of how, which is not observed, count from
            // the next build on. That is why the test sets them right before it shows rows.
            keepInSight(*scroller, {.id = id, .of = how->of, .folded = how->folded, .newestFirst = how->newestFirst});
            return List({.count = int(now.size()), .height = 20, .id = [now](int i) { return Id(now[i]); },
                         .row = [this, now](int i) { return Text(now[i]).selected(now[i] == *current); }, .scroller = *scroller});
        }
    };
    QStringList all;
    for (int i = 0; i < 50; i++) all.append(QString::number(i));
    const QStringList found{"3", "30", "31", "32"};
    CurrentRow how;
    Observed<QString> current = QString("30");
    Observed<QStringList, Always> names;
    Scroller scroller;
    Probe probe(Window{.names = &names, .current = &current, .scroller = &scroller, .how = &how}, {200, 100});
    const auto shows = [&](const QStringList& rows) {
        names.set(rows);
        probe.settle();
        return scroller.offset();
    };
    const auto select = [&](const QString& row) {
        current.set(row);
        probe.settle();
        return scroller.offset();
    };
    // Stands for the user, who may scroll the current row out of sight and is then left alone.
    const auto scroll = [&](double to) {
        scroller.scrollTo(to);
        probe.settle();
    };
    // Row 30 starts at 600. In the middle of 100 it has (100 - 20) / 2 = 40 above it.
    constexpr double middle = 600 - 40;
    EXPECT_EQ(shows(all), middle);                 // its rows come later than the list
    // Four rows are 80 high and fit, so the offset can only be 0. This must not count as leaving
    // the row, so the next list goes back to the middle.
    EXPECT_EQ(shows(found), 0);
    EXPECT_EQ(shows(all), middle);
    EXPECT_EQ(shows({"3", "4"}), 0);
    EXPECT_EQ(shows(all), middle);                 // it was not even there in between
    scroll(0);
    EXPECT_EQ(shows(all + QStringList("50")), 0);  // left by its user
    scroll(middle + 20);
    // At 580 the row is in sight but not in the middle. A new row above adds 20, so it stays where
    // the user had it.
    EXPECT_EQ(shows(QStringList("new") + all), middle + 40);
    scroll(0);
    // The row "new" is still on top, so "20" has index 21 and starts at 420.
    EXPECT_EQ(select("20"), 21 * 20 - 40);         // another one, by its owner
    // Row "24" ends at 520, just below the sight of 380 to 480, so 420 is enough.
    EXPECT_EQ(select("24"), 26 * 20 - 100);        // by keys: no farther than needed
    scroll(0);
    select("");
    // With nothing selected in between, the same row is put in the middle: 500 - 40.
    EXPECT_EQ(select("24"), 25 * 20 - 40);
    probe.resize({200, 50});                       // all of it, as before
    // At 460 a height of 50 would end at 510 and cut the row, which ends at 520, so it moves on to
    // 470.
    EXPECT_EQ(scroller.offset(), 26 * 20 - 50);
    scroll(26 * 20 - 42);
    shows(QStringList("newer") + all);
    EXPECT_EQ(scroller.offset(), 26 * 20 - 42);    // but no more than its user has left there
    shows(QStringList("new") + all);
    probe.resize({200, 100});

    scroll(0);
    // Another value here makes it another list, so the row is shown again although the user had
    // scrolled away. Without "new" it has index 24 and starts at 480, which gives 440.
    how.of = "others";                             // with a row of the same name
    EXPECT_EQ(shows(all), 25 * 20 - 60);
    scroll(22 * 20);
    how.folded = {"23"};                           // whoever opens a folder looks at what is in it
    // Six rows come in after "23" and push the current one from 480 to 600, out of sight, but the
    // offset stays.
    EXPECT_EQ(shows(all.first(24) + QStringList{"a", "b", "c", "d", "e", "f"} + all.mid(24)), 22 * 20);

    scroll(0);
    select("new");
    const QStringList news{"a", "b", "c", "d", "e", "f", "g"};
    // The selected row was not in the list before. Now it comes with index 7, starts at 140 and is
    // put in the middle.
    EXPECT_EQ(shows(news + QStringList("new") + all), 7 * 20 - 40);
    scroll(0);
    select("a");
    how.newestFirst = true;
    shows(news);
    // Row "a" is now at index 50, far below, but with newestFirst the list stays at its top.
    EXPECT_EQ(shows(all + news), 0);
}

TEST_F(Scrolling, RevealsViewsByTheirId) {
    Scroller scroller;
    Views lines;
    // The padding is put around the view with the id, so each line takes 24 and the view itself
    // starts 2 further down.
    for (int i = 0; i < 50; i++) lines.push_back(Text(QString::number(i)).frame({.height = 20}).id(i).padding(2));
    Probe probe(Scroll(VStack({.spacing = 0}, lines), {.scroller = scroller}), {100, 100});
    scroller.revealId(30, Scroller::Top);
    probe.settle();
    EXPECT_EQ(scroller.offset(), 30 * 24 + 2);
}

TEST_F(Scrolling, KeepsTheCurrentViewInSightOnceItIsThere) {
    Observed<double> growing = 20.0;
    struct Tabs : Component {
        Observed<double>* growing;
        Scroller* scroller;
        View body() {
            // The id is that of a view in a plain scroll view here, where no list knows the places
            // of its rows.
            keepInSight(*scroller, {.id = [] { return Id("b"); }});
            const auto tab = [](double height) { return Fill(Qt::gray).frame({.height = height}); };
            return Scroll(VStack({.spacing = 0}, {tab(79.9), tab(*growing).id("b"), tab(500)}), {.scroller = *scroller});
        }
    };
    Scroller scroller;
    // At first "b" ends at 99.9, just within the height of 100, so nothing has to move.
    Probe probe(Tabs{.growing = &growing, .scroller = &scroller}, {100, 100});
    growing.set(50.3);                             // with 79.9 no exact sum, as with the widths of texts
    probe.settle();
    // Now "b" ends at 79.9 + 50.3 = 130.2, which is 30.2 too far. At a height of 60 it is 70.2.
    EXPECT_NEAR(scroller.offset(), 30.2, 0.01);
    probe.resize({100, 60});
    EXPECT_NEAR(scroller.offset(), 70.2, 0.01);
    scroller.scrollTo(300);                        // its user looks elsewhere
    probe.settle();
    // Grows once more while "b" is out of sight above. That must not pull the user back.
    growing.set(55);
    probe.settle();
    EXPECT_EQ(scroller.offset(), 300);
}

TEST_F(Scrolling, HasABarToDrag) {
    Scroller scroller;
    Probe probe(Scroll(Fill(Qt::white).frame({50, 1000}), {.bars = Bars::Always, .scroller = scroller}), {100, 200});
    // The thumb can go 200 - 40 = 160 and the content 1000 - 200 = 800, so 80 on the bar are 400
    // in the content.
    probe.drag({94, 10}, {94, 10 + 80});           // half the way of the thumb, which is 40 long
    EXPECT_EQ(scroller.offset(), 400);
}

TEST_F(Scrolling, GoesAlongWithADragNearItsEdge) {
    FakeClock clock;
    Scroller scroller;
    double place = 0;
    Probe probe(Scroll(Fill(Qt::gray).frame({50, 1000})
                           .onDrag([&](const Drag& drag) { place = drag.place.y(); }, {.scrolls = true}),
                       {.scroller = scroller}), {100, 200});
    probe.press({50, 100});
    // Rests 10 points above the lower edge. From here on only the clock moves anything.
    probe.move({50, 190});
    clock.advance(std::chrono::milliseconds(85));
    // In 85 ms there is time for five steps of 8 points.
    EXPECT_EQ(scroller.offset(), 5 * 8);
    // The handler hears of each new place though the pointer rests, since the content moves on
    // under it.
    EXPECT_EQ(place, 190 + 5 * 8);                 // in the content
    probe.release({50, 190});
    clock.advance(std::chrono::milliseconds(100));
    // After the release the clock must not scroll any further.
    EXPECT_EQ(scroller.offset(), 5 * 8);
}

TEST_F(Scrolling, TakesRowsOfSeveralHeights) {
    Scroller scroller;
    // Two neighbouring rows are 40 high together, so 100 rows make 50 * 40 = 2000.
    Probe probe(List({.count = 100, .row = [](int i) { return Text(QString::number(i)); }, .scroller = scroller,
                      .heightOf = [](int i) { return i % 2 ? 30.0 : 10.0; }}), {100, 100});
    EXPECT_EQ(scroller.contentLength(), 2000);
    scroller.scrollTo(1000);
    probe.settle();
    // Row 50 starts at 25 * 40 = 1000. Row 55 goes from 1090 to 1120 and is the last one that
    // reaches into the sight, which ends at 1100.
    EXPECT_EQ(probe.texts(), QStringList({"50", "51", "52", "53", "54", "55"}));
}

}  // namespace
}  // namespace qorv::view
