/*
 * Reads and writes the clipboard, and the separate selection of X11 as text. What reads the
 * clipboard goes through `contents`, so a fake that is set takes the place of the desktop's. The
 * selection functions talk to Qt directly. Pasted text loses its null characters on both ways.
 */
#include "platform/input/clipboard.h"

#include "platform/input/drag.h"
#include "platform/testing/fakes.h"

#include <QBuffer>
#include <QClipboard>
#include <QGuiApplication>
#include <QImage>
#include <QMimeData>

namespace qorv {

namespace {

// May be null, so callers check it first. The clipboard owns the object: don't delete it or keep
// the pointer.
const QMimeData* contents() {
    if (auto& fake = fakes().clipboard) return fake.get();
    return QGuiApplication::clipboard()->mimeData();
}

// Some programs end their text with a null character. A file that has one is binary to Git.
QString cleaned(QString text) { return text.remove(QChar::Null); }

}  // namespace

void copyText(const QString& text) {
    auto data = std::make_unique<QMimeData>();
    data->setText(text);
    if (fakes().clipboard) {
        fakes().clipboard = std::move(data);
    } else {
        // Qt's clipboard takes ownership, hence `release`.
        QGuiApplication::clipboard()->setMimeData(data.release());
    }
}

std::optional<QString> pastedText() { return hasText() ? std::optional(cleaned(contents()->text())) : std::nullopt; }

// QMimeData::hasText is also true for lists of files.
bool hasText() { return contents() && contents()->hasFormat(QStringLiteral("text/plain")); }

QStringList pastedFiles() { return contents() ? droppedFiles(contents()) : QStringList(); }

void copySelection(const QString& text) {
    auto* clipboard = QGuiApplication::clipboard();
    // An empty text leaves the old selection in place.
    if (clipboard->supportsSelection() && !text.isEmpty()) clipboard->setText(text, QClipboard::Selection);
}

std::optional<QString> pastedSelection() {
    auto* clipboard = QGuiApplication::clipboard();
    const QString text = clipboard->supportsSelection() ? cleaned(clipboard->text(QClipboard::Selection)) : QString();
    return text.isEmpty() ? std::nullopt : std::optional(text);
}

bool hasImage() { return contents() && contents()->hasImage(); }

std::optional<QByteArray> pastedImage() {
    if (!hasImage()) return {};
    auto image = qvariant_cast<QImage>(contents()->imageData());
    QByteArray png;
    QBuffer buffer(&png);
    // Data that doesn't convert to a `QImage` gives a null one here.
    if (image.isNull() || !image.save(&buffer, "PNG")) return {};
    return png;
}

}  // namespace qorv
