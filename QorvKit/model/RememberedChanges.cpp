/*
 * Copies the request, the lines of both sides and the hunks out of the viewer, and later
 * translates hunk numbers and chosen lines from that copy to what the viewer shows by then. Both
 * translations first ask whether the viewer still shows the same file and source as text, then
 * look for hunks with equal lines. Where the match is not certain they return nothing, so the
 * caller has to leave the files alone.
 */
#include "model/RememberedChanges.h"

#include "model/ViewerModel.h"
#include "platform/text/language.h"

#include <algorithm>

namespace qorv {

// The viewer must have a request and a document here, since both are dereferenced unchecked.
RememberedChanges::RememberedChanges(const ViewerModel& viewer) : request(*viewer.request.peek()), texts(textsIn(viewer)) {}

RememberedChanges::Texts RememberedChanges::textsIn(const ViewerModel& viewer) {
    const auto& document = viewer.document.peek();
    return {document->left->lines, document->right->lines, document->hunks};
}

bool RememberedChanges::isShownBy(const ViewerModel& viewer) const {
    const auto& now = viewer.request.peek();
    const auto& document = viewer.document.peek();
    return now && now->root == request.root && now->path == request.path && now->source == request.source &&
           !viewer.isLoading.peek() && document && document->isText();
}

// Compares only the lines of the hunks, not their positions, so a hunk that has moved down is
// still found. `its` holds the texts that `hunk` points into, which may be other ones than these.
QList<int> RememberedChanges::Texts::hunksLike(const Hunk& hunk, const Texts& its) const {
    const auto hasSameLines = [](const QStringList& a, const Range& in, const QStringList& b, const Range& other) {
        return std::equal(a.begin() + in.from, a.begin() + in.to, b.begin() + other.from, b.begin() + other.to);
    };
    QList<int> found;
    for (int i = 0; i < hunks.size(); i++) {
        const Hunk& each = hunks[i];
        if (each.leftCount == hunk.leftCount && each.rightCount == hunk.rightCount &&
            hasSameLines(left, each.lines(Side::left), its.left, hunk.lines(Side::left)) &&
            hasSameLines(right, each.lines(Side::right), its.right, hunk.lines(Side::right)))
            found.append(i);
    }
    return found;
}

// Several may be alike. As long as there are as many as then, the same one of them is meant.
std::optional<int> RememberedChanges::find(int hunk, const Texts& now) const {
    if (hunk < 0 || hunk >= texts.hunks.size()) return {};
    // `before` contains at least the hunk itself, so `indexOf` finds it, and with equal sizes
    // `after` has an entry there. If hunks 1, 4 and 6 were alike and 4 is meant, its index is 1;
    // when 2, 5 and 7 are alike now, the answer is 5.
    const auto before = texts.hunksLike(texts.hunks[hunk], texts), after = now.hunksLike(texts.hunks[hunk], texts);
    return before.size() == after.size() ? std::optional(after[before.indexOf(hunk)]) : std::nullopt;
}

std::optional<int> RememberedChanges::hunk(int then, const ViewerModel& viewer) const {
    return isShownBy(viewer) ? find(then, textsIn(viewer)) : std::nullopt;
}

std::optional<QSet<ChangeLine>> RememberedChanges::lines(const QSet<ChangeLine>& then, const ViewerModel& viewer) const {
    if (!isShownBy(viewer)) return {};
    const Texts now = textsIn(viewer);
    if (now == texts) return then;
    QHash<int, std::optional<int>> found;          // hunks, by their number then
    QSet<ChangeLine> moved;
    for (const ChangeLine& line : then) {
        const Side side = line.removed ? Side::left : Side::right;
        const auto isThere = [&](const Hunk& each) { return each.lines(side).contains(line.line); };
        const auto hunk = std::ranges::find_if(texts.hunks, isThere);
        // A line outside the remembered hunks makes the whole answer none: a part of the choice is
        // never returned.
        if (hunk == texts.hunks.end()) return {};
        const int index = int(hunk - texts.hunks.begin());
        // Many lines share a hunk, so the costly search through the texts runs once for each hunk.
        if (!found.contains(index)) found[index] = find(index, now);
        if (!found[index]) return {};
        moved.insert({line.removed, line.line - hunk->lines(side).from + now.hunks[*found[index]].lines(side).from, line.text});
    }
    return moved;
}

QString RememberedChanges::areGone() {
    return say("The file has changed since the menu opened · Nothing was done", "菜单打开后文件又变了 · 未做任何操作");
}

}  // namespace qorv
