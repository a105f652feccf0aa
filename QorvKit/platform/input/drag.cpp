/*
 * Turns paths into a `text/uri-list` and back, and runs drags of files out of a view.
 * `beginFileDrag` notes the dragged rows in `running`, lets Qt carry the list, and has the note
 * cleared once the drag is over. A list that comes in, by drop or from the clipboard, goes through
 * `filesOfUriList`, which leaves out what isn't a local file.
 */
#include "platform/input/drag.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/mainthread.h"
#include "platform/testing/fakes.h"
#include "platform/text/text.h"

#include <QDrag>
#include <QDropEvent>
#include <QMimeData>
#include <QPainter>
#include <QPointer>
#include <QSysInfo>
#include <QWidget>

namespace qorv {

namespace {

std::optional<RowDrag> running;

// The icons as a pile, the first one on top.
QPixmap pile(const std::vector<QPixmap>& icons) {
    constexpr int most = 5, step = 4;
    if (icons.empty()) return {};
    int count = std::min<int>(most, icons.size());
    double ratio = icons[0].devicePixelRatio();
    // Each icon behind the first adds 4 points: three icons of 16 points make 24, which is 48
    // pixels at ratio 2.
    QPixmap picture((icons[0].deviceIndependentSize() + QSizeF(1, 1) * step * (count - 1)).toSize() * ratio);
    picture.setDevicePixelRatio(ratio);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    for (int i = count - 1; i >= 0; i--) painter.drawPixmap(QPointF(i * step, i * step), icons[i]);
    return picture;
}

}  // namespace

const std::optional<RowDrag>& RowDrag::active() { return running; }

void beginFileDrag(QWidget* view, const QStringList& paths, const QString& listName, const std::vector<QPixmap>& icons,
                   std::function<void()> ended) {
    QStringList existing;
    for (auto& path : paths) {
        if (files::info(path)) existing += path;
    }
    auto* drag = new QDrag(view);                  // Qt deletes it after `exec`
    auto* data = new QMimeData;
    data->setData(QStringLiteral("text/uri-list"), uriListOf(existing));
    drag->setMimeData(data);
    drag->setPixmap(pile(icons));
    // The record keeps all `paths`, also those that `existing` leaves out. It must stand before
    // `exec`, whose loop delivers drops on our own lists.
    running = RowDrag{listName, paths};
    if (auto carry = fakes().dragOut) {
        carry(data);
        // The drag owns `data`, so `carry` must not keep the pointer.
        delete drag;
    } else {
        drag->exec(Qt::CopyAction);
    }
    onMain([] { running.reset(); });               // a drop that is handled on the next turn still asks for the record
    if (ended) ended();
}

void takeCopy(QDropEvent& event) {
    event.setDropAction(Qt::CopyAction);
    event.accept();
}

QStringList droppedFiles(const QMimeData* data) { return filesOfUriList(data->data(QStringLiteral("text/uri-list"))); }

QStringList filesOfUriList(QByteArrayView list) {
    QStringList paths;
    for (QByteArrayView line : byteLines(list)) {
        QByteArray address = line.toByteArray().trimmed();
        if (!address.toLower().startsWith("file:")) continue;        // a comment, or an address on the web
        address = address.mid(5);
        if (address.startsWith("//")) {
            // In "//localhost/tmp/a" the host is "localhost" and "/tmp/a" is kept; "///tmp/a" has
            // an empty host. Another machine's path would name a wrong file here.
            qsizetype path = address.indexOf('/', 2);
            QByteArray host = path < 0 ? QByteArray() : address.mid(2, path - 2).toLower();
            if (path < 0 || !(host.isEmpty() || host == "localhost" || host == QSysInfo::machineHostName().toLower().toUtf8()))
                continue;
            address = address.mid(path);
        }
        auto bytes = percentDecode(QString::fromLatin1(address));
        // Checked after decoding, since "%00" becomes a null character only then and would cut the
        // path short in system calls.
        if (bytes && bytes->startsWith('/') && !bytes->contains('\0')) paths += pathFromBytes(*bytes);
    }
    return paths;
}

QByteArray uriListOf(const QStringList& paths) {
    QByteArray list;
    for (auto& address : fileAddresses(paths)) list += address.toLatin1() + "\r\n";
    return list;
}

QStringList fileAddresses(const QStringList& paths) {
    QStringList addresses;
    for (auto& path : paths) addresses += "file://" + percentEncode(pathToBytes(path), "/-._~");
    return addresses;
}

}  // namespace qorv
