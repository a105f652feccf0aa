// Line numbers, signs and blame.

#include "canvas/CanvasPainter.h"
#include "git/history/LineAnnotations.h"

namespace qorv {

namespace {
constexpr Shaping plain{.ligatures = false};

// "2024-05-17 Ada Example". In a narrow column the day and the month make room for the beginning of the name.
QString blameLabel(const QString& label, const CodeFont& font, double width) {
    constexpr qsizetype day = 10, month = 7, year = 4, leastName = 7;    // with the space before it
    const int letters = int(width / font.charWidth);
    const QString name = label.sliced(std::min(day, label.size()));
    // With room for twelve letters, " Ada Example" asks for seven of them: 10 + 7 and 7 + 7 are
    // too many, 4 + 7 fits, and "2024 Ada Example" is cut at its tail.
    for (const auto date : {day, month, year}) {
        if (date + std::min(name.size(), leastName) <= letters) return cut(label.left(date) + name, font.font, width, Cut::Tail);
    }
    // Not even the beginning of the name fits beside the year here. From seven letters on year and
    // month stay, below that the year alone.
    return label.left(letters < month ? year : month);
}

}  // namespace

void CanvasPainter::paintGutter(const Row& row, Side pane) {
    // Folded rows carry no source line and get neither number nor blame.
    if (!row.source) return;
    const auto gutter = canvas.gutterSpan(pane);
    const double left = canvas.paneFrame(pane).left() + gutter.x, baseline = row.top + font.baseline;
    const double blame = pane == Side::right ? canvas.blameWidth() : 0;
    if (blame > 0) paintBlame(row, left);
    if (!canvas.isUnified()) return paintNumber(row.source->line + 1, left + gutter.width - 10, baseline);

    const UnifiedRow& shown = canvas.document->unifiedRows()[row.row];
    const double column = canvas.numberColumnWidth();
    // A negative number means that the row does not exist on that side, and its column stays
    // blank.
    if (shown.left >= 0) paintNumber(shown.left + 1, left + blame + column - 4, baseline);
    if (shown.right >= 0) paintNumber(shown.right + 1, left + blame + 2 * column - 4, baseline);
    if (row.change == Change::none) return;
    const TextLine sign(row.change == Change::added ? u"+" : u"−", font.font, {}, plain);
    sign.draw(painter, {left + blame + 2 * column + 4, baseline}, tintOf(row.change).mark);
}

void CanvasPainter::paintNumber(int number, double right, double baseline) {
    const TextLine text(QString::number(number), font.font, {}, plain);
    text.draw(painter, {right - text.width(), baseline}, theme.gutterText);
}

void CanvasPainter::paintBlame(const Row& row, double left) {
    const auto& blame = *canvas.annotations;
    const int number = row.source->line, index = blame.lines.value(number, -1);
    // Lines that an edit put in have the index -1 from linesChanged and stay blank.
    if (row.source->side != Side::right || index < 0 || index >= blame.entries.size()) return;
    const auto& entry = blame.entries[index];
    // A run of lines with the same entry is labelled on its first line, judged by the text and not
    // by what is in sight. A run that starts above the view therefore shows its bar without a
    // label. On the first line the bar begins one unit lower, which parts it from the run above.
    const bool isFirst = number == 0 || blame.lines[number - 1] != index;
    painter.fillRect(QRectF(left + 4, row.top + isFirst, 3, row.height - isFirst),
                     withAlpha(theme.accent, entry.recency * 0.72 + 0.18));
    if (!isFirst) return;
    const TextLine label(blameLabel(entry.label, font, canvas.blameWidth() - 16), font.font, {}, plain);
    label.draw(painter, {left + 12, row.top + font.baseline}, entry.recency >= 0.75 ? theme.gutterTextStrong : theme.gutterText);
}

}  // namespace qorv
