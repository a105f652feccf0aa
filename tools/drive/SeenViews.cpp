/*
 * Turns a widget and what stands inside it into one flat list of texts, with the place, role and
 * state of each and whether something covers it. The walk starts in readWidget, which picks a way
 * by the kind of widget: a Host is read by its element tree, the code canvas and the Markdown view
 * by their layouts, and other widgets by their QAccessible interface. Reader and readWidget call
 * each other, because a painted view can hold a real widget. They append to the same Texts and
 * hand the origin down, so that frames end up in the coordinates of the layer.
 */
#include "SeenViews.h"

#include "canvas/CodeCanvasView.h"
#include "markdown/editor/MarkdownTextView.h"
#include "model/ViewerModel.h"
#include "view/access.h"
#include "view/host.h"

#include <QAccessible>
#include <QCoreApplication>
#include <QInputMethodQueryEvent>
#include <QLineEdit>

namespace qorv::drive {

namespace {

using view::Element;
using view::Host;

using Texts = std::vector<Seen>;

// Declared ahead, as Reader needs it for widgets inside painted views and it makes a Reader
// itself.
void readWidget(QWidget&, QPointF origin, Texts&);

// ---------------------------------------------------------------------------------------------------- Painted views

struct Reader {
    Host& host;
    QPointF origin;                                // of the host in the layer
    Texts& texts;

    // What the views around one say of it.
    struct Around {
        QString role = "text";
        QStringList state = {};
        QRectF seen;                               // nothing shows outside of it
        // The nearest floating element around, or null in the plain tree of the host. isBehind
        // needs it so that a text is not taken as covered by its own layer.
        Element* surface = nullptr;
    };

    // Around comes by value: what an element changes in it reaches its children but not its
    // siblings.
    void read(Element& e, Around around) {
        auto& node = e.node();
        // This drops the children too, as they are only reached from here.
        if (!e.placed || node.hides) return;
        QRectF frame = e.frameInWindow();
        if (node.floats()) {
            // A floating element is not cut by the clipping views it stands in, so the visible
            // area starts again with the whole host.
            around.seen = host.rect();
            around.surface = &e;
        } else if (auto* widget = node.widget(e)) {
            if (!widget->isVisible()) return;
            // The count from before marks where the widget's own texts begin, so that the loop
            // below leaves earlier ones alone.
            size_t before = texts.size();
            readWidget(*widget, origin + widget->pos(), texts);
            // Asked once, at the middle of the widget, for everything in it. The element itself is
            // passed as the surface, because the hit can be this very widget.
            bool behind = isBehind(QRectF(widget->geometry()).center(), &e);
            // With |= a mark that was set deeper down stays, such as that of an outdated canvas.
            for (size_t i = before; i < texts.size(); i++) texts[i].behind |= behind;
            return;
        }
        // Nested clips can only narrow the area: each one is cut with what the outer ones left.
        if (node.clips()) around.seen &= frame;

        if (auto spoken = view::spokenAs(e); spoken && !holdsOthers(spoken->role)) {
            // A plain text keeps the role and state from around it. So the Text within a disabled
            // button is listed as "button" with "disabled", not as "text".
            if (spoken->role != view::Role::Text) {
                around.role = roleOf(spoken->role);
                around.state = stateOf(*spoken);
            }
            // A control without a name is listed by its description. Otherwise the label comes
            // first, and the element's own text only where the label is empty.
            bool onlySymbols = spoken->role != view::Role::Text && spoken->name.isEmpty();
            add(onlySymbols ? spoken->description : labelOr(e, node.text(e)), frame, around);
        }
        for (auto& child : e.children) {
            if (child) read(*child, around);
        }
    }

   private:
    static QString labelOr(Element& e, const QString& text) {
        QString label = view::labelOf(e);
        return label.isEmpty() ? text : label;
    }
    static QString roleOf(view::Role role) {
        switch (role) {
            case view::Role::Button: return "button";
            case view::Role::CheckBox: return "checkbox";
            case view::Role::Item: return "item";
            case view::Role::List:
            case view::Role::Dialog:
            case view::Role::Text: break;
        }
        return "text";
    }
    static QStringList stateOf(const view::Spoken& spoken) {
        QStringList state;
        if (spoken.selected) state += "selected";
        if (spoken.disabled) state += "disabled";
        // An empty checked stands for the third state: none gives "mixed", true "checked" and
        // false "unchecked".
        if (spoken.role == view::Role::CheckBox) state += !spoken.checked ? "mixed" : *spoken.checked ? "checked" : "unchecked";
        return state;
    }

    // The frame is in the host's coordinates until it is stored. It is cut first, so a text that
    // is scrolled out of sight is left out, and the question of what covers it is asked at the
    // middle of the part that shows: with 90 to 130 cut at 100, that is 95 and not 110.
    void add(const QString& text, QRectF frame, const Around& around) {
        frame &= around.seen;
        if (text.isEmpty() || frame.isEmpty()) return;
        texts.push_back({.frame = frame.translated(origin),
                         .role = around.role,
                         .state = around.state,
                         .text = text.simplified(),
                         .behind = isBehind(frame.center(), around.surface)});
    }
    // Looks up the element that owns the child widget at this point. None, or the text's own
    // surface, means that nothing covers it. An element that does not float covers it in any case,
    // a floating one only where the pointer would hit it.
    bool isBehind(QPointF at, Element* surface) const {
        auto* above = host.elementOf(host.childAt(at.toPoint()));
        if (!above || above == surface) return false;
        return !above->node().floats() || host.pointer().hit(at, above);           // else it is only the shadow of a layer
    }
};

// ---------------------------------------------------------------------------------------------------- Real widgets

QString nameOf(const CanvasButton& button) {
    switch (button.kind) {
        case CanvasButton::tick: return "Tick";
        case CanvasButton::revert: return "Revert";
        case CanvasButton::conflict: break;
    }
    return titleOf(button.choice);
}

// The file that was chosen last is still being read, and the one before takes no clicks any more.
bool isOutdated(const CodeCanvasView& canvas) {
    auto* viewer = dynamic_cast<ViewerModel*>(canvas.delegate);
    // A canvas whose delegate is no ViewerModel is not outdated.
    return viewer && viewer->isLoading.peek();
}

// The lines of code in sight, then the buttons among them.
void readCanvas(CodeCanvasView& canvas, QPointF origin, Texts& texts) {
    if (!canvas.isText()) return;
    const bool behind = isOutdated(canvas);
    for (Side pane : {Side::left, Side::right}) {
        // Without two sides there is only the right pane, and its rows get the role "code".
        if (pane == Side::left && !canvas.isSideBySide()) continue;
        QRectF area = canvas.textFrame(pane);
        auto* layout = canvas.currentWrapLayout();
        auto [first, last] = canvas.visibleRows(pane);
        for (int row = first; row <= last; row++) {
            // The range of visible rows can include rows that a fold covers, and those are not on
            // the screen.
            if (layout && layout->foldCovering(row, pane)) continue;
            // From rows to pixels, less the scrolled distance: screen row 12 at a line height of
            // 20, scrolled by 200, stands at 12 * 20 - 200 = 40.
            double y = canvas.screenRow(row, pane) * canvas.codeFont.lineHeight - canvas.viewport().of(pane);
            // Cut to the canvas, as the outer rows may show in part: one from -8 to 12 keeps 0 to
            // 12.
            QRectF line = QRectF(area.left(), y, area.width(), canvas.codeFont.lineHeight) & canvas.rect();
            QString text = canvas.rowText(pane, row).simplified();
            if (text.isEmpty() || line.isEmpty()) continue;
            const char* role = pane == Side::left ? "old" : "code";
            texts.push_back({.frame = line.translated(origin), .role = role, .text = text, .behind = behind});
        }
    }
    for (auto& button : canvas.shownButtons()) {
        texts.push_back({.frame = button.frame.translated(origin), .role = "button", .text = nameOf(button), .behind = behind});
    }
}

// The paragraphs, cells and lines of code in sight, as they read.
void readMarkdown(const MarkdownTextView& view, QPointF origin, Texts& texts) {
    const auto& page = view.layout();
    // The corner is in the page's coordinates. columnCorner moves it into the view and the origin
    // from there into the layer.
    const auto add = [&](const TextBlock& block, QPointF corner) {
        const QRectF whole(corner, QSizeF(block.frame().width, block.height()));
        const QRectF frame = whole.translated(view.columnCorner()) & view.rect();
        const QString text = block.shownText().simplified();
        if (!text.isEmpty() && !frame.isEmpty())
            texts.push_back({.frame = frame.translated(origin), .role = "code", .text = text});
    };
    const auto& stack = page.stack();
    // The stretch of the page that is in sight. With the column's corner at -300 and a view 500
    // high, it goes from 300 to 800.
    const double top = -view.columnCorner().y(), bottom = top + view.height();
    // Begins with the line at the upper edge, which may be cut by it, and ends with the first one
    // that starts at or below the lower edge.
    for (int line = stack.lineAt(top); line < page.lineCount() && stack.top(line) < bottom; line = stack.endLine(line)) {
        const auto& table = page.look(line).table;
        if (!table) add(stack.block(line), {0, stack.top(line)});
        for (int row = 0; table && row < table->rowCount(); row++) {
            if (!table->isReady({row, row + 1})) continue;         // far out of sight
            // The columns are counted for each row, so the rows need not be equally long.
            for (int column = 0; column < table->columnCount(row); column++)
                add(*table->cell({row, column})->block, page.boxRect(line).topLeft() + table->textCorner({row, column}));
        }
    }
}

QString roleOf(const QAccessibleInterface& spoken) {
    switch (spoken.role()) {
        case QAccessible::PushButton:
        case QAccessible::ButtonMenu: return "button";
        case QAccessible::CheckBox:
        case QAccessible::RadioButton: return "checkbox";
        case QAccessible::EditableText: return "field";
        case QAccessible::ListItem:
        case QAccessible::TreeItem:
        case QAccessible::Cell:
        case QAccessible::PageTab: return "item";
        case QAccessible::MenuItem: return "menu";
        case QAccessible::ToolTip: return "tip";
        default: return "text";
    }
}

// Unlike the state of painted views, this has no word for a box that is unchecked or mixed.
QStringList stateOf(const QAccessibleInterface& spoken) {
    auto state = spoken.state();
    QStringList words;
    if (state.selected) words += "selected";
    if (state.disabled) words += "disabled";
    if (state.checked) words += "checked";
    if (state.focused) words += "focused";
    return words;
}

// Asks the widget as an input method would. One that leaves the query unanswered gives an invalid
// value, which reads as false, and is then listed as "keys" instead of "field".
bool takesText(QWidget& widget) {
    QInputMethodQueryEvent query(Qt::ImEnabled);
    QCoreApplication::sendEvent(&widget, &query);
    return query.value(Qt::ImEnabled).toBool();
}

// The code canvas, and the dots that hold the keyboard for painted lists and buttons. What a dot says can be seen elsewhere.
bool isOwnWidget(const QWidget& widget, const QAccessibleInterface& spoken) {
    // The focus policy has to be asked as well: a plain container can have the role Client too,
    // and taking it for a field would keep its children from being read.
    return widget.focusPolicy() != Qt::NoFocus && (spoken.role() == QAccessible::Client || widget.width() <= 1);
}

// Who can have the keyboard: what it is called, and what stands in it.
void readField(QWidget& widget, const QAccessibleInterface& spoken, QPointF origin, Texts& texts) {
    auto* line = qobject_cast<QLineEdit*>(&widget);
    QString name = spoken.text(QAccessible::Name);
    // The first field of a dialog is called by the dialog's title, too.
    if (line && (name.isEmpty() || name.endsWith(line->placeholderText()))) name = line->placeholderText();
    // The object name is the last resort for fields without a name. For the canvas, the dots and a
    // TextEditor it replaces any name they have.
    if (name.isEmpty() || isOwnWidget(widget, spoken) || dynamic_cast<TextEditor*>(&widget)) name = widget.objectName();
    Seen seen{.frame = QRectF(origin, widget.size()),
              .role = takesText(widget) ? "field" : "keys",
              .state = stateOf(spoken),
              .text = name,
              .widget = &widget};
    if (!name.isEmpty()) texts.push_back(seen);
    // The lines of the value share the frame, state and widget of the name. A field called
    // "Search" that holds "abc" gives "field" with "Search", then "text" with "abc".
    seen.role = "text";
    for (auto& text : spoken.text(QAccessible::Value).split(u'\n')) {
        seen.text = text.simplified();
        if (!seen.text.isEmpty()) texts.push_back(seen);
    }
}

// Accessible frames are in screen coordinates, and toLayer is the way back. For a widget at (30,
// 20) in the layer and (530, 220) on the screen it is (-500, -200).
void readSpoken(QAccessibleInterface& spoken, QPointF toLayer, Texts& texts) {
    auto state = spoken.state();
    if (state.invisible || spoken.role() == QAccessible::Separator) return;
    QString text = spoken.text(QAccessible::Name).section(u'\t', 0, 0).simplified();       // a menu's keys follow a tab
    // Only the innermost parts give a text, or a group would repeat its children. A menu item
    // counts as innermost even if it has a submenu.
    bool tells = spoken.childCount() == 0 || spoken.role() == QAccessible::MenuItem;
    if (tells && !text.isEmpty() && !spoken.rect().isEmpty()) {
        texts.push_back(
            {.frame = QRectF(spoken.rect()).translated(toLayer), .role = roleOf(spoken), .state = stateOf(spoken), .text = text});
    }
    if (tells) return;
    for (int i = 0; i < spoken.childCount(); i++) {
        auto* child = spoken.child(i);
        // Children that are widgets are left to readWidget, which finds them by itself. Reading
        // them here would list them twice.
        if (child && !qobject_cast<QWidget*>(child->object())) readSpoken(*child, toLayer, texts);
    }
}

// The origin is the widget's own upper left corner in the layer, so each child gets it with its
// own position added.
void readWidget(QWidget& widget, QPointF origin, Texts& texts) {
    if (auto* host = dynamic_cast<Host*>(&widget)) {
        // Comes before the reading, since Reader takes placement and frames as it finds them.
        host->settle();
        return Reader{*host, origin, texts}.read(*host->tree().root, {.seen = host->rect()});
    }
    // No return after these two: the widget can still be listed as one that has the keyboard, and
    // its child widgets are still to be read.
    if (auto* canvas = dynamic_cast<CodeCanvasView*>(&widget)) readCanvas(*canvas, origin, texts);
    if (auto* markdown = dynamic_cast<MarkdownTextView*>(&widget)) readMarkdown(*markdown, origin, texts);

    auto* spoken = QAccessible::queryAccessibleInterface(&widget);
    const bool hasText = spoken && (spoken->role() == QAccessible::EditableText || spoken->role() == QAccessible::Terminal);
    // A field ends the walk here, so the widgets inside it are not listed.
    if (spoken && (hasText || isOwnWidget(widget, *spoken))) return readField(widget, *spoken, origin, texts);
    if (spoken) readSpoken(*spoken, origin - widget.mapToGlobal(QPointF()), texts);
    auto children = widget.findChildren<QWidget*>(Qt::FindDirectChildrenOnly);
    // Reading order, from top to bottom and then from left to right: children at (200, 0), (0, 30)
    // and (0, 0) come as (0, 0), (200, 0), (0, 30).
    std::ranges::stable_sort(children, {}, [](QWidget* child) { return std::pair(child->y(), child->x()); });
    for (auto* child : children) {
        // A child that is a window has a position on the screen, not in its parent, and so is no
        // part of this layer.
        if (child->isVisible() && !child->isWindow()) readWidget(*child, origin + child->pos(), texts);
    }
}

}  // namespace

std::vector<Seen> seenIn(QWidget& layer) {
    Texts texts;
    readWidget(layer, {}, texts);
    return texts;
}

}  // namespace qorv::drive
