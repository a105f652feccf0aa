/*
 * Turns a choice among changed lines into the bytes of a file. A line is known by its side, its
 * row and its text: changeLines lists those that the hunks give, remap finds a choice again in a
 * later version, and compose writes the new version with the excluded changes undone. For that,
 * compose has partsOf put old and new lines side by side, while revertingHunk swaps back a whole
 * hunk from the bytes alone. The texts serve to compare and the bytes to write.
 */
#include "git/committing/PickedLines.h"

#include "diff/TextFormat.h"
#include "diff/TextVersions.h"
#include "platform/text/text.h"

#include <algorithm>
#include <set>
#include <vector>

namespace qorv::WorkingTree {

namespace {

// For each line of a side whether it is in a hunk.
std::vector<bool> changedRows(const QList<Hunk>& hunks, int Hunk::*start, int Hunk::*count, qsizetype lines) {
    // Hunks that reach past the text are cut to it: start 3 and count 2 in a text of 4 lines mark
    // just row 3.
    std::vector<bool> rows(lines);
    for (const Hunk& hunk : hunks)
        for (qsizetype row = std::max(hunk.*start, 0); row < std::min<qsizetype>(hunk.*start + hunk.*count, lines); row++)
            rows[row] = true;
    return rows;
}

// A row alone proves nothing once the file was edited, so the text must match, too. The bounds
// come first, since the row may lie past the end of a shorter version.
bool holds(const QStringList& text, const ChangeLine& line) {
    return line.line >= 0 && line.line < text.size() && text[line.line] == line.text;
}

// For each text the changed rows that have it and are free.
using FreeRows = QHash<QString, std::set<int>>;

std::optional<int> takeNearest(FreeRows& rows, const ChangeLine& line) {
    std::set<int>& free = rows[line.text];
    if (free.empty()) return {};
    auto nearest = free.lower_bound(line.line);
    if (nearest == free.end() || (nearest != free.begin() && line.line - *std::prev(nearest) <= *nearest - line.line)) --nearest;
    const int row = *nearest;
    free.erase(nearest);
    return row;
}

// Puts byte lines together. One that lacks its ending gets it as soon as another follows.
class Composition {
   public:
    Composition(const QByteArray& oldBytes, const QByteArray& newBytes) {
        // The new version decides on the ending, the old one only where the new has no line break.
        // With none in either it stays a plain line feed.
        for (const QByteArray* version : {&newBytes, &oldBytes}) {
            if (!version->contains('\n')) continue;
            ending = version->contains("\r\n") ? "\r\n" : "\n";
            break;
        }
        bytes.reserve(newBytes.size());
    }
    void append(QByteArrayView line) {
        if (!bytes.isEmpty() && !bytes.endsWith('\n')) bytes += ending;
        bytes += line;
    }
    QByteArray bytes;

   private:
    QByteArray ending = "\n";
};

}  // namespace

QSet<ChangeLine> changeLines(const Sides& sides) {
    QSet<ChangeLine> lines;
    auto insert = [&lines](bool removed, const QStringList& text, int start, int end) {
        for (int line = start; line < std::min<int>(end, text.size()); line++) lines.insert({removed, line, text[line]});
    };
    for (const Hunk& hunk : sides.hunks) {
        insert(true, sides.oldText, hunk.leftStart, hunk.leftEnd());
        insert(false, sides.newText, hunk.rightStart, hunk.rightEnd());
    }
    return lines;
}

CarriedLines remap(const QSet<ChangeLine>& lines, const QStringList& oldText, const QStringList& newText,
                   const QList<Hunk>& hunks) {
    CarriedLines carried;
    if (lines.isEmpty()) return carried;
    const std::vector<bool> oldRows = changedRows(hunks, &Hunk::leftStart, &Hunk::leftCount, oldText.size());
    std::vector<bool> newRows = changedRows(hunks, &Hunk::rightStart, &Hunk::rightCount, newText.size());

    QList<ChangeLine> moved;
    FreeRows free;
    for (const ChangeLine& line : lines) {
        if (line.removed) {
            // A removed line is looked for at its own row alone. If that says something else now,
            // the line is lost; if it holds but is in no hunk, it drops out uncounted.
            if (!holds(oldText, line))
                carried.lost++;
            else if (oldRows[line.line])
                carried.lines.insert(line);
        } else if (holds(newText, line) && newRows[line.line]) {
            carried.lines.insert(line);
            // The row is used up, so that a moved line with the same text cannot take it as well.
            newRows[line.line] = false;
        } else {
            moved.append(line);
            free.insert(line.text, {});
        }
    }
    if (moved.isEmpty()) return carried;

    // This has to wait until the loop above has given the exact matches their rows. Rows go up,
    // which makes the end the right hint for each insertion.
    for (int row = 0; row < newText.size(); row++) {
        if (!newRows[row]) continue;
        const auto wanted = free.find(newText[row]);
        if (wanted != free.end()) wanted->insert(wanted->end(), row);
    }
    // A QSet has no order to rely on. Sorted by row, lines with the same text compete for places
    // in the same way on each run.
    std::ranges::sort(moved, {}, &ChangeLine::line);
    for (const ChangeLine& line : moved) {
        if (const auto row = takeNearest(free, line))
            carried.lines.insert({.line = *row, .text = line.text});
        else
            carried.lost++;
    }
    return carried;
}

QList<Hunk> partsOf(const Hunk& hunk, const Sides& sides) {
    const QStringList before = sides.oldText.mid(hunk.leftStart, hunk.leftCount);
    const QStringList after = sides.newText.mid(hunk.rightStart, hunk.rightCount);
    const TextVersions versions(before, after);
    // With an empty side, or without a comparison, there is nothing to pair, and the hunk stays
    // one part.
    if (before.isEmpty() || after.isEmpty() || !versions.changes()) return {hunk};
    QList<Hunk> parts;
    int left = hunk.leftStart, right = hunk.rightStart;
    const auto add = [&](int leftCount, int rightCount) {
        parts.append({left, leftCount, right, rightCount});
        left += leftCount;
        right += rightCount;
    };
    // These changes count from the start of the hunk, and lines between them pair one to one. For
    // a hunk of 3 lines at 10 and 4 at 20, where 1 line at 1 became 2 at 1, the parts are 10
    // beside 20, 11 beside 21 and 22, and 12 beside 23.
    for (const Hunk& change : *versions.changes()) {
        while (left < hunk.leftStart + change.leftStart) add(1, 1);
        add(change.leftCount, change.rightCount);
    }
    while (left < hunk.leftEnd()) add(1, 1);
    return parts;
}

std::optional<QByteArray> compose(const Sides& sides, const QSet<ChangeLine>& excluded) {
    if (isUTF16(sides.oldBytes) || isUTF16(sides.newBytes)) return {};
    const QList<QByteArrayView> oldLines = byteLines(sides.oldBytes), newLines = byteLines(sides.newBytes);
    // Rows of the texts are indexes into the byte lines below, so both must have the same number
    // of lines.
    if (oldLines.size() != sides.oldText.size() || newLines.size() != sides.newText.size()) return {};

    std::vector<bool> kept(oldLines.size()), dropped(newLines.size());
    for (const ChangeLine& line : excluded) {
        if (!holds(line.removed ? sides.oldText : sides.newText, line)) return {};
        (line.removed ? kept : dropped)[line.line] = true;
    }

    Composition result(sides.oldBytes, sides.newBytes);
    int oldAt = 0, newAt = 0;
    for (const Hunk& hunk : sides.hunks) {
        const int unchanged = hunk.rightStart - newAt;
        // Ahead of a hunk both sides must have equally many unchanged lines. A negative number
        // means that hunks overlap or are out of order.
        if (unchanged < 0 || unchanged != hunk.leftStart - oldAt || hunk.leftCount < 0 || hunk.rightCount < 0) return {};
        if (hunk.leftEnd() > oldLines.size() || hunk.rightEnd() > newLines.size()) return {};
        for (; newAt < hunk.rightStart; newAt++) result.append(newLines[newAt]);
        for (const Hunk& part : partsOf(hunk, sides)) {
            // Old and new lines take turns, which keeps a restored line at its place. Where a, b
            // became A, B and the change of b is excluded on both sides, this gives A, b; with the
            // old lines first it would be b, A.
            for (int i = 0; i < std::max(part.leftCount, part.rightCount); i++) {
                if (i < part.leftCount && kept[part.leftStart + i]) result.append(oldLines[part.leftStart + i]);
                if (i < part.rightCount && !dropped[part.rightStart + i]) result.append(newLines[part.rightStart + i]);
            }
        }
        oldAt = hunk.leftEnd();
        newAt = hunk.rightEnd();
    }
    // The rest after the last hunk must be equally long on both sides, else the hunks do not
    // describe these versions.
    if (oldLines.size() - oldAt != newLines.size() - newAt) return {};
    for (; newAt < newLines.size(); newAt++) result.append(newLines[newAt]);
    return result.bytes;
}

std::optional<QByteArray> revertingHunk(const Hunk& hunk, const QByteArray& oldBytes, const QByteArray& newBytes) {
    const QList<QByteArrayView> oldLines = byteLines(oldBytes), newLines = byteLines(newBytes);
    const bool isCounted = hunk.leftStart >= 0 && hunk.leftCount >= 0 && hunk.rightStart >= 0 && hunk.rightCount >= 0;
    // The slices below need ranges that lie within the lists. If b at row 1 became B, C in the new
    // lines A, B, C, D, the result is A, b, D.
    if (!isCounted || hunk.leftEnd() > oldLines.size() || hunk.rightEnd() > newLines.size()) return {};
    Composition result(oldBytes, newBytes);
    for (const QByteArrayView line : newLines.first(hunk.rightStart)) result.append(line);
    for (const QByteArrayView line : oldLines.sliced(hunk.leftStart, hunk.leftCount)) result.append(line);
    for (const QByteArrayView line : newLines.sliced(hunk.rightEnd())) result.append(line);
    return result.bytes;
}

}  // namespace qorv::WorkingTree
