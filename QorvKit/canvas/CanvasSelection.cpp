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

// The line that the eye is on when nothing is selected.
std::optional<SourceLine> CodeCanvasView::lineInView() {
    const double y = 0.3 * height() + viewport().rightY;
    const int row = rowAtScreenRow(int(y / codeFont.lineHeight), Side::right);
    return sourceLine(Side::right, std::clamp(row, 0, std::max(rowCount(Side::right) - 1, 0)));
}

LinePosition CodeCanvasView::editorLocation() {
    if (!isText()) return {1, 1};
    const auto source = selection ? sourceLine(selection->pane, selection->head.row) : std::nullopt;
    if (source && source->side == Side::right) return {source->line + 1, selection->head.column + 1};
    const auto shown = source ? source : lineInView();
    return shown ? LinePosition{document->rightLine(shown->line, shown->side == Side::right) + 1, 1} : LinePosition{1, 1};
}

int CodeCanvasView::anchorLine() {
    const auto source = selection ? sourceLine(selection->pane, std::min(selection->anchor, selection->head).row) : std::nullopt;
    const auto shown = source ? source : lineInView();
    return shown ? shown->line + 1 : 1;
}

std::optional<QString> CodeCanvasView::selectedText() const {
    if (!selection || selection->anchor == selection->head) return {};
    const auto [start, end] = std::minmax(selection->anchor, selection->head);
    QStringList rows;
    for (int row = start.row; row <= end.row; ++row) rows.append(rowText(selection->pane, row));
    rows.last().truncate(end.column);
    rows.first().remove(0, start.column);
    return rows.join(u'\n');
}

}  // namespace qorv
