// Who gets how much room.

#include "support.h"

namespace qorv::view {
namespace {

using LayoutTest = ViewTest;

// A box that is as wide as it may be between two widths.
View box(const QString& name, double least, double most) {
    // The height is fixed at 10, so in these rows only the width is shared out, and the label is
    // what the test later finds the box by.
    return Fill(Qt::gray).limits({.minWidth = least, .maxWidth = most}).frame({.height = 10}).label(name);
}

// A case may give fewer places than there are labels, and what it leaves out is not looked at.
struct Case {
    const char* name;
    View view;
    std::vector<std::pair<double, double>> places;         // left edge and width of "a", "b", "c"
};

TEST_F(LayoutTest, SharesTheRoomOfAStack) {
    // The numbers follow from a host 100 wide. In "room for all" the boxes stop at 60 and 30, and
    // the 10 left over is halved around them, so "a" starts at 5. In "least widths hold" an equal
    // share would be 50, but "b" needs 70, so "a" gets 30. In "priority first" "b" is served
    // before "a" and takes its 80, which leaves 20.
    const Case cases[] = {
        {"equal shares", HStack({.spacing = 10}, {box("a", 0, 500), box("b", 0, 500)}), {{0, 45}, {55, 45}}},
        {"the small one leaves more", HStack({.spacing = 0}, {box("a", 0, 500), box("b", 0, 20)}), {{0, 80}, {80, 20}}},
        {"room for all, not in equal shares", HStack({.spacing = 0}, {box("a", 40, 60), box("b", 0, 30)}), {{5, 60}, {65, 30}}},
        {"least widths hold", HStack({.spacing = 0}, {box("a", 0, 500), box("b", 70, 500)}), {{0, 30}, {30, 70}}},
        {"priority first", HStack({.spacing = 0}, {box("a", 10, 500), box("b", 0, 80).priority(1)}), {{0, 20}, {20, 80}}},
        {"a spacer last", HStack({.spacing = 0}, {box("a", 0, 30), Spacer(), box("b", 0, 30)}), {{0, 30}, {70, 30}}},
        {"absent ones take no spacing", HStack({.spacing = 10}, {box("a", 0, 500), nothing, Group({}), box("b", 0, 500)}),
         {{0, 45}, {55, 45}}},
        {"groups join", HStack({.spacing = 5}, {box("a", 0, 20), Group({box("b", 0, 20), box("c", 0, 20)}), Spacer()}),
         {{0, 20}, {25, 20}, {50, 20}}},
        {"negative spacing", HStack({.spacing = -5}, {box("a", 20, 20), box("b", 20, 20), Spacer()}), {{0, 20}, {15, 20}}},
        {"rigid is never cut", HStack({.spacing = 0}, {box("a", 0, 500), Gap(60).rigid(), box("b", 0, 0)}), {{0, 40}, {100, 0}}},
        {"at most", Fill(Qt::red).label("a").atMost({.width = 60}).expand(Align::Left), {{0, 60}}},
        {"less than at most", Fill(Qt::red).label("a").atMost({.width = 600}).padding(10, 0), {{10, 80}}},
        {"fixed frame, aligned", Gap(20, 10).label("a").frame({.width = 100}, Align::Right), {{80, 20}}},
        {"negative padding", Fill(Qt::red).label("a").padding(-10, 0), {{-10, 120}}},
        {"equal columns", Grid({.columns = 2, .spacing = 10}, {box("a", 0, 500), box("b", 0, 500), box("c", 0, 500)}),
         {{0, 45}, {55, 45}, {0, 45}}},
        {"what fits", FirstThatFits(Qt::Horizontal, {Gap(200, 10).label("b"), Gap(90, 10).label("a"), Gap(10, 10)}), {{5, 90}}},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.name);
        Probe probe(c.view, {100, 100});
        const char* names[] = {"a", "b", "c"};
        // Counts the places and not the names, because a label that is not in the view must not be
        // asked for, such as "b" in "what fits".
        for (size_t i = 0; i < c.places.size(); i++) {
            QRectF frame = probe.find(names[i]).frame();
            EXPECT_NEAR(frame.left(), c.places[i].first, 0.001) << names[i];
            EXPECT_NEAR(frame.width(), c.places[i].second, 0.001) << names[i];
        }
    }
}

TEST_F(LayoutTest, AsksLinearlyInDeepStacks) {
    int asked = 0;
    // Counts by the comma operator and then answers with a width that depends on the offer, so a
    // stack cannot know it without asking.
    const auto measure = [&](Children&, Proposal offer) { return asked++, QSizeF(std::clamp(offer.w, 10.0, 50.0), 10); };
    View inner = Layout(measure, [](Children&, QSizeF) {}, {});
    // Turns the direction at each level, so that both kinds of stack have to hand the question on.
    for (int i = 0; i < 24; i++) inner = i % 2 ? HStack({Text("x"), inner}) : VStack({Text("x"), inner});
    Probe probe(inner, {600, 600});
    // If each of the 24 levels asked its child just twice, the innermost would be asked 2^24
    // times, over 16 million. A limit of 200 leaves about 8 for a level.
    EXPECT_LT(asked, 200);
}

TEST_F(LayoutTest, WrapsTextIntoItsHeight) {
    const QString text = "one two three four five six seven eight nine ten";
    // Heights are compared in lines of this font, so the cases hold whatever its height is here.
    double line = measure(font(13)).height();
    // A height of 3.5 lines shows 3, as half a line is not begun, but a height of 5 still keeps
    // one line.
    struct { View view; double lines; } cases[] = {
        {Text(text).label("t").frame({.width = 100}), 4},
        {Text(text).label("t").lines(2).frame({.width = 100}), 2},
        {Text(text).label("t").frame({100, line * 3.5}), 3},
        {Text(text).label("t").frame({100, 5}), 1},
        {Text(text).label("t").rigid(), 1},
        {Text("a\nb").label("t"), 2},
    };
    for (auto& c : cases) {
        Probe probe(c.view, {400, 400});
        EXPECT_DOUBLE_EQ(probe.find("t").frame().height(), c.lines * line);
    }
}

TEST_F(LayoutTest, ShortensTextInTheColorOfItsParts) {
    // Sixty letters do not fit into 100 points, so each mode has to put in its ellipsis.
    const StyledText red{{.text = QString(60, u'x'), .color = Qt::red}};
    for (auto mode : {Qt::ElideLeft, Qt::ElideMiddle, Qt::ElideRight}) {
        Probe probe(Text(red).elide(mode).frame({100, 30}).background(Qt::white), {100, 30});
        const QImage picture = probe.picture();
        for (int x = 0; x < 100; x++) {
            // White and red both have 255 in the red channel, and so has any blend of them at the
            // edges of letters. An ellipsis in a darker color would lower it.
            for (int y = 0; y < 30; y++) ASSERT_EQ(picture.pixelColor(x, y).red(), 255) << mode << " at " << x << ", " << y;
        }
    }
}

TEST_F(LayoutTest, ReadersKnowTheirSizeAndFollowIt) {
    int builds = 0;
    // The padding takes 10 on either side, so the reader is told 80 of 100 and later 180 of 200.
    Probe probe(SizeReader([&](QSizeF size) { return builds++, Text(QString::number(size.width())); }).padding(10), {100, 50});
    EXPECT_TRUE(probe.has("80"));
    probe.resize({200, 50});
    EXPECT_TRUE(probe.has("180"));
    // One build for each size: looking for the text does not build again.
    EXPECT_EQ(builds, 2);
}

}  // namespace
}  // namespace qorv::view
