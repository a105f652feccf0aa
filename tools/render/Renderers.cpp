/*
 * Turns diagrams, formulas and Markdown into pictures, pages and printable files. renderers() is
 * the table that joins an input and an output ending with the function for that pair. Each
 * function takes a Rendering and returns the finished bytes; those that make PNG files first build
 * a Figure and pass it to pictureOf(), which adds margin, colours and zoom. Errors of the diagram
 * and formula libraries are caught here and thrown again as Error, so that callers of these paths
 * have one type to catch.
 */
#include "Renderers.h"

#include "markdown/MarkdownPage.h"
#include "markdown/PdfPrinter.h"
#include "math/MathRender.h"
#include "mermaid/MermaidRender.h"
#include "platform/drawing/images.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/error.h"
#include "platform/tasks/job.h"
#include "platform/text/text.h"

#include <QImage>
#include <QPainter>

#include <array>
#include <cmath>

namespace qorv {

namespace {

// Shared by the PNG and the SVG output, so both report a faulty diagram with the same sentence.
MermaidDiagram diagramOf(const Rendering& rendering) {
    try {
        return Mermaid::render(rendering.text, MermaidRender::measure(), 14);
    } catch (const MermaidError& error) {
        throw Error{error.sentence()};
    }
}

QByteArray diagramPicture(const Rendering& rendering) {
    return pictureOf(MermaidRender::figure(diagramOf(rendering)), rendering);
}

QByteArray diagramDrawing(const Rendering& rendering) {
    return diagramOf(rendering).svg(rendering.dark ? MermaidRender::darkPage() : MermaidRender::lightPage()).toUtf8();
}

// Several formulas, with empty lines between them, stand below each other.
QByteArray formulaPicture(const Rendering& rendering) {
    // Serves as the size of the formulas and also as the gap below each of them.
    constexpr double size = 20;
    std::vector<Figure> formulas;
    Figure sheet;
    for (const QString& source : rendering.text.split("\n\n", Qt::SkipEmptyParts)) {
        try {
            formulas.push_back(MathRender::make(source, true, size).figure());
        } catch (const MathError& error) {
            // The positions count within this one formula and not in the whole text, so the
            // formula is quoted with them.
            throw Error{fill("%1 (characters %2 to %3 of \"%4\")", error.message, error.range.from, error.range.to, source)};
        }
        const QSizeF added = formulas.back().size;
        // The sheet is as wide as the widest formula and as high as all of them with their gaps.
        // Formulas of 100 by 30 and 60 by 40 give 100 by 30 + 20 + 40 + 20 = 110.
        sheet.size = {std::max(sheet.size.width(), added.width()), sheet.size.height() + added.height() + size};
    }
    // The formulas are copied into the function, which is kept in the figure. Each is drawn at the
    // origin, which then moves down by the same height and gap that were added to the sheet above;
    // the two sums must stay alike.
    sheet.paint = [formulas](QPainter& painter, const FigureColours& colours) {
        for (const Figure& formula : formulas) {
            formula.paint(painter, colours);
            painter.translate(0, formula.size.height() + size);
        }
    };
    return pictureOf(sheet, rendering);
}

QByteArray formulaPage(const Rendering& rendering) {
    QString text;
    // Each formula becomes a Markdown block between lines of $$, so the page is made the same way
    // as any other Markdown page.
    for (const QString& source : rendering.text.split("\n\n", Qt::SkipEmptyParts)) text += "$$\n" + source + "\n$$\n\n";
    return MarkdownPage{.text = text, .name = "Formulas"}.html();
}

MarkdownPage page(const Rendering& given) {
    const Location folder = Location::folder(given.folder);
    return {.text = given.text, .pictures = {.folder = folder, .root = folder}};
}

QByteArray printed(const Rendering& given) {
    const QString folder = newLocalFolder(), file = join(folder, "page.pdf");
    // Set up before printing, so that the folder also goes when printing or reading throws. On
    // success the bytes are read before the guard runs.
    const ScopeGuard cleanUp([&] { files::removeItem(folder); });
    printToPdf(page(given).printable(true), file);
    return files::read(file, 1 << 30).bytes;
}

}  // namespace

std::span<const Renderer> renderers() {
    // The table is static because the span returned only points to it. An input ending can occur
    // more than once, so it takes both endings to find an entry.
    static constexpr std::array all = {
        Renderer{"mmd", "png", diagramPicture},
        Renderer{"tex", "png", formulaPicture},
        Renderer{"tex", "html", formulaPage},
        Renderer{"mmd", "svg", diagramDrawing},
        Renderer{"md", "html", [](const Rendering& given) { return page(given).html(); }},
        Renderer{"md", "pdf", printed},
    };
    return all;
}

QByteArray pictureOf(const Figure& figure, const Rendering& rendering) {
    constexpr double margin = 16;
    // The margin is added before the zoom and grows with it. A figure of 100 by 50 at zoom 2 gives
    // 132 by 82, times 2, so 264 by 164 pixels.
    const QSizeF size = (figure.size + QSizeF(2 * margin, 2 * margin)) * rendering.zoom;
    const FigureColours colours = rendering.dark ? FigureColours{"#e6e6e6", "#9b9b9b", "#1e1f22", "#5b9dff", true}
                                                 : FigureColours{"#1f1f1f", "#6b6b6b", "#ffffff", "#2f6fde", false};
    // Rounded up so that part of a pixel at the right or bottom is not lost: 132.5 becomes 133.
    QImage image(int(std::ceil(size.width())), int(std::ceil(size.height())), QImage::Format_ARGB32_Premultiplied);
    image.fill(colours.background);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    // Scaling comes before moving, so the margin of 16 is scaled too and is 32 pixels at zoom 2.
    // The other way round it would stay at 16 and the figure would sit too far to the top left.
    painter.scale(rendering.zoom, rendering.zoom);
    painter.translate(margin, margin);
    figure.paint(painter, colours);
    // The painter has to let go of the image before it is encoded.
    painter.end();
    const QByteArray picture = pngBytes(image);
    // QImage does not throw when it cannot get its memory but stays null, and painting on it has
    // no effect. The failure is therefore looked for at the end, in the missing bytes.
    if (picture.isEmpty()) throw Error{"The picture would be too large."};
    return picture;
}

}  // namespace qorv
