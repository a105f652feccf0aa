// The commands of menus.

#include "markdown/editor/Emphasis.h"
#include "markdown/editor/MarkdownView.h"
#include "markdown/editor/TableCommands.h"
#include "platform/input/clipboard.h"
#include "platform/input/keys.h"
#include "platform/text/language.h"

namespace qorv {

namespace {

using Style = MarkdownDocument::Span::Style;

}  // namespace

// Emphasis::toggle works on offsets into the current text, so a running composition is committed
// and unwritten cells are written first. Taken before those two calls, document, text and
// selection could describe a text that is gone by the time apply edits it.
void MarkdownTextView::toggleEmphasis(Style style) {
    if (!editorSelection()) return;
    commitMarkedText();
    if (moment.unwritten) writeCells();
    apply(Emphasis::toggle(page.document(), page.text(), offsets(*editorSelection()), style));
}

// The open cell is looked up after the commit, which may change the text. Without an open cell
// nothing happens, and neither does it when tableStep has no step for the command.
void MarkdownTextView::run(TableCommand command) {
    commitMarkedText();
    if (!openCell()) return;
    if (const auto step = tableStep(page.document(), page.text(), *openCell(), offsets(*editorSelection()), command))
        apply(*step);
}

Menu MarkdownTextView::emphasisItems() {
    // This helper refers to the frame of the method, but the run closure copies style and this,
    // because it is called when the menu is used, long after the method has returned.
    const auto item = [&](const QString& title, Style style, const char* keys) {
        return MenuItem{.title = title, .run = [this, style] { toggleEmphasis(style); }, .keys = shownKeys(QString(keys))};
    };
    return {item(say("Bold", "粗体"), Style::strong, "⌘B"), item(say("Italic", "斜体"), Style::emphasis, "⌘I"),
            item(say("Strikethrough", "删除线"), Style::strike, ""), item(say("Inline Code", "行内代码"), Style::code, "")};
}

Menu MarkdownTextView::tableItems(const MarkdownReveal::Cell& cell) {
    using Alignment = MarkdownDocument::Alignment;
    // table refers into the document and is used just while the menu is built. The closures keep
    // the command and a plain bool, so later edits leave no dangling reference in them.
    const auto& table = page.document().tables[size_t(cell.table)];
    const auto alignment = page.document().alignments(table)[size_t(cell.column)];
    // Whether an item is enabled is settled here, for the cell as it is now. In row 0 neither
    // inserting above nor deleting the row is offered, and a table with one column can't lose it.
    const auto item = [&](const QString& title, TableCommand command, bool isEnabled = true, const char* keys = "") {
        return MenuItem{.title = title,
                        .run = [this, command] { run(command); },
                        .enabled = [isEnabled] { return isEnabled; },
                        .keys = shownKeys(QString(keys))};
    };
    const auto align = [&](const QString& title, TableCommand command, bool isOn) {
        MenuItem made = item(title, command);
        made.checked = isOn;
        return made;
    };
    // A column without an alignment of its own is ticked as left, so one of the three shows a tick
    // for none, left, center and right alike.
    return {
        item(say("Insert Row Above", "在上方插入行"), TableCommand::insertRowAbove, cell.row > 0),
        item(say("Insert Row Below", "在下方插入行"), TableCommand::insertRowBelow, true, "⌘↩"),
        item(say("Insert Column Left", "在左侧插入列"), TableCommand::insertColumnLeft),
        item(say("Insert Column Right", "在右侧插入列"), TableCommand::insertColumnRight),
        item(say("Delete Row", "删除行"), TableCommand::deleteRow, cell.row > 0),
        item(say("Delete Column", "删除列"), TableCommand::deleteColumn, table.columns > 1),
        MenuItem::separator(),
        align(say("Align Left", "左对齐"), TableCommand::alignLeft, alignment == Alignment::none || alignment == Alignment::left),
        align(say("Align Center", "居中对齐"), TableCommand::alignCenter, alignment == Alignment::center),
        align(say("Align Right", "右对齐"), TableCommand::alignRight, alignment == Alignment::right),
    };
}

Menu MarkdownTextView::documentItems() {
    Menu items;
    // Items appear only for callbacks that are set when the menu is built. The closures call them
    // through this without asking again, so the callbacks must stay set while the menu is open.
    if (onOutline)
        items.push_back({.title = say("Outline…", "大纲…"), .run = [this] { onOutline(); }, .keys = shownKeys(QString("⇧⌘L"))});
    if (onExport) {
        items.push_back({.title = say("Export as HTML…", "导出为 HTML…"), .run = [this] { onExport(MarkdownExportFormat::html); }});
        items.push_back({.title = say("Export as PDF…", "导出为 PDF…"), .run = [this] { onExport(MarkdownExportFormat::pdf); }});
    }
    return items;
}

Menu MarkdownTextView::contextMenu(std::optional<QPointF> point) {
    Menu menu;
    const auto add = [&menu](const Menu& items) {
        append(menu, items);
        menu.push_back(MenuItem::separator());
    };
    // Without a point, as when no place was clicked, there is no link to look up and the link
    // group is left out.
    if (const auto link = point ? linkAt(*point) : std::nullopt) {
        // The link is copied into both closures, so they keep the address found at the click even
        // if the text changes meanwhile. onOpenLink is tested when the item runs, so the item
        // shows without a handler too.
        add({{.title = say("Open Link", "打开链接"), .run = [this, link] { if (onOpenLink) onOpenLink(*link); }},
             {.title = say("Copy Link Address", "复制链接地址"), .run = [link] { copyText(*link); }}});
    }
    if (editorSelection()) add(emphasisItems());
    if (openCell()) add(tableItems(*openCell()));
    add(documentItems());
    // Unlike the table items, these ask canPerform each time enabled is called, so the answer
    // follows the selection and clipboard of that moment.
    const auto standard = [&](const QString& title, StandardEdit command, const char* keys) {
        menu.push_back({.title = title,
                        .run = [this, command] { perform(command); },
                        .enabled = [this, command] { return canPerform(command); },
                        .keys = shownKeys(QString(keys))});
    };
    standard(say("Cut", "剪切"), StandardEdit::Cut, "⌘X");
    standard(say("Copy", "复制"), StandardEdit::Copy, "⌘C");
    standard(say("Paste", "粘贴"), StandardEdit::Paste, "⌘V");
    standard(say("Select All", "全选"), StandardEdit::SelectAll, "⌘A");
    return menu;
}

}  // namespace qorv
