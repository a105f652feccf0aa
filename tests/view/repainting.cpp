// Only what has changed is painted again, and nothing that has changed is forgotten.

#include "support.h"

#include <QPaintEvent>

#include <random>

namespace qorv::view {
namespace {

using Repainting = ViewTest;

// Keeps a picture of a shown host as a screen does: it only takes over the parts that are asked to be painted.
class Screen : public QObject {
   public:
    // The first picture is painted whole, since later only the parts asked for are renewed and
    // whatever was missing would stay so.
    explicit Screen(Host& host) : host(host), picture(host.size(), QImage::Format_RGB32) {
        qApp->installEventFilter(this);
        host.render(&picture);
    }
    // Brings the picture up to date with what the host asked for since the last call, and leaves
    // in area how many pixels that was.
    void refresh() {
        // Rendering sends paint events too, and the filter notes them, so what was gathered since
        // the last refresh must be dropped first.
        asked = {};
        // Several rounds, because handling one event may post another.
        for (int i = 0; i < 5; i++) QCoreApplication::processEvents();
        area = 0;
        for (auto& part : asked) area += part.width() * part.height();
        // Render puts the corner of the region at the given point, so without the offset the parts
        // would land at the top left of the picture.
        if (!asked.isEmpty()) host.render(&picture, asked.boundingRect().topLeft(), asked);
    }
    bool eventFilter(QObject* object, QEvent* event) override {
        // The filter sits on the application and sees events of other objects too. The cast gives
        // null for what is no widget.
        auto* widget = event->type() == QEvent::Paint ? dynamic_cast<QWidget*>(object) : nullptr;
        if (widget && (widget == &host || host.isAncestorOf(widget))) {
            // A region is in the coordinates of its own widget and has to be moved into those of
            // the host before it is added.
            asked += static_cast<QPaintEvent*>(event)->region().translated(widget->mapTo(&host, QPoint()));
        }
        // The event is only watched. Returning true would keep the widgets from painting.
        return false;
    }
    Host& host;
    QImage picture;
    QRegion asked;
    int area = 0;
};

// What the random steps change. The views below read it through a pointer, so it has to outlive
// the probe.
struct Model {
    Observed<int> selected = 0, count = 8;
    Observed<double> width = 60, shift = 0, opacity = 1;
    Observed<bool> note = false, card = false;
};

struct Everything : Component {
    Model* m;
    Scroller scroller = {};
    View body() {
        return ZStack(Align::TopLeft, {
            HStack({.spacing = 4, .align = Align::Top}, {
                List({.count = 100, .height = 18, .row = [this](int i) { return Row{.m = m, .index = i}; }, .scroller = scroller})
                    .frame({100, 160}),
                VStack({.spacing = 6}, {
                    Part{.m = m},
                    m->note ? Text("a note that comes and goes").color(Qt::darkGreen) : nothing,
                    HStack({.spacing = 2}, {
                        ForEach(std::views::iota(0, *m->count), [](int i) { return Text(QString::number(i)).id(i); }),
                    }),
                    Text("turned").rotated(20).background(Qt::yellow),
                    Grip{.m = m}.clip(),
                }),
            }),
            m->card ? Floating(Text("card").padding(12).background(Qt::white, 8).shadow({.color = Qt::black, .blur = 5}))
                          .offset(80 + *m->shift, 60)
                    : nothing,
        }).background(QColor(240, 240, 240));
    }
    // Each row compares itself with the selection, so a new selection changes two rows, the old
    // one and the new one, if they are in sight.
    struct Row : Component {
        Model* m;
        int index;
        View body() {
            return Text(QString("row %1").arg(index)).expand(Align::Left)
                .background(*m->selected == index ? Qt::cyan : Qt::transparent, 5);
        }
    };
    struct Grip : Component {                      // what floats changes together with what it floats out of
        Model* m;
        View body() {
            // The floating part is 9 wide over a base of 1, so most of it lies outside the clipped
            // grip, where a repaint of the grip's own frame would miss it.
            return Fill(Qt::gray).frame({1, 12})
                .overlay(Floating(Fill(*m->selected % 2 ? Qt::red : Qt::transparent).frame({9, 12})));
        }
    };
    struct Part : Component {
        Model* m;
        View body() {
            // The shadow reaches beyond the frame, so a change of width or shift has to repaint
            // more than the frame, both where it was and where it is.
            return Fill(Qt::blue).frame({*m->width, 20}).offset(*m->shift, 0)
                .shadow({.color = Qt::red, .blur = 3, .offset = {3, 3}}).opacity(*m->opacity);
        }
    };
};

TEST_F(Repainting, ForgetsNothing) {
    Model model;
    Probe probe(Everything{.m = &model}, {300, 180});
    probe.host().show();
    // Paint events come only to a visible host. The first ones are let through before the screen
    // starts to listen.
    test::waitFor([&] { return probe.host().isVisible(); });
    QCoreApplication::processEvents();
    Screen screen(probe.host());
    // The seed is fixed, so each run takes the same steps and a failure comes back at the same
    // one.
    std::mt19937 random(4);
    auto pick = [&](int n) { return int(random() % n); };
    for (int step = 0; step < 300; step++) {
        int change = pick(9);
        switch (change) {
            case 0: model.selected.set(pick(12)); break;
            case 1: model.count.set(pick(12)); break;
            case 2: model.width.set(20 + pick(80)); break;
            // Goes from -20.5 to 18.5, always on a half, so edges fall between whole points.
            case 3: model.shift.set(pick(40) - 20.5); break;
            case 4: model.opacity.set(pick(3) / 2.0); break;
            case 5: model.note.set(!model.note.peek()); break;
            case 6: model.card.set(!model.card.peek()); break;
            case 7: probe.wheel({50, 50}, pick(5) - 2); break;
            case 8: probe.hover({double(pick(300)), double(pick(180))}); break;
        }
        screen.refresh();
        // The picture made of parts has to equal one painted anew. Both need the same format, or
        // they would differ with equal colors.
        ASSERT_EQ(screen.picture, probe.picture().convertToFormat(QImage::Format_RGB32))
            << "step " << step << ", change " << change;
    }

    model.width.set(30);
    screen.refresh();
    // Something must have been asked for at all, or the limit below would hold for a host that
    // paints nothing.
    EXPECT_GT(screen.area, 0);
    EXPECT_LT(screen.area, 300 * 180 / 3);         // and not everything either
}

// Its corners are cut out of pictures, the rest is painted straight: the seams must not show, whatever the screen's ratio.
TEST_F(Repainting, ARoundClipLooksLikeARoundShape) {
    const auto shown = [](const View& card) {
        // Size and place are broken numbers, so the edges fall within pixels, where seams would
        // show first.
        return ZStack(Align::TopLeft, {card.frame({80.3, 60.6}).offset(7.4, 5.7)}).background(Qt::white);
    };
    // Half transparent, so a pixel painted twice comes out darker and one left out comes out
    // lighter.
    const QColor ink(200, 0, 0, 128);
    // The last radius is more than half the height of 60.6, so it has to be cut down the same way
    // in both.
    for (double radius : {4.0, 10.0, 13.0, 40.0}) {
        Probe clipped(shown(Fill(ink).clip(radius)), {100, 80}), filled(shown(Fill(ink, radius)), {100, 80});
        for (double ratio : {1.0, 1.25, 1.5, 2.0}) {
            const QImage one = clipped.picture(ratio), other = filled.picture(ratio);
            int most = 0;
            for (int y = 0; y < one.height(); y++) {
                for (int x = 0; x < one.width(); x++) {
                    // Green tells the most here: it is 255 in the ground and 0 in the ink.
                    most = std::max(most, std::abs(qGreen(one.pixel(x, y)) - qGreen(other.pixel(x, y))));
                }
            }
            EXPECT_LE(most, 3) << "radius " << radius << ", ratio " << ratio;
        }
    }
}

// Lines lead from row to row of a commit graph. Where rows meet within a pixel, it was painted by both.
TEST_F(Repainting, DrawingsThatMeetShareNoPixel) {
    // Painted once over white this gives a middle gray, painted twice a darker one.
    const auto fill = [](QPainter& painter, QSizeF size) { painter.fillRect(QRectF({}, size), QColor(0, 0, 0, 128)); };
    Probe probe(VStack({.spacing = 0}, Views(6, Drawing(fill).frame({20, 13}))).background(Qt::white), {20, 78});
    // At 1.25 a row of 13 is 16.25 pixels high, so the next one begins within a pixel.
    for (double ratio : {1.0, 1.25, 1.5, 2.0}) {
        const QImage picture = probe.picture(ratio);
        // The column must be even from top to bottom. Rounding down leaves out the last pixel at
        // 1.25, where 97.5 are only half covered.
        for (int y = 0; y < int(78 * ratio); y++) EXPECT_EQ(picture.pixel(5, y), picture.pixel(5, 0)) << y << " at " << ratio;
    }
}

}  // namespace
}  // namespace qorv::view
