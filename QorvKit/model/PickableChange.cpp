/*
 * Decides whether the diff in the viewer may be picked from, and turns a hunk of it, or places
 * pointed at, into sets of `ChangeLine`. `shownIn` comes first: the other methods follow
 * `document` unchecked. The sets are worked out from the hunks and lines of that document.
 */
#include "model/PickableChange.h"

#include "git/committing/PickedLines.h"
#include "model/Project.h"
#include "model/ViewerModel.h"

#include <algorithm>

namespace qorv {

namespace {

bool showsChangedText(const DiffDocument& document) {
    return document.isText() && !document.isPlainFile && !document.hunks.isEmpty() && document.form == DiffDocument::Form::kept;
}

}  // namespace

std::optional<PickableChange> PickableChange::shownIn(const ViewerModel& viewer, const Project& project) {
    const std::optional<DiffRequest>& request = viewer.request.peek();
    if (project.comparison.peek() || project.status.peek().operation || !request || request->ignoreWhitespace) return {};
    const std::optional<FileChange> change = project.changeShownBy(*request);
    if (!change || change->kind == FileChange::Kind::conflicted || change->isSubmodule) return {};
    const std::shared_ptr<DiffDocument>& document = viewer.document.peek();
    // The change was found by the request, but the lines come from the document: while one is
    // loading, the two need not belong together.
    if (viewer.isLoading.peek() || !document || !showsChangedText(*document)) return {};
    return PickableChange{*change, document};
}

WorkingTree::Sides PickableChange::sides() const {
    return {.oldBytes = {}, .newBytes = {},
            .oldText = document->left->lines, .newText = document->right->lines, .hunks = document->hunks};
}

QSet<ChangeLine> PickableChange::lines() const { return WorkingTree::changeLines(sides()); }

// A hunk with 2 old and 3 new lines counts 5, so a set of 4 is turned down before `lines()` is
// built. Enough lines prove nothing yet, they may be others.
bool PickableChange::isWholeIn(const QSet<ChangeLine>& some) const {
    qsizetype count = 0;
    for (const Hunk& hunk : document->hunks) count += hunk.leftCount + hunk.rightCount;
    return some.size() >= count && some.contains(lines());     // mostly told by the numbers: a set of 30,000 lines takes its time
}

QSet<ChangeLine> PickableChange::linesOfHunk(int hunk) const {
    WorkingTree::Sides one = sides();
    one.hunks = document->hunks.mid(hunk, 1);
    return WorkingTree::changeLines(one);
}

QSet<ChangeLine> PickableChange::linesAt(const QList<SourceLine>& places) const {
    QSet<ChangeLine> found;
    for (const auto& [side, line] : places) {
        const auto isThere = [&](const Hunk& each) { return each.lines(side).contains(line); };
        const auto hunk = std::ranges::find_if(document->hunks, isThere);
        if (hunk == document->hunks.end()) continue;
        const int row = line - hunk->lines(side).from;
        if (row < hunk->leftCount) found.insert({true, hunk->leftStart + row, document->left->lines[hunk->leftStart + row]});
        if (row < hunk->rightCount) found.insert({false, hunk->rightStart + row, document->right->lines[hunk->rightStart + row]});
    }
    return found;
}

}  // namespace qorv
