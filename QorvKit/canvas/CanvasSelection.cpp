// What is selected, in terms of the edited text.

#include "canvas/CodeCanvasView.h"

namespace qorv {

LinePosition CodeCanvasView::editorPosition(int row, int column) const {
    if (!document || document->right->lineCount() == 0) return {};
    const QStringList& lines = document->right->lines;
    if (!isUnified()) return EditableText::clampPosition({row, column}, lines);
    const auto& rows = document->unifiedRows();
    if (rows.isEmpty()) return {};
    row = std::clamp(row, 0, int(rows.size()) - 1);
    if (rows[row].right >= 0) return EditableText::clampPosition({rows[row].right, column}, lines);
    const auto next = std::find_if(rows.begin() + row, rows.end(), [](const UnifiedRow& each) { return each.right >= 0; });
    return next != rows.end() ? LinePosition{next->right, 0} : LinePosition{int(lines.size()) - 1, int(lines.last().size())};
}

std::optional<CodeCanvasView::Selected> CodeCanvasView::editorSelection() const {
    if (!editor || !selection || (isSideBySide() && selection->pane == Side::left)) return {};
    const auto lineAt = [this](TextPosition at) {
        const LinePosition found = editorPosition(at.row, at.column);
        return TextPosition{found.line, found.column};
    };
    return Selected{lineAt(selection->anchor), lineAt(selection->head)};
}

}  // namespace qorv
