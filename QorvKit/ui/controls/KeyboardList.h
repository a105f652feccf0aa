// The list behind every list of a window: rows of one height, worked by keyboard and pointer.
//
//     KeyboardList<ChangeRow>{
//         .rows = rows,
//         .selection = project->selectedChangeID,
//         .multiSelection = project->selectedChangeIDs,
//         .focusToken = store->listFocusToken,
//         .name = "list",
//         .onKey = [this](const InputEvent& event, const ChangeRow* row) { return handleKey(event, row); },
//         .onDoubleClick = [this](const ChangeRow& row) { open(row); },
//         .menu = [this](const ChangeRow& row) { return menu(row); },
//         .content = [](const ChangeRow& row, bool selected, bool) -> View { return Text(row.id).selected(selected); },
//     }
//
// The owner keeps the rows and the selection. The list takes Up, Down, Page Up, Page Down, Home and End; with several
// selected rows Shift extends from the last row that was picked alone, Command adds and removes single ones.

#pragma once

#include "platform/input/input.h"
#include "platform/tasks/timers.h"
#include "ui/controls/PlainButton.h"
#include "view/focus.h"
#include "view/view.h"

#include <QList>
#include <QSet>

#include <optional>
#include <unordered_map>

namespace qorv {

// What tells rows apart. A type of rows without a field `id` gets a function of this name beside it.
template <class Row>
    requires requires(const Row& row) { row.id; }
QString rowID(const Row& row) {
    return row.id;
}

// What dropping rows of a list onto another row of it does.
template <class Row>
struct ListDrop {
    // Asked while files are held over a row: the id of the row to outline, perhaps empty. Nothing: they cannot be dropped here.
    std::function<std::optional<QString>(const Row&, const QStringList& paths)> outline;
    std::function<void(const Row&, const QStringList& paths)> perform;
};

// The list without the type of its rows, which it knows by their numbers.
struct KeyboardRows : Component {
    int count = 0;
    std::function<QString(int)> id;
    std::function<std::optional<int>(const QString& id)> place = {};     // for long lists that know it; else it is looked for
    view::Id of = {};
    QSet<QString> folded = {};
    Binding<std::optional<QString>> selection;
    Binding<QSet<QString>> multiSelection;
    FocusToken focusToken;
    QString name, title;
    view::Home home;
    double rowHeight = 24;
    std::function<bool(const InputEvent&, std::optional<int>)> onKey;
    std::function<void(int)> onClick;
    std::function<void(int, QPointF place)> onDoubleClick;               // the place in the row
    Action onLastRowAppear;
    int rowsAhead = 0;
    bool newestFirst = false;                      // while the first row is the current one, rows that come above it are shown
    int revealToken = 0;
    std::function<void(double)> onScroll;
    std::function<bool(int)> canSelect;
    std::function<Menu(int)> menu;
    std::function<QStringList(int)> dragURLs;
    std::function<std::optional<QString>(int, const QStringList&)> dropOutline;
    std::function<void(int, const QStringList&)> drop;
    std::function<View(int, bool selected, bool focused)> content;

    // `keepsKeyboard` waits a moment: at a start the keyboard may go on at once, to a list that is still being read.
    State<bool> hasKeyboard = false, keepsKeyboard = false;
    view::Own<Timer> settling = {};
    State<std::optional<QString>> outlined = {};   // the row that would receive what is dropped
    State<std::optional<QString>> anchor = {};     // the fixed end of a range
    view::Own<int> lastPlace = {};                 // of the current row
    // What the owner shows in a row: made again only when something that it has read changes, not with every selected row.
    struct Content {
        bool isSelected, isFocused;
        Derived<View> view;
    };
    view::Own<std::unordered_map<int, std::unique_ptr<Content>>> contents = {};
    view::ListFocus focus = {};
    KeyOwner keyOwner = {};
    view::Scroller scroller = {};
    Alive alive = {};

    View body();

   private:
    View row(int index);
    View contentOf(int index, bool isSelected);
    std::optional<int> current() const;
    std::optional<int> placeOf(const QString& id) const;
    QSet<QString> between(const std::optional<QString>& from, const QString& to) const;

    bool handleKey(const InputEvent&);
    void moveSelection(int to, std::optional<int> from, Mods);

    void clicked(int index, const view::Click&);
    void selectOnly(const QString& row);
    void selectRange(const QString& to);
    void toggle(const QString& row);
    void selectAllRows();
    void selectionChanged();

    QPointF menuPlace() const;
    view::DragSource dragged(int index) const;
    std::optional<int> receiver(const view::Drop&) const;
    view::DropTarget dropTarget();
};

template <class Row>
struct KeyboardList : Component {
    QList<Row> rows;
    view::Id of = {};                              // whose rows they are, or what was searched: see view/currentrow.h
    QSet<QString> folded = {};
    Binding<std::optional<QString>> selection;
    Binding<QSet<QString>> multiSelection = {};    // unbound: one row at a time
    FocusToken focusToken = {};
    QString name;                                  // tells which list has the keyboard, and whose rows are dragged
    QString title = {};                            // said when it is reached
    view::Home home = view::Home::None;            // whether it gets the keyboard when nobody has it
    double rowHeight = 24;                         // at interface size 13
    std::function<bool(const InputEvent&, const Row* current)> onKey = {};       // all other keys; false: not used
    std::function<void(const Row&)> onClick = {};  // after it was selected; the first click of a double click too
    std::function<void(const Row&)> onDoubleClick = {};
    Action onLastRowAppear = {};                   // the end has come into sight: time for more rows
    int rowsAhead = 0;                             // so many before the last one that is told already, each time one appears
    int revealToken = 0;                           // a new value brings the current row to the middle
    std::function<void(double offset)> onScroll = {};
    std::function<bool(const Row&)> canSelect = {};
    std::function<Menu(const Row&)> menu = {};
    std::function<QStringList(const Row&)> dragURLs = {};        // the files that a dragged row stands for
    std::optional<ListDrop<Row>> drop = {};
    std::function<View(const Row&, bool selected, bool focused)> content;

    View body();
};

// `this` is the kept list, which outlives its rows on the screen.
template <class Row>
View KeyboardList<Row>::body() {
    auto onRow = [this](auto& fn) {
        using Result = decltype(fn(rows.at(0)));
        return fn ? std::function<Result(int)>([this, &fn](int row) { return fn(rows.at(row)); }) : std::function<Result(int)>();
    };
    KeyboardRows list{
        .count = int(rows.size()),
        .id = [this](int row) { return rowID(rows.at(row)); },
        .of = of,
        .folded = folded,
        .selection = selection,
        .multiSelection = multiSelection,
        .focusToken = focusToken,
        .name = name,
        .title = title,
        .home = home,
        .rowHeight = rowHeight,
        .onKey = [this](const InputEvent& event, std::optional<int> row) {
            return onKey && onKey(event, row ? &rows.at(*row) : nullptr);
        },
        .onClick = onRow(onClick),
        .onDoubleClick = [this](int row, QPointF) { if (onDoubleClick) onDoubleClick(rows.at(row)); },
        .onLastRowAppear = onLastRowAppear,
        .rowsAhead = rowsAhead,
        .revealToken = revealToken,
        .onScroll = onScroll,
        .canSelect = onRow(canSelect),
        .menu = onRow(menu),
        .dragURLs = onRow(dragURLs),
        .dropOutline = {},
        .drop = {},
        .content = [this](int row, bool selected, bool focused) { return content(rows.at(row), selected, focused); },
    };
    if (drop) {
        list.dropOutline = [this](int row, const QStringList& paths) { return drop->outline(rows.at(row), paths); };
        list.drop = [this](int row, const QStringList& paths) { drop->perform(rows.at(row), paths); };
    }
    return list;
}

}  // namespace qorv
