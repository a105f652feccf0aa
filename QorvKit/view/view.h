// The vocabulary in which the user interface is written.
//
// A view is a small value that says what to show. A component is a struct of its arguments and its memory (state.h) with a
// `body()`; it is used like any other view. Whatever a body reads from observed values builds it anew when it changes.
//
//     struct Greeting : Component {
//         QString name;
//         State<int> waves = 0;
//
//         View body() {
//             return HStack({.spacing = 6}, {
//                 Symbol("person", 12),
//                 Text(name).font(pt(12.5), Semibold).elide(Qt::ElideMiddle),
//                 waves > 0 ? Text(QString::number(waves)).color(chrome().textTertiary).rigid() : nothing,
//             }).padding({.left = 8, .right = 8}).onClick([this] { waves = waves + 1; });
//         }
//     };
//
// - Fill components in by name; a field without a default must be given. Models are held by pointer, never by reference.
// - Handlers capture `this` and values, never a local by reference: the body has long returned when they run.
// - Modifiers wrap from the inside out: x.padding(4).background(c) paints under the padding, the other way round does not.
//   A handler covers the frame of all that is written before it.
// - Modifiers are part of a view's identity: pass opacity(on ? 1 : 0.5), do not add and remove .opacity().
//
// Only .cpp files say `using namespace view;`.

#pragma once

#include "platform/drawing/fonts.h"
#include "platform/drawing/shapes.h"
#include "platform/input/input.h"
#include "platform/windows/menu.h"
#include "view/state.h"

#include <QImage>
#include <QPixmap>
#include <QStringList>

#include <concepts>
#include <functional>
#include <limits>
#include <optional>
#include <ranges>
#include <vector>

namespace qorv {
template <class T>
class Task;
}

namespace qorv::view {

using enum Weight;

struct View;
class Node;                                        // what a view says, see node.h
using Views = std::vector<View>;
using Action = std::function<void()>;

// ---------------------------------------------------------------------------------------------------- Small values

enum class Align { Center, Top, Bottom, Left, Right, TopLeft, TopRight, BottomLeft, BottomRight };

struct Edges {
    double left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const Edges&) const = default;
};

struct Extent {                                    // a side without a number is left free
    std::optional<double> width = {}, height = {};
    bool operator==(const Extent&) const = default;
};

struct Limits {
    std::optional<double> minWidth = {}, maxWidth = {}, minHeight = {}, maxHeight = {};
    Align align = Align::Center;                   // of the content in a larger frame
    bool operator==(const Limits&) const = default;
};
inline constexpr double unbounded = std::numeric_limits<double>::infinity();
inline constexpr double natural = -1;              // "as large as you like to be"

// What a parent offers: a number, `unbounded` or `natural` for each side.
struct Proposal {
    double w = natural, h = natural;
    bool operator==(const Proposal&) const = default;
};

struct Gradient {                                  // runs from the upper left corner to the lower right, or straight down
    QColor from, to;
    bool down = false;
    bool operator==(const Gradient&) const = default;
};

// A part of a text with a look of its own; what is left out comes from the text around it.
struct TextRun {
    QString text;
    QColor color = {}, background = {};
    std::optional<Weight> weight = {};
    std::optional<double> size = {};
    bool underline = false, strike = false;
    bool operator==(const TextRun&) const = default;
};
using StyledText = std::vector<TextRun>;

enum class Fit { Inside, Cover, Stretch, Natural };        // how a picture fills its frame; Natural never scales

enum class Transition { None, Fade, Rise };        // Rise comes up from a little below while it fades in

struct Motion {                                    // a spring, or easing out over `seconds`
    bool spring = true;
    double response = 0.3, damping = 0.85;
    double seconds = 0.2;
};

// ---------------------------------------------------------------------------------------------------- What happens

struct Click {
    int count = 1;                                 // 2: the second of a double click, whose first was told as 1
    Mods mods = {};
    QPointF place = {};                            // in the view
};

// A pointer that was pressed in the view and has moved. Every drag ends, with Ended on release and with Cancelled when the
// press was taken away: Escape, another window, the view is gone.
struct Drag {
    enum State { Moved, Ended, Cancelled };
    State state = Moved;
    QPointF start = {}, place = {};                // in the named space of DragOptions, else in the view
    QPointF moved() const { return place - start; }
};
// Called with each Drag. One that answers false refuses: it hears nothing more until the next press.
class DragHandler {
   public:
    template <std::invocable<const Drag&> F>
    DragHandler(F fn) {
        if constexpr (std::convertible_to<std::invoke_result_t<F&, const Drag&>, bool>) {
            run = std::move(fn);
        } else {
            run = [fn = std::move(fn)](const Drag& drag) mutable { return fn(drag), true; };
        }
    }
    std::function<bool(const Drag&)> run;
};
struct DragOptions {
    double least = 5;                              // points of movement before it begins
    Id space = {};                                 // an ancestor's .space(name): places count from there
    bool scrolls = false;                          // the scroll view around the press moves while the pointer is near its edges
};

// Files, or rows of a list, that are held over the view or let go on it.
struct Drop {
    QStringList files;
    QString list = {};                             // set when they are rows of one of our lists
    QPointF place = {};                            // in the view
};
struct DropTarget {
    std::function<bool(const Drop&)> over;         // asked while it moves; false: not here
    std::function<void(const Drop&)> perform;      // on the turn after it was let go
    Action left = {};                              // it went away, or was let go
};
struct DragSource {                                // no paths: nothing is dragged
    QStringList paths;
    QString list = {};                             // the name of the list whose rows these are
    std::vector<QPixmap> icons = {};               // shown at the pointer as a pile
};

namespace detail {
class Value {                                      // of any type that can be compared
   public:
    Value() = default;
    template <std::equality_comparable T>
    explicit Value(T value) : type(&typeid(T)), data(std::make_shared<const T>(std::move(value))), equal(&equalAs<T>) {}
    template <class T>
    const T& as() const { return *static_cast<const T*>(data.get()); }
    bool is(const std::type_info& other) const { return type && *type == other; }
    bool operator==(const Value& other) const { return other.type && is(*other.type) && equal(data.get(), other.data.get()); }

   private:
    template <class T>
    static bool equalAs(const void* a, const void* b) { return *static_cast<const T*>(a) == *static_cast<const T*>(b); }

    const std::type_info* type = nullptr;
    std::shared_ptr<const void> data;
    bool (*equal)(const void*, const void*) = nullptr;
};
}  // namespace detail

template <class T>
struct Marked {                                    // a value told by a view with .mark(value)
    T value;
    QRectF frame;                                  // in the view that listens
    bool operator==(const Marked&) const = default;
};

// ---------------------------------------------------------------------------------------------------- Modifiers

// The base of all components. Every modifier takes a view and gives the view around it.
struct Component {
    // Room
    View padding(this View self, double all);
    View padding(this View self, double horizontal, double vertical);
    View padding(this View self, Edges edges);     // negative ones let the view reach out
    View frame(this View self, Extent size, Align align = Align::Center);
    View limits(this View self, Limits limits);
    View atMost(this View self, Extent size);      // this size, less where there is less room
    View expand(this View self, Align align = Align::Center);      // takes all room it is offered
    View expandWidth(this View self, Align align = Align::Center);
    View expandHeight(this View self, Align align = Align::Center);
    View rigid(this View self, bool width = true, bool height = true);     // always its natural size: never shortened
    View offset(this View self, double x, double y);       // moved; its room stays where it was
    View priority(this View self, double priority);        // served before neighbours with a lower one, such as 0
    View zOrder(this View self, double order);     // above neighbours with a lower one

    // Look
    View background(this View self, const QColor& color, Shape shape = {});
    View background(this View self, View behind, Align align = Align::Center);     // gets the size of the view
    View overlay(this View self, View above, Align align = Align::Center);         // in front of the view, with its size
    View border(this View self, const QColor& color, double width = 1, Shape shape = {});      // inside the frame
    View clip(this View self, Shape shape = {});
    View opacity(this View self, double opacity);
    View shadow(this View self, Shadow shadow);    // of the background's or clip's shape
    View rotated(this View self, double degrees);  // about its centre; its room stays the same
    View hidden(this View self, bool hidden = true);       // keeps size, state and widgets; no pointer, no focus
    View fadeEdge(this View self, Qt::Edges edges, double length);

    // Text inside: set on a text or on any view around it; the innermost wins
    View font(this View self, double size, Weight weight = Regular, Design design = Design::System);
    View font(this View self, const Font& font);
    View color(this View self, const QColor& color);       // of symbols too
    View lines(this View self, int most);          // 0, unless said otherwise: as many as there is height for
    View elide(this View self, Qt::TextElideMode where);   // ElideRight unless said otherwise
    View textAlign(this View self, Align align);   // of several lines: Left, Center, Right
    View strike(this View self, bool on = true, const QColor& color = {});
    View letterSpacing(this View self, double points);
    View upperCase(this View self);
    View selectable(this View self);               // with the pointer, and copied with the usual key

    // Pointer
    View onClick(this View self, Action fn);       // none: not clickable
    View onClick(this View self, std::function<void(Click)> fn);
    View onHover(this View self, Binding<bool> hovering);
    View onHover(this View self, std::function<void(bool)> fn);
    View onPress(this View self, std::function<void(bool)> fn);            // held down there: letting go now would click
    View onDrag(this View self, DragHandler fn, DragOptions options = {});
    View contextMenu(this View self, std::function<Menu()> fn);            // asked at the click; an empty menu does not open
    View contextMenu(this View self, std::function<Menu(QPointF)> fn);     // the place in the view
    View toolTip(this View self, const QString& text);     // shown literally; may have several lines
    View cursor(this View self, Cursor cursor);
    View disabled(this View self, bool disabled, double opacity = 1);      // takes clicks and does nothing with them
    View clickThrough(this View self, bool on = true);
    View dropTarget(this View self, DropTarget target);
    View dragsOut(this View self, std::function<DragSource()> fn);         // asked when the drag begins

    // Life
    View id(this View self, Id id);                // with an id a view keeps its memory wherever it moves among its siblings
    View onAppear(this View self, Action fn);      // placed and visible for the first time
    View onDisappear(this View self, Action fn);
    template <class T, class F>
    View onChange(this View self, const T& value, F fn);   // fn() or fn(old); silent for the first value
    // The first frame and each other one, in the window or a named space.
    View onFrame(this View self, std::function<void(QRectF)> fn, Id space = {});
    View space(this View self, Id name);           // the frames and drags of views inside can be told in this one
    template <class T>
    View mark(this View self, T value);
    template <class T>                             // all marks of this type inside, when any of them changes
    View onMarks(this View self, std::function<void(const std::vector<Marked<T>>&)> fn);
    View task(this View self, Id key, std::function<Task<void>()> fn);     // runs while the view is shown; a new key begins anew
    View onExit(this View self, Action fn);        // Escape that nobody inside has used
    View keepsTab(this View self);                 // Tab goes round inside it, as in a dialog
    View transition(this View self, Transition transition);        // how it comes and goes inside `animate`
    template <class T>
    View provide(this View self, T* object);       // for the Provided<T> fields of all components inside
    // Floats beside the view; a click elsewhere and Escape close it.
    View popover(this View self, Binding<bool> open, std::function<View()> content, Align edge = Align::Bottom);

    // For tests and assistive tools
    View label(this View self, const QString& name);       // instead of the texts inside
    View selected(this View self, bool on);
    View checked(this View self, std::optional<bool> on);  // nothing: partly
    View expanded(this View self, bool on);        // of an arrow that folds; the row around it takes this over, as with ticks
    View list(this View self, const QString& name);        // stands around rows or controls and their keys
    View dialog(this View self, const QString& name);      // stands around controls and their keys

   private:
    static View changeOf(View, detail::Value value, std::function<void(const detail::Value& old)> fn);
    static View markOf(View, detail::Value value);
    static View marksOf(View, const std::type_info& type, std::function<void(const std::vector<Marked<detail::Value>>&)> fn);
    static View provideOf(View, const std::type_info& type, void* object);
};

template <class C>
concept Composed = std::derived_from<C, Component> && !std::same_as<C, View> && requires(C c) {
    { c.body() } -> std::convertible_to<View>;
};

// Eight bytes, cheap to copy; empty by default.
struct View : Component {
    constexpr View() = default;
    explicit View(Node* node);                     // takes part in its ownership
    View(const View& other);
    View(View&& other) noexcept : node(std::exchange(other.node, nullptr)) {}
    View& operator=(View other) noexcept {
        std::swap(node, other.node);
        return *this;
    }
    constexpr ~View() {
        if (node) release();
    }
    template <Composed C>
    View(C component);

    explicit operator bool() const { return node; }
    const Node* what() const { return node; }

   private:
    friend class Node;
    void release();
    Node* node = nullptr;
};

// Takes no room, not even spacing: condition ? Text("…") : nothing
inline constinit const View nothing;

// ---------------------------------------------------------------------------------------------------- Leaves

View Text(const QString& text);
View Text(const StyledText& runs);
View Symbol(const QString& name, double size, Weight weight = Regular);
View Picture(const QImage& image, Fit fit = Fit::Inside);
View Fill(const QColor& color, Shape shape = {});
View Fill(const Gradient& gradient, Shape shape = {});
// Inside the outline.
View Stroke(const QColor& color, double width = 1, Shape shape = {}, const std::vector<double>& dashes = {});
View Gap(double width, double height = 0);
View Spacer(double least = 0);                     // takes the room that its stack has left
View Drawing(std::function<void(QPainter&, QSizeF)> draw);     // with what it reads, drawn again when that changes

// ---------------------------------------------------------------------------------------------------- Containers

struct StackOptions {
    double spacing = 8;                            // between children that are there; may be negative
    Align align = Align::Center;                   // across
};
View HStack(StackOptions options, Views children);
View HStack(Views children);
View VStack(StackOptions options, Views children);
View VStack(Views children);
View ZStack(Align align, Views children);          // one above the other
View ZStack(Views children);

struct GridOptions {
    int columns = 2;
    std::vector<double> widths = {};               // fixed ones; none: equal columns that share the room
    double spacing = 8, lineSpacing = 8;
    Align align = Align::Center;                   // in a cell
};
View Grid(GridOptions options, Views cells);

View Group(Views children);                        // its views belong to the stack around it
template <std::ranges::input_range List, class F>
View ForEach(List&& list, F fn) {                  // fn(element) gives a view; a list whose order changes gives it an .id()
    Views views;
    for (auto&& element : list) views.push_back(fn(element));
    return Group(std::move(views));
}

View FirstThatFits(Qt::Orientation orientation, Views variants);       // the last one when none does
View SizeReader(std::function<View(QSizeF)> content);                  // takes all room offered and says what stands in it

// A layout of one's own: `size` answers an offer, `place` puts the children into the size that came of it.
class Children {
   public:
    virtual ~Children() = default;
    virtual QSizeF size(int index, Proposal offer = {}) = 0;
    virtual void place(int index, QPointF at, Proposal offer = {}) = 0;
    int count = 0;                                 // only those that are there
};
View Layout(std::function<QSizeF(Children&, Proposal)> size, std::function<void(Children&, QSizeF)> place, Views children);

inline constexpr double pointsOfNotch = 60;        // of a mouse wheel: three lines
enum class Bars { Hidden, WhileScrolling, Always };
class ScrollerLink {                               // none, or a Scroller that lives elsewhere
   public:
    ScrollerLink() = default;
    ScrollerLink(const Scroller& scroller) : position(scroller.share()) {}
    std::shared_ptr<ScrollPosition> position;
};
struct ScrollOptions {
    Qt::Orientation orientation = Qt::Vertical;
    bool hugsContent = false;                      // never larger than its content
    double most = unbounded;                       // nor than this, when it hugs it
    Bars bars = Bars::WhileScrolling;
    Edges insets = {};                             // scrolled along with the content
    ScrollerLink scroller = {};
    std::function<void(double offset)> onScroll = {};
    double notch = pointsOfNotch;                  // how far a notch of the wheel moves it
};
View Scroll(View content, ScrollOptions options = {});

// Rows of one height, of which only those in sight exist; the others have no memory.
struct ListOptions {
    int count = 0;
    double height = 24;
    std::function<Id(int)> id = {};                // none: the row's number
    std::function<View(int)> row;                  // what it reads belongs to the list: all rows in sight are built anew
    Edges margin = {};                             // scrolled along with the rows
    ScrollerLink scroller = {};
    std::function<void(double offset)> onScroll = {};
    Bars bars = Bars::WhileScrolling;
    std::function<double(int)> heightOf = {};      // for rows of several heights, instead of `height`
};
View List(ListOptions options);

// ---------------------------------------------------------------------------------------------------- Real widgets

// A widget of Qt in the midst of painted views: made once, told of every build, sized and hidden with its surroundings.
// It covers what is painted beneath it; what must lie above it goes into `Floating`.
template <std::derived_from<QWidget> W>
View Hosted(std::function<W*()> make, std::function<void(W&)> update = {}, std::function<QSizeF(W&)> naturalSize = {});

// Painted above all real widgets that come before it. Takes the pointer in its whole frame, so keep it tight.
View Floating(View view);

// ---------------------------------------------------------------------------------------------------- Motion

// What the writes inside `change` move is shown moving. `done` comes when it stands still, also if the window is hidden.
void animate(const Motion& motion, const std::function<void()>& change, Action done = {});
void animate(const std::function<void()>& change);

}  // namespace qorv::view

#include "view/glue.h"                             // the templates declared above

namespace qorv {
using view::Action;
using view::Component;
using view::StyledText;
using view::View;
using view::Views;
}  // namespace qorv
