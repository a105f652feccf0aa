// Text that has to fit: shortened with "…", or broken into lines.

#include "platform/drawing/faces.h"
#include "platform/text/numbers.h"

namespace qorv {

namespace {

// Widths that were measured, added up and offered back may come out a hair smaller.
constexpr double hair = 1e-3;

constexpr QChar ellipsis = u'…';

// The largest count below `most` that fits, -1 if none does. Looks first beside `guess`, so a good one costs two questions.
template <class Fits>
qsizetype largestThatFits(qsizetype guess, qsizetype most, Fits fits) {
    qsizetype low = -1, high = most;               // low fits, high does not
    qsizetype next = std::clamp<qsizetype>(guess, 0, std::max<qsizetype>(most - 1, 0));
    for (qsizetype step = 1; low + 1 < high; step *= 2) {
        (fits(next) ? low : high) = next;
        if (low < 0) {
            next = std::max<qsizetype>(high - step, 0);
        } else {
            next = high == most ? std::min(low + step, most - 1) : (low + high) / 2;
        }
    }
    return low;
}

}  // namespace

QString cut(QStringView text, const Font& font, double width, Cut where) {
    // Only so much is looked at as could ever be seen: a line of a megabyte is shortened as fast as one of a kilobyte.
    const qsizetype visible = 100 + toInt(std::max(0.0, width) / std::max(1.0, font.size) * 10);
    const bool isLong = text.size() > 2 * visible;
    if (!isLong && widthOf(text, font) <= width + hair) return text.toString();

    const QStringView head = isLong ? text.first(visible) : text, tail = isLong ? text.last(visible) : text;
    const auto headCharacters = characters(head), tailCharacters = characters(tail);
    const auto headOf = [&](qsizetype count) { return count == 0 ? QStringView() : head.first(headCharacters[count - 1].end()); };
    const auto tailOf = [&](qsizetype count) {
        return count == 0 ? QStringView() : tail.sliced(tailCharacters[tailCharacters.size() - count].at);
    };
    const auto shortened = [&](qsizetype count) -> QString {
        switch (where) {
            case Cut::Head: return ellipsis + tailOf(count).toString();
            case Cut::Tail: return headOf(count).toString() + ellipsis;
            case Cut::Middle: break;
        }
        return headOf(count - count / 2).toString() + ellipsis + tailOf(count / 2).toString();
    };
    const qsizetype most = qsizetype(std::min(headCharacters.size(), tailCharacters.size()));
    const double average = widthOf(head, font) / double(std::max<size_t>(1, headCharacters.size()));
    const qsizetype guess = average > 0 ? qsizetype((width - widthOf(QStringView(&ellipsis, 1), font)) / average) : 0;
    const auto fits = [&](qsizetype count) { return widthOf(shortened(count), font) <= width + hair; };
    const qsizetype count = largestThatFits(guess, most, fits);
    return count < 0 ? QString() : shortened(count);
}

std::vector<TextRange> wrap(QStringView text, const Font& font, double width, int most) {
    constexpr double widest = 3e7;                 // more than Qt can count; callers offer infinity
    const double room = std::min((std::max(0.0, width) + hair) * shapingSize / font.size, widest);
    const Face& face = faceOf(font);

    std::vector<TextRange> result;
    const auto add = [&](qsizetype from, qsizetype length) {       // false: that was the last one
        if (most > 0 && qsizetype(result.size()) + 1 == most) {
            result.push_back({from, text.size() - from});
            return false;
        }
        QStringView line = text.sliced(from, length);
        while (!line.isEmpty() && isWhite(line.back().unicode())) line.chop(1);
        result.push_back({from, line.size()});
        return true;
    };
    for (QStringView paragraph : lines(text, Breaks::All)) {
        const qsizetype start = paragraph.data() - text.data();
        if (paragraph.isEmpty()) {
            if (!add(start, 0)) return result;
            continue;
        }
        QTextLayout layout(paragraph.toString(), face.font);
        prepareLayout(layout, face, QTextOption::WrapAtWordBoundaryOrAnywhere);
        layout.beginLayout();
        for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
            line.setLineWidth(room);
            if (!add(start + line.textStart(), line.textLength())) return result;
        }
        layout.endLayout();
    }
    return result;
}

}  // namespace qorv
