// Mouse, wheel and keys as plain values, seen once each and before any view.

#pragma once

#include "platform/input/keys.h"
#include "platform/tasks/observe.h"

#include <QPointF>

#include <functional>
#include <memory>

class QWidget;

namespace qorv {

class Window;

enum class Phase { None, Began, Changed, Ended };  // None: the device does not tell; everything must work without

struct InputEvent {
    enum Type : unsigned {
        MouseDown = 1, MouseUp = 2, MouseMove = 4, MouseDrag = 8, Wheel = 16,
        KeyDown = 32, KeyUp = 64, Modifiers = 128, Pinch = 256,
    };
    Type type = MouseMove;
    Window* window = nullptr;
    QPointF pos = {};                              // in the window
    Qt::MouseButton button = Qt::NoButton;
    Key key = Key::None;
    QString text = {}, base = {};                  // what it types; what it gives without modifiers, lower case
    Mods mods = {};                                // for Modifiers: those held now
    bool repeat = false;                           // a held key; confirmations ignore these
    int clicks = 0;                                // 1, 2, 3 …
    QPointF wheel = {};                            // points when `precise`, else notches; one axis only
    bool precise = false;
    Phase phase = Phase::None;
    bool momentum = false;
    double pinch = 0;                              // change of scale: 0.1 is a tenth larger
    double time = 0;                               // seconds()
};

// Sees every event of its types (`InputEvent::KeyDown | InputEvent::MouseDown`), of all windows, before any view, and
// swallows it by answering true. The newest is asked first; it lives as long as its object.
class EventMonitor {
   public:
    EventMonitor(unsigned types, std::function<bool(const InputEvent&)> swallow);
    ~EventMonitor();
    EventMonitor(const EventMonitor&) = delete;
    EventMonitor& operator=(const EventMonitor&) = delete;

   private:
    int id;
};

// Told before a press, a release or a key reaches anybody, monitors included. After a moment in which the program was busy many
// come at once, and what the first has taken away must have gone before the second.
Signal<>& beforeInput();

// For a press that takes the pointer, as a drag does. `ended` is called once, however that ends: released, or (false) by
// Escape, a lost grab or a window that leaves the front. Dropping it ends the watch silently.
class HeldPress {
   public:
    explicit HeldPress(std::function<void(bool released)> ended);

   private:
    struct Inside;
    std::shared_ptr<Inside> inside;
};

// The one being handled, else none: ask here for a click's modifiers and count, never for the keyboard's state afterwards.
const InputEvent* currentEvent();

// Where the pointer was last seen, and over which window. On Wayland nothing else is reliable.
struct PointerPlace {
    Window* window = nullptr;                      // none before the first event, and when it is gone
    QPointF pos;
    bool isIdle = false;                           // its user has gone on with the keyboard
};
PointerPlace lastPointerPlace();

bool isComposing();                                // an input method has an open composition: all keys are its own
bool hasComposed();                                // it had one since the keyboard came to the view that has it

enum class Cursor { Arrow, Text, Hand, ResizeColumn, ResizeRow, Forbidden };
void setCursor(QWidget* view, Cursor);

}  // namespace qorv
