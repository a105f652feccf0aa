/*
 * Tries out the pointer and the keyboard: clicks, hovering, menus, popovers, cursors, dragging,
 * typed keys and dropped files. Many of the handlers end in say(), which replaces the one line of
 * text at the bottom of the page, so that line tells what arrived last. The others write to states
 * of their own, which body() reads to choose labels, borders and the place of the ball.
 */
#include "Gallery.h"

#include "themes/ChromeColors.h"
#include "view/focus.h"

namespace qorv::gallery {

using namespace view;

namespace {

// Says in its last line what has happened.
struct Gestures : Component {
    State<QString> said = QString("Nothing has happened yet.");
    State<bool> hovering = false, open = false, keyboard = false;
    // place is where the ball is drawn now; held is where it stood before the running drag, and
    // stays unchanged while the drag moves.
    State<QPointF> place = QPointF(0, 0), held = QPointF(0, 0);
    ListFocus focus = {};

    void say(const QString& text) { said = text; }

    View target(const QString& text) {
        return Text(text).font(pt(12)).color(chrome().textPrimary).padding(14, 8).background(chrome().chip, 7);
    }

    View body() {
        auto& c = chrome();
        View first = HStack({
            target("Click").onClick([this](Click click) {
                say(QString("Click %1 at %2, %3").arg(click.count).arg(click.place.x()).arg(click.place.y()));
            }),
            target(hovering ? "Hovered" : "Hover").onHover(hovering),
            target("Tooltip").toolTip("With <b>literal</b> text\nand two lines"),
            target("Menu").contextMenu([this] {
                return Menu{{.title = "One", .run = [this] { say("One"); }, .checked = true}, MenuItem::separator(),
                            {.title = "Delete", .run = [this] { say("Delete"); }, .destructive = true},
                            {.title = "More", .items = {{.title = "Inner", .run = [this] { say("Inner"); }}}}};
            }),
            target("Popover").onClick([this] { open = !open; })
                .popover(open, [this] {
                    return target("Esc or a click elsewhere closes it").padding(10).background(chrome().elevated, 10);
                }),
        });
        View second = HStack({
            target("Text").cursor(Cursor::Text), target("Hand").cursor(Cursor::Hand),
            target("Column").cursor(Cursor::ResizeColumn), target("Row").cursor(Cursor::ResizeRow),
            target("Forbidden").cursor(Cursor::Forbidden),
        });
        // The drag is measured in the space called "field", which is the frame around the ball and
        // stays put. Measured against the ball itself, the ground would shift with each move. The
        // name must match the one given to that frame below.
        View ball = Fill(c.accent, Shape::Ellipse).frame({30, 30}).offset(place->x(), place->y())
            .onDrag([this](const Drag& drag) {
                // Each move counts from the start of the drag, so it is added to held and not to
                // place. With held at 0, 0, moves of 30, 10 and then 50, 20 put the ball at 50,
                // 20. Any other state stores that as held, and a next drag by 5, 0 leads to 55,
                // 20.
                if (drag.state == Drag::Moved) place = *held + drag.moved();
                else held = *place;
            }, {.space = "field"});
        // A click asks for the focus, and only the catcher's report of the change sets keyboard.
        // Label and border therefore show the focus as it really is, also when it is lost in some
        // other way.
        View keys = target(keyboard ? "Type a key" : "Click to type").border(keyboard ? c.accent : QColor(Qt::transparent), 2, 7)
            .onClick([this] { focus.take(); })
            .background(KeyCatcher{
                .focus = focus,
                .name = "keys",
                .onKey = [this](const InputEvent& event) {
                    auto chord = chordOf(event);
                    // Returning false says that the key was not used here. Tab is passed on this
                    // way so that it can still move the focus, and so is an event that makes no
                    // chord, which leaves nothing to show.
                    if (!chord || event.key == Key::Tab) return false;
                    say(shownKeys(*chord));
                    return true;
                },
                .onFocusChange = [this](bool has) { keyboard = has; },
            });
        // The text with the latest message stands last, below the samples that write to it.
        return samples({
            sample("onClick, onHover, toolTip, contextMenu, popover", first),
            sample("cursor", second),
            sample("onDrag, in a named space", ZStack(Align::TopLeft, {Fill(c.chip, 8), ball}).frame({400, 120}).space("field")),
            sample("KeyCatcher", keys),
            sample("dropTarget, dragsOut", HStack({
                target("Drop files here").dropTarget({.over = [](const Drop&) { return true; },
                                                      .perform = [this](const Drop& drop) { say(drop.files.join(", ")); }}),
                target("Drag me out").dragsOut([] { return DragSource{.paths = {"/etc/hostname"}}; }),
            })),
            Text(*said).font(pt(12)).color(c.textSecondary),
        });
    }
};

}  // namespace

std::vector<Page> gestures() { return {{"gestures", "Pointer and Keys", [] { return Gestures{}; }}}; }

}  // namespace qorv::gallery
