/*
 * Carries both ends of a selection over an exchange of lines: an end outside the exchanged rows
 * keeps its column and at most changes its row, one inside is followed through the difference of
 * the two texts.
 */
#include "editing/KeptSelection.h"

#include "diff/TextVersions.h"

namespace qorv {

EditorSession::Selection keptSelection(const EditorSession::Selection& selection, const QStringList& before,
                                       const QStringList& after, int start) {
    const LineEdit edit{start, int(before.size()), int(after.size())};
    const auto kept = [&](TextPosition at) {
        if (at.row < start || at.row >= start + edit.removed) return TextPosition{edit.moved(at.row, at.row), at.column};
        const auto [line, column] = TextVersions(before, after).follow({at.row - start, at.column});
        return TextPosition{start + line, column};
    };
    const TextPosition head = kept(selection.head);
    // A bare caret is followed once.
    return {selection.anchor == selection.head ? head : kept(selection.anchor), head};
}

}  // namespace qorv
