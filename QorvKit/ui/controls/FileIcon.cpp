/*
 * Finds a symbol and a colour for a path by its extension, in a table that is built once at the
 * first use. `FileIcon` draws them as a view from the path alone, while `fileIconImage` first asks
 * whether the path is a folder and then makes a pixmap.
 */
#include "ui/controls/FileIcon.h"

#include "platform/drawing/symbols.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/briefly.h"

#include <QHash>

namespace qorv {

using namespace view;

namespace {

struct Kind {
    QString symbol;
    QColor color;
};

// The reference points into static data that is not changed after it is built, so callers may keep
// it.
const Kind& kindOf(const QString& path) {
    static const Kind other{"doc.fill", 0x8C93A1};
    static const QHash<QString, Kind> kinds = [] {
        struct Row {
            const char *extensions, *symbol;
            QRgb color;
        };
        constexpr Row rows[] = {
            {"kt kts", "k.square.fill", 0x8B6CF6},
            {"java", "j.square.fill", 0xE8833A},
            {"swift", "swift", 0xF05138},
            {"xml", "chevron.left.forwardslash.chevron.right", 0xE0914A},
            {"html", "chevron.left.forwardslash.chevron.right", 0xE0714A},
            {"json", "curlybraces", 0xD9A520},
            {"yaml yml", "list.bullet.indent", 0xC9566B},
            {"gradle", "gearshape.fill", 0x3BA99C},
            {"properties toml", "gearshape.fill", 0x8C93A1},
            {"md", "text.alignleft", 0x4C9FE8},
            {"txt", "text.alignleft", 0x8C93A1},
            {"js jsx", "j.square.fill", 0xE2C12E},
            {"ts tsx", "t.square.fill", 0x3D8FD9},
            {"py", "p.square.fill", 0x4B8BBE},
            {"go", "g.square.fill", 0x2AB3CF},
            {"rs", "r.square.fill", 0xD9773A},
            {"c cpp cc", "c.square.fill", 0x5A8FD6},
            {"h", "h.square.fill", 0x8D6FD1},
            {"m mm", "m.square.fill", 0x5A8FD6},
            {"dart", "d.square.fill", 0x2CB7F6},
            {"sh", "terminal.fill", 0x6FBF73},
            {"css", "number", 0x4C9FE8},
            {"scss", "number", 0xCF649A},
            {"sql", "cylinder.split.1x2.fill", 0xD9A520},
            {"png jpg jpeg webp gif", "photo.fill", 0xB46BD6},
            {"svg", "photo.fill", 0xE0914A},
            {"pdf", "doc.richtext.fill", 0xE5534B},
            {"lock", "lock.fill", 0x8C93A1},
            {"proto", "p.square.fill", 0x3BA99C},
            {"rb", "r.square.fill", 0xCC342D},
            {"php", "p.square.fill", 0x7377AD},
        };
        QHash<QString, Kind> table;
        for (auto& row : rows) {
            // One row fills several keys: "kt kts" becomes `kt` and `kts` with the same kind. A
            // name listed twice would take the later row.
            for (auto& name : QString(row.extensions).split(' ')) table[name] = {row.symbol, row.color};
        }
        return table;
    }();
    // `PNG` is looked up as `png`, so the names in the rows have to be written in lower case.
    auto found = kinds.constFind(extension(path).toLower());
    return found == kinds.cend() ? other : *found;
}

}  // namespace

View FileIcon(const QString& path, double size) {
    auto& kind = kindOf(path);
    // The frame depends on the size alone, 17 by 16 for size 12, so that wide and narrow symbols
    // take the same room.
    return Symbol(kind.symbol, pt(size)).color(kind.color).frame({len(size + 5), len(size + 4)});
}

QPixmap fileIconImage(const QString& path, double size) {
    static const Kind folder{"folder.fill", 0x7C9CCB};
    // No answer from `briefly` and no info about the path come to the same here: the extension
    // decides.
    const auto info = briefly([path] { return files::info(path); }).value_or(std::nullopt);
    // A folder called `site.js` gets the folder symbol, not that of a script.
    auto& kind = info && info->kind == files::Kind::Folder ? folder : kindOf(path);
    return QPixmap::fromImage(symbolImage(kind.symbol, size, Weight::Regular, kind.color, 2));
}

}  // namespace qorv
