// What a person sees of a window and of all that lies above it: menus, panels, tips. Places count from the window's upper
// left corner. Whatever is not there yet is thrown as `NotYet`, for the caller to try again.

#pragma once

#include <QImage>
#include <QPointer>
#include <QRectF>
#include <QString>
#include <QStringList>
#include <QWidget>

#include <vector>

class QAction;
class QMenu;

namespace qorv {
class Window;
}

namespace qorv::drive {

struct NotYet {
    QString reason;
};

// A visible text or accessible name.
struct Seen {
    QRectF frame;                                  // the part that can be seen
    QString role = "text";
    QStringList state = {};
    QString text;
    QPointer<QWidget> widget = {};                 // a real one that can take the keyboard
    bool behind = false;                           // of something that takes the pointer there
};

// "Commit", the second "Commit" or a point.
struct Target {
    QString text;
    int index = 0;
    std::optional<QPointF> point = {};
};

class Screen {
   public:
    explicit Screen(Window& window) : window(window) {}

    std::vector<Seen> texts() const;               // in reading order, what lies above after what lies below
    Seen find(const Target&) const;                // what the pointer can reach is found first
    Seen field(const QString& name) const;
    QImage picture() const;

    struct Place {
        QWidget* widget;                           // a top-level one, the front-most there
        QPointF at;                                // in it
        bool operator==(const Place&) const = default;
    };
    Place placeOf(const Target&) const;

   private:
    std::vector<QWidget*> layers() const;          // the window first
    QPointF offset(const QWidget& layer) const;

    Window& window;
};

QMenu& openMenu();                                 // the last one that opened
QString titleOf(const QAction&);                   // without mnemonic and keys
QStringList itemsOf(const QMenu&);                 // "Sort > By Name", with what a person sees of their state

}  // namespace qorv::drive
