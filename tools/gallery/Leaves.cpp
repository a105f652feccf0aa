/*
 * Shows the views that have no children of their own: texts in their styles on one page, shapes,
 * symbols, pictures and free drawing on the other. Both pages are plain functions without state,
 * and the table at the end hands them over as they are. They run anew whenever their page is
 * built, so the colours are those of the theme in use at that time.
 */
#include "Gallery.h"

#include "themes/ChromeColors.h"

#include <QPainter>

namespace qorv::gallery {

using namespace view;

namespace {

View texts() {
    auto& c = chrome();
    // The font and colour set on the whole group at the end serve the texts that name none of
    // their own, such as those under letterSpacing. In the elide sample the narrow frame and the
    // limit to one line are both needed to force a cut; the last of its three texts sets no elide
    // mode and so shows the default.
    return samples({
        sample("Text", Text("The quick brown fox, größer als 狐狸 🦊").font(pt(13))),
        sample("weights", HStack({
            Text("Light").font(pt(13), Light), Text("Regular").font(pt(13)), Text("Medium").font(pt(13), Medium),
            Text("Semibold").font(pt(13), Semibold), Text("Bold").font(pt(13), Bold), Text("Heavy").font(pt(13), Heavy),
        })),
        sample("designs", HStack({
            Text("System 123").font(pt(13)), Text("Rounded 123").font(pt(13), Regular, Design::Rounded),
            Text("Mono 123").font(pt(13), Regular, Design::Mono), Text("Math 𝑥² 123").font(pt(13), Regular, Design::Math),
        })),
        sample("runs", Text(StyledText{
            {.text = "plain "}, {.text = "accent ", .color = c.accent}, {.text = "bold ", .weight = Bold},
            {.text = "large ", .size = pt(17)}, {.text = "underlined", .underline = true}, {.text = " "},
            {.text = "struck", .strike = true}, {.text = " "}, {.text = "marked", .background = c.selection},
        })),
        sample("elide left, middle, right", VStack({.align = Align::Left}, {
            Text("Sources/Interface/Settings/Page.swift").elide(Qt::ElideLeft).lines(1).frame({.width = 160}, Align::Left),
            Text("Sources/Interface/Settings/Page.swift").elide(Qt::ElideMiddle).lines(1).frame({.width = 160}, Align::Left),
            Text("Sources/Interface/Settings/Page.swift").lines(1).frame({.width = 160}, Align::Left),
        })),
        sample("several lines: left, centred, right", HStack({.spacing = 20}, {
            Text("A text that is too long for one line is broken.").frame({.width = 130}),
            Text("A text that is too long for one line is broken.").textAlign(Align::Center).frame({.width = 130}),
            Text("A text that is too long for one line is broken.").textAlign(Align::Right).frame({.width = 130}),
        })),
        sample("letterSpacing, upperCase, strike, selectable", HStack({
            Text("spaced").letterSpacing(2), Text("upper").upperCase(), Text("struck").strike(), Text("select me").selectable(),
        })),
    }).font(pt(13)).color(c.textPrimary);
}

View shapes() {
    auto& c = chrome();
    // The picture is 60 by 40 and its box 70 by 44, so the two differ in shape and the ways to fit
    // come out differently. The height allows a scale of 44 / 40 = 1.1, while filling the width
    // takes 70 / 60, about 1.17.
    QImage image(60, 40, QImage::Format_RGB32);
    // A new QImage holds undefined pixels, so the fill has to come before anything is drawn on it.
    image.fill(QColor(70, 130, 180));
    // The painter is a temporary and ends with this statement, so the image is free again when it
    // is handed to Picture. The light patch covers only the top left quarter, which makes it
    // visible when a side is cut off.
    QPainter(&image).fillRect(0, 0, 30, 20, QColor(240, 200, 80));
    // Gives the samples one common size, so that only the shape or the way of fitting differs
    // between neighbours.
    auto box = [](View view) { return view.frame({70, 44}); };
    return samples({
        sample("Fill: rectangle, rounded, capsule, ellipse", HStack({
            box(Fill(c.accent)), box(Fill(c.accent, 10)),
            box(Fill(c.accent, Shape::Capsule)), box(Fill(c.accent, Shape::Ellipse)),
        })),
        sample("Fill: gradient", HStack({
            box(Fill(Gradient{c.accent, c.added}, 10)), box(Fill(Gradient{c.accent, c.added, true}, 10)),
        })),
        sample("Stroke: widths, dashes", HStack({
            box(Stroke(c.accent, 1, 10)), box(Stroke(c.accent, 3, 10)), box(Stroke(c.accent, 1.5, 10, {5, 3})),
        })),
        sample("Symbol", HStack({
            Symbol("folder.fill", 12), Symbol("folder.fill", 18),
            Symbol("arrow.triangle.branch", 18, Semibold), Symbol("trash", 24),
        }).color(c.textPrimary)),
        sample("Picture: inside, cover, stretch, natural", HStack({
            box(Picture(image)), box(Picture(image, Fit::Cover)),
            box(Picture(image, Fit::Stretch)), box(Picture(image, Fit::Natural)),
        })),
        sample("Drawing", box(Drawing([color = c.accent](QPainter& painter, QSizeF size) {
            // This runs when the view is painted, after shapes() has returned, which is why the
            // colour was captured as a copy. Smoothing has to be set before the line is drawn.
            painter.setRenderHint(QPainter::Antialiasing);
            painter.setPen(pen(color, 2));
            // Goes from bottom left to top right, and the ends keep 2 away from the edges so that
            // the line of width 2 is not cut there. In the box of 70 by 44 that is from 2, 42 to
            // 68, 2.
            painter.drawLine(QPointF(2, size.height() - 2), QPointF(size.width() - 2, 2));
        }))),
    });
}

}  // namespace

std::vector<Page> leaves() { return {{"texts", "Texts", texts}, {"shapes", "Shapes and Pictures", shapes}}; }

}  // namespace qorv::gallery
