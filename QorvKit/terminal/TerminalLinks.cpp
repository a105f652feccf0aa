/*
 * Finds the link under a cell, either one that a program has marked or a web address in plain
 * text. The rows that wrap into each other are first joined to one line with exactly one character
 * for each cell, so a place in the text and a cell on the screen can be worked out from each
 * other. A found range is then cut into one span for each row it touches.
 */
#include "terminal/TerminalLinks.h"

#include <algorithm>
#include <string_view>

namespace qorv::TerminalLinks {

namespace {

using Characters = std::u32string_view;

bool isPart(char32_t c) { return c > 32 && c < 127 && !Characters(U"<>\"'`{}|\\^").contains(c); }
bool isLetterOrDigit(char32_t c) { return c < 128 && std::isalnum(int(c)); }

// True for "a/x)", whose bracket was opened before the link, but not for "a/x(y)". `link` must not
// be empty, since its last character is read.
bool closesNothing(Characters link) {
    char32_t open = link.back() == ')' ? '(' : link.back() == ']' ? '[' : 0;
    return open && std::ranges::count(link, open) < std::ranges::count(link, link.back());
}

// A logical line, cell by cell. A line without end is not read whole: a link has no more than some rows.
constexpr int farthest = 50;

struct Line {
    int first = 0, last = 0;
    std::u32string text = {};
};

Line lineAround(const Screen& screen, int row) {
    Line line{row, row};
    while (line.first > -screen.history() && row - line.first < farthest && screen.row(line.first - 1).wraps) line.first--;
    while (line.last < screen.rows() - 1 && line.last - row < farthest && screen.row(line.last).wraps) line.last++;
    for (int y = line.first; y <= line.last; y++) {
        for (int column = 0; column < screen.columns(); column++) {
            quint32 text = screen.row(y).at(column).text;
            line.text += text & (Cell::Cluster | Cell::Tail) ? U'\uFFFD' : text == 0 ? U' ' : char32_t(text & Cell::Value);
        }
    }
    return line;
}

Link linkOf(const Screen& screen, const Line& line, qsizetype begin, qsizetype end) {
    Link link;
    int width = screen.columns();
    for (qsizetype i = begin; i < end; i++) {
        // At 80 columns, the range from 70 to 90 becomes 10 cells from column 70 and 10 from
        // column 0 of the next row.
        int row = line.first + int(i / width), column = int(i % width);
        if (link.spans.isEmpty() || link.spans.last().row != row) link.spans.append({row, column, 0});
        link.spans.last().count++;
    }
    return link;
}

}  // namespace

QList<std::pair<qsizetype, qsizetype>> ranges(Characters text) {
    QList<std::pair<qsizetype, qsizetype>> found;
    for (size_t at = 0; (at = text.find(U"http", at)) != text.npos;) {
        size_t body = text.substr(at).starts_with(U"https://") ? at + 8 : text.substr(at).starts_with(U"http://") ? at + 7 : 0;
        if (body == 0) {
            at++;
            continue;
        }
        // A scheme right behind a letter or digit is the tail of another word and starts no link.
        if (at > 0 && isLetterOrDigit(text[at - 1])) {
            at = body;
            continue;
        }
        size_t end = body;
        while (end < text.size() && isPart(text[end])) end++;
        // The search goes on from here, behind the punctuation that is now taken off. From "a/x)."
        // the full stop goes first, then the bracket that closes nothing.
        size_t next = end;
        while (end > body && (Characters(U".,;:!?").contains(text[end - 1]) || closesNothing(text.substr(at, end - at)))) end--;
        if (end > body) found.append({at, end});
        at = next;
    }
    return found;
}

std::optional<Link> find(const Screen& screen, int row, int column) {
    if (row < -screen.history() || row >= screen.rows() || column < 0 || column >= screen.columns()) return {};
    Line line = lineAround(screen, row);
    qsizetype place = qsizetype(row - line.first) * screen.columns() + column;

    quint32 marked = screen.look(screen.row(row).at(column).look).link;
    // A marked link goes before any address in the text. It reaches as far as neighbouring cells
    // of this line carry the same mark, across wrapped rows too, and its address comes from the
    // mark, whatever the text says.
    if (marked) {
        auto linkAt = [&](qsizetype i) {
            return screen.look(screen.row(line.first + int(i / screen.columns())).at(int(i % screen.columns())).look).link;
        };
        qsizetype begin = place, end = place + 1;
        while (begin > 0 && linkAt(begin - 1) == marked) begin--;
        while (end < qsizetype(line.text.size()) && linkAt(end) == marked) end++;
        Link link = linkOf(screen, line, begin, end);
        link.address = screen.link(screen.row(row).at(column));
        return link;
    }
    for (auto [begin, end] : ranges(line.text)) {
        if (place < begin || place >= end) continue;
        Link link = linkOf(screen, line, begin, end);
        link.address = QString::fromUcs4(line.text.data() + begin, end - begin);
        return link;
    }
    return {};
}

}  // namespace qorv::TerminalLinks
