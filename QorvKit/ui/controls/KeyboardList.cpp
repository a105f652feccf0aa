/*
 * Shows rows of one height, known by number, and turns keys, clicks and drops into changes of what
 * the owner holds. Keys go through `handleKey` to `moveSelection`, pointer presses through
 * `clicked`, and both end in `selectOnly` or `selectRange`, or in `toggle` for a click with
 * Command. These three write `multiSelection`, then `selection`; `SelectionFollower` reports the
 * move to `selectionChanged`, which brings the set in line when the owner has moved the selection.
 * `anchor` holds the fixed end of a range between these calls.
 */
#include "ui/controls/KeyboardList.h"

#include "platform/input/drag.h"
#include "platform/tasks/tasks.h"
#include "themes/ChromeColors.h"
#include "ui/controls/FileIcon.h"
#include "view/currentrow.h"

#include <QPixmap>

namespace qorv {

using namespace view;

namespace {

constexpr int page = 12;                           // rows, whatever the list's height
constexpr double margin = 4;                       // above the first row and below the last

// Stands by itself, so that a move of the selection does not build the list anew.
struct SelectionFollower : Component {
    Binding<std::optional<QString>> selection;
    Action onMove;

    View body() {
        // It may also have moved while the list was hidden.
        return Gap(0).onAppear([this] { onMove(); }).onChange(selection.get(), [this] { onMove(); });
    }
};

// Where no row is selected, nothing else shows that the list has the keyboard.
struct KeyboardRing : Component {
    std::function<bool()> isNeeded;

    View body() { return isNeeded() ? Stroke(faded(chrome().accent, 0.7), 1.5, 6).padding(3).clickThrough() : nothing; }
};

}  // namespace

View KeyboardRows::body() {
    // The kept views go by row number, and in a list built anew a number may stand for another
    // row.
    contents->clear();
    keepInSight(scroller, {.id = [this] { return selection.get() ? Id(*selection.get()) : Id(); },
                           .place = [this] { return current(); },
                           .of = of,
                           .folded = folded,
                           .newestFirst = newestFirst});
    KeyCatcher keys{
        .focus = focus,
        .focusToken = focusToken,
        .name = name,
        .onKey = [this](const InputEvent& event) { return handleKey(event); },
        .onFocusChange = [this](bool has) {
            hasKeyboard = has;
            keepsKeyboard = false;
            // An empty list that has the keyboard unasked gets no ring.
            const auto keep = [this] { keepsKeyboard = count > 0 || !focus.hasItUnasked(); };
            *settling = has ? after(std::chrono::milliseconds(200), alive(keep)) : Timer();
        },
        .onSelectAll = multiSelection ? Action([this] { selectAllRows(); }) : Action(),
        .home = home,
        .menuPlace = [this] { return menuPlace(); },
    };
    // Looks up the row when it runs, not when the token changes, and does nothing without a
    // current row.
    auto reveal = [this] {
        auto row = current();
        if (row) animate({.response = 0.22, .damping = 0.85}, [&] { scroller.reveal(*row, Scroller::Middle); });
    };
    return List({.count = count,
                 .height = len(rowHeight),
                 .id = [this](int index) { return Id(id(index)); },
                 .row = [this](int index) { return row(index); },
                 .margin = {.top = margin, .bottom = margin},
                 .scroller = scroller,
                 .onScroll = onScroll})
        .dropTarget(dropTarget())
        .background(keys, Align::TopLeft)
        .overlay(KeyboardRing{.isNeeded = [this] { return keepsKeyboard && !current(); }})
        .background(SelectionFollower{.selection = selection, .onMove = [this] { selectionChanged(); }})
        .list(title)
        // The rows to scroll to may come with the same turn.
        .onChange(revealToken, [this, reveal] { onMain(alive(reveal)); });
}

View KeyboardRows::row(int index) {
    auto& c = chrome();
    QString key = id(index);
    // The selected row counts even while the set does not contain it, and in a list without a set.
    bool isSelected = selection.get() == key || (multiSelection && multiSelection.get().contains(key));
    QColor ground = !isSelected ? QColor(Qt::transparent) : hasKeyboard ? c.selection : c.hover;
    View outline = Stroke(c.accent, 1.5, 6).background(faded(c.accent, 0.1), 6).padding(6, 0).clickThrough();

    return contentOf(index, isSelected)
        .frame({.height = len(rowHeight)}).expandWidth(Align::Left)
        .background(Fill(ground, 6).padding(6, 0))
        .overlay(*outlined == key ? outline : nothing)
        .onClick([this, index](Click click) { clicked(index, click); })
        .contextMenu([this, index] {
            if (!focus.hasKeyboard()) focus.take();                    // as by a click, so that keys go on with what the menu did
            return menu ? menu(index) : Menu();
        })
        .dragsOut([this, index] { return dragged(index); })
        .onAppear([this, index] {
            // With 100 rows and 10 ahead, row 89 is the first to tell it, as 89 + 10 reaches 99.
            if (index + rowsAhead >= count - 1 && onLastRowAppear) onLastRowAppear();
        })
        .selected(isSelected).provide(&keyOwner);
}

View KeyboardRows::contentOf(int index, bool isSelected) {
    // More than any window shows. Those that are scrolled away go one after the other, since all at once would take a frame.
    constexpr int most = 400, near = most / 4;
    // Scrolling by single rows drops one at each end: row 250 lets go of 150 and 350. Jumps skip
    // these two, so the sweep below clears what is left once there are more than 400.
    contents->erase(index - near);
    contents->erase(index + near);
    if (contents->size() > most) std::erase_if(*contents, [&](auto& row) { return std::abs(row.first - index) > near; });
    auto& kept = (*contents)[index];
    const bool isFocused = hasKeyboard;
    // The two flags are fixed when the content is made, so a change of either needs a new one.
    if (!kept || kept->isSelected != isSelected || kept->isFocused != isFocused) {
        const auto make = [this, index, isSelected, isFocused] { return content(index, isSelected, isFocused); };
        kept.reset(new Content{isSelected, isFocused, make});
    }
    return kept->view.get();
}

std::optional<int> KeyboardRows::current() const {
    const auto selected = selection.get();
    const auto row = selected ? placeOf(*selected) : std::nullopt;
    // The next search starts from here.
    if (row) *lastPlace = *row;
    return row;
}

// Looked for on both sides of the current row, since it seldom is far from there.
std::optional<int> KeyboardRows::placeOf(const QString& wanted) const {
    // An answer at or past `count` is taken as not found, so callers can use the number as an
    // index.
    if (place) {
        const auto row = place(wanted);
        return row && *row < count ? row : std::nullopt;
    }
    // After the list has shrunk the last place may lie past its end, so the search starts at the
    // last row at most. From 5 it looks at 5, 4, 6, 3, 7 and so on; `count` steps reach both ends.
    const int from = std::min(*lastPlace, count - 1);
    for (int step = 0; step < count; step++) {
        for (int row : {from - step, from + step}) {
            if (row >= 0 && row < count && id(row) == wanted) return row;
        }
    }
    return {};
}

// All between two rows, in either order; the second alone when the first is gone.
QSet<QString> KeyboardRows::between(const std::optional<QString>& from, const QString& to) const {
    const auto end = placeOf(to), begin = from ? placeOf(*from) : std::nullopt;
    QSet<QString> rows;
    if (!end) return rows;
    // The braces matter: given two plain arguments, `std::minmax` returns references, here to a
    // temporary that is already gone.
    const auto [first, last] = std::minmax({begin.value_or(*end), *end});
    for (int row = first; row <= last; row++) rows.insert(id(row));
    return rows;
}

// ---------------------------------------------------------------------------------------------------- Keys

bool KeyboardRows::handleKey(const InputEvent& event) {
    auto from = current();
    // Without a current row, Up starts at the last row and Down at the first; in 100 rows Page Up
    // goes to 88 and Page Down to 11. Targets outside the list are left to `moveSelection` to
    // clamp. These keys count as used even when nothing moves.
    switch (event.key) {
        case Key::Home: moveSelection(0, from, event.mods); return true;
        case Key::End: moveSelection(count - 1, from, event.mods); return true;
        case Key::Up: moveSelection(from.value_or(count) - 1, from, event.mods); return true;
        case Key::Down: moveSelection(from.value_or(-1) + 1, from, event.mods); return true;
        case Key::PageUp: moveSelection(from.value_or(count) - page, from, event.mods); return true;
        case Key::PageDown: moveSelection(from.value_or(-1) + page, from, event.mods); return true;
        default: return onKey(event, from);
    }
}

void KeyboardRows::moveSelection(int to, std::optional<int> from, Mods mods) {
    if (count == 0) return;
    int target = std::clamp(to, 0, count - 1);
    // Past rows that cannot be selected in the direction of the move, but from the ends back inside.
    bool up = from && target < *from ? target > 0 : target > 0 && target == count - 1;
    // Down from 3 onto a barred 4 tries 5; End onto a barred last row 9 tries 8. If no row that
    // way can be selected, the selection stays as it was.
    while (canSelect && !canSelect(target)) {
        target += up ? -1 : 1;
        if (target < 0 || target >= count) return;
    }
    if (multiSelection && mods & Mod::Shift) selectRange(id(target));
    else selectOnly(id(target));
}

// ---------------------------------------------------------------------------------------------------- Selecting

void KeyboardRows::clicked(int index, const Click& click) {
    if (!focus.hasKeyboard()) focus.take();
    // Such a row still reports its click, but leaves the selection alone.
    if (canSelect && !canSelect(index)) {
        if (onClick) onClick(index);
        return;
    }
    // With Command or Shift a click only changes the selection, and neither callback is told.
    // Command wins when both are held.
    if (multiSelection && click.mods & Mod::Command) return toggle(id(index));
    if (multiSelection && click.mods & Mod::Shift) return selectRange(id(index));
    selectOnly(id(index));
    if (click.count > 1 && onDoubleClick) onDoubleClick(index, click.place);
    else if (click.count == 1 && onClick) onClick(index);
}

void KeyboardRows::selectOnly(const QString& row) {
    // The set has to contain the row by the time `selectionChanged` runs, or that would take the
    // move for the owner's.
    multiSelection.set({row});
    anchor = row;
    selection.set(row);
}

void KeyboardRows::selectRange(const QString& to) {
    // The rows of another project may have been selected meanwhile, by the same list.
    const bool holds = *anchor && multiSelection.get().contains(**anchor);
    // The anchor does not move, so ranges can shrink again: from anchor 3, Shift-click on 7
    // selects 3 to 7, and then on 5 selects 3 to 5.
    multiSelection.set(between(holds ? *anchor : selection.get(), to));
    selection.set(to);
}

void KeyboardRows::toggle(const QString& row) {
    auto rows = multiSelection.get();
    // The current row joins the set first, so adding a second row does not lose it.
    if (auto selected = selection.get()) rows.insert(*selected);
    std::optional<QString> primary = row;
    // True when the row was selected, so this click takes it out. The lowest remaining row in the
    // list becomes current: of 2, 5 and 8, removing 5 leaves 8. With none left, nothing is
    // current.
    if (rows.remove(row)) {
        primary = {};
        for (int i = count - 1; i >= 0 && !primary; i--) {
            if (rows.contains(id(i))) primary = id(i);
        }
    } else {
        rows.insert(row);
    }
    multiSelection.set(rows);
    anchor = row;
    selection.set(primary);
}

// The current row and the anchor stay where they are.
void KeyboardRows::selectAllRows() {
    QSet<QString> all;
    all.reserve(count);
    for (int row = 0; row < count; row++) all.insert(id(row));
    multiSelection.set(all);
}

// By the keys, a click, or the owner.
void KeyboardRows::selectionChanged() {
    auto selected = selection.get();
    // Moves made by the list itself end here, since their row is in the set already. Any other
    // selection replaces the set and becomes the anchor.
    if (!multiSelection || (selected && multiSelection.get().contains(*selected))) return;
    multiSelection.set(selected ? QSet<QString>{*selected} : QSet<QString>());
    anchor = selected;
}

// ---------------------------------------------------------------------------------------------------- Menus and drags

// Below the current row, at its beginning.
QPointF KeyboardRows::menuPlace() const {
    double height = len(rowHeight);
    // Row 3 at a height of 24 gives 4 + 72 + 12 = 88, less what is scrolled away. Without a
    // current row the first one counts.
    return {len(20), margin + current().value_or(0) * height + height / 2 - scroller.offset()};
}

DragSource KeyboardRows::dragged(int index) const {
    DragSource source{.paths = dragURLs ? dragURLs(index) : QStringList(), .list = name};
    // All paths are dragged, but only the first five get an icon, as each one means a look at the
    // file.
    const auto shown = source.paths.first(std::min<qsizetype>(5, source.paths.size()));
    for (const auto& path : shown) source.icons.push_back(fileIconImage(path, 32));
    return source;
}

std::optional<int> KeyboardRows::receiver(const Drop& drop) const {
    double y = drop.place.y() + scroller.offset() - margin;
    // Rounds down, not towards zero: 2 points above the first row gives -1, which is refused,
    // where a plain cast would give row 0.
    int row = int(std::floor(y / len(rowHeight)));
    // Only rows of this same list are taken, and a list without a name takes none.
    bool ours = !name.isEmpty() && drop.list == name;
    return dropOutline && ours && row >= 0 && row < count ? std::optional(row) : std::nullopt;
}

DropTarget KeyboardRows::dropTarget() {
    return {
        .over = [this](const Drop& drop) {
            auto row = receiver(drop);
            // The outlined row may be another than the one under the pointer. An empty id still
            // accepts the drop, but outlines nothing.
            auto shown = row ? dropOutline(*row, drop.files) : std::nullopt;
            outlined = shown;
            return shown.has_value();
        },
        .perform = [this](const Drop& drop) {
            // Asks both questions again instead of relying on the last `over`, so the drop is
            // judged by the rows as they are now.
            auto row = receiver(drop);
            if (row && dropOutline(*row, drop.files)) this->drop(*row, drop.files);
        },
        .left = [this] { outlined = std::nullopt; },
    };
}

}  // namespace qorv
