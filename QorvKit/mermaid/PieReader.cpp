/*
 * Reads the lines of a pie chart into a title, a flag for showing values, and slices. Each line is
 * tried as `showData`, then as a title, and what remains must be a quoted label with a value, or
 * reading ends with an error that carries the line number.
 */
#include "mermaid/Pie.h"

#include "platform/text/numbers.h"

#include <QSet>

#include <cmath>

namespace qorv::Mermaid::Pie {

namespace {

// "title Pets", "title: Pets"; not "titles".
std::optional<QStringView> titleIn(QStringView line) {
    const auto rest = dropPrefix(u"title", line);
    if (!rest || !(rest->isEmpty() || isWhite(rest->front().unicode()) || rest->front() == u':')) return {};
    // Further colons go as well: "title:: Pets" gives "Pets".
    QStringView title = trim(*rest);
    while (title.startsWith(u':')) title = trim(title.sliced(1));
    return title;
}

// `"Dogs" : 386` gives Dogs and 386. The label ends at the next quote of the kind that opened it,
// so the other kind may stand inside. The text must not be empty, as its first character is read.
Slice readSlice(QStringView text, int line) {
    if (!text.startsWith(u'"') && !text.startsWith(u'\'')) fail("expected a quoted label, found `" + text.toString() + "`", line);
    const qsizetype end = text.indexOf(text[0], 1);
    if (end < 0) fail("unclosed quote", line);
    const auto value = dropPrefix(u":", trim(text.sliced(end + 1)));
    if (!value) fail("expected `:` and a value after the label", line);
    const auto number = parseDouble(trim(*value));
    if (!number) fail("`" + trim(*value).toString() + "` is not a number", line);
    if (*number < 0) fail("a slice cannot be negative", line);
    // Also stops NaN, which passes the comparison above; the drawing divides by these values.
    if (!std::isfinite(*number)) fail("this value is too large", line);
    return {text.sliced(1, end - 1).toString(), *number};
}

}  // namespace

Chart read(const NumberedLines& lines) {
    Chart chart;
    QSet<QString> labels;
    for (const auto& [number, text] : lines) {
        QStringView line = trim(text);
        if (const auto rest = dropPrefix(u"showData", line)) {
            chart.showsValues = true;
            // The rest of the line is read on, so "showData title Pets" sets both.
            line = trim(*rest);
        }
        if (line.isEmpty()) continue;
        if (const auto title = titleIn(line)) {
            // The last title counts, and an empty one removes those before it.
            chart.title = title->isEmpty() ? std::nullopt : std::optional(title->toString());
            continue;
        }
        const Slice slice = readSlice(line, number);
        if (labels.contains(slice.label)) continue;            // the first value stays
        labels.insert(slice.label);
        chart.slices.push_back(slice);
        checkSize(qsizetype(chart.slices.size()), mostNodes, number);
    }
    return chart;
}

}  // namespace qorv::Mermaid::Pie
