// Files dragged out of and into our windows, and rows dragged within a list.

#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <functional>
#include <optional>
#include <vector>

class QDropEvent;
class QMimeData;
class QPixmap;
class QWidget;

namespace qorv {

// After 5 points of movement. Other programs may only copy, so that no file manager moves files out of a repository. Paths that
// do not exist are left out. `listName` may be empty. `ended` is called when it is over, on every path.
// A nested event loop runs meanwhile: the caller may be gone when it returns.
void beginFileDrag(QWidget* view, const QStringList& paths, const QString& listName, const std::vector<QPixmap>& icons,
                   std::function<void()> ended);

// The rows on their way, one record for the process. It stands from before the drag starts until after its drop was handled.
// A list takes only drags of its own name, and the paths from here, not from the drop.
struct RowDrag {
    QString list;
    QStringList paths;
    static const std::optional<RowDrag>& active();
};

// Accepts what is dragged here as a copy: a file manager would delete what was "moved".
void takeCopy(QDropEvent&);

// Local files, byte for byte. Act on the next turn, with the whole list.
QStringList droppedFiles(const QMimeData*);
QStringList filesOfUriList(QByteArrayView);        // text/uri-list also carries web addresses; those are left out
QByteArray uriListOf(const QStringList& paths);
QStringList fileAddresses(const QStringList& paths);   // "file:///…"

}  // namespace qorv
