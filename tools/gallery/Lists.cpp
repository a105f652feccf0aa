/*
 * Tries the keyboard list with ten thousand made-up rows, headings among them, and with all its
 * hooks in use: keys, clicks, menu, dragging and dropping. body() makes the rows, and the list
 * shares the states for the selected row and the selected set. The handlers only write a sentence
 * to said, which is shown below the list; no file is opened or moved.
 */
#include "Gallery.h"

#include "themes/ChromeColors.h"
#include "ui/controls/FileIcon.h"
#include "ui/controls/KeyboardList.h"
#include "ui/controls/StatBadge.h"

namespace qorv::gallery {

using namespace view;

namespace {

// The id is at once the key for selection, the text shown and the path that is dragged, so it must
// differ from row to row.
struct File {
    QString id;
    bool heading = false;
};

struct Files : Component {
    // These ids have to match rows made in body(): 5 % 5 = 0 gives "cpp" and 6 % 5 = 1 gives
    // "json". The selected row is also part of the set below.
    State<std::optional<QString>> selected = std::optional(QString("/tmp/file 5.cpp"));
    State<QSet<QString>> all = QSet<QString>{"/tmp/file 5.cpp", "/tmp/file 6.json"};
    State<FocusToken> focusToken = FocusToken::next();
    State<QString> said = QString("Nothing has happened yet.");

    View body() {
        QList<File> rows;
        static const char* const endings[] = {"cpp", "json", "md", "swift", "png"};
        for (int i = 0; i < 10'000; i++) {
            // A heading takes the place of each hundredth file, beginning with the first row. That
            // makes 100 headings and 9,900 files, and there is no file 0 or file 100.
            if (i % 100 == 0) rows += File{QString("From %1").arg(i), true};
            else rows += File{QString("/tmp/file %1.%2").arg(i).arg(endings[i % 5])};
        }
        auto& c = chrome();
        KeyboardList<File> list{
            .rows = rows,
            .selection = selected,
            .multiSelection = all,
            .focusToken = focusToken,
            .name = "files",
            .onKey = [this](const InputEvent& event, const File* row) {
                // The row can be null, so it is tested before its id is read. False leaves the key
                // to the list, which needs the arrows and the like for itself.
                if (event.key != Key::Return || !row) return false;
                said = "Return on " + row->id;
                return true;
            },
            .onClick = [this](const File& file) { said = "Click on " + file.id; },
            .onDoubleClick = [this](const File& file) { said = "Double click on " + file.id; },
            .canSelect = [](const File& file) { return !file.heading; },
            .menu = [this](const File& file) {
                // The id is copied into the action, since the row is only a reference and the menu
                // item runs later.
                return Menu{{.title = "Open " + file.id, .run = [this, id = file.id] { said = "Open " + id; }}};
            },
            .dragURLs = [](const File& file) { return QStringList{file.id}; },
            .drop = ListDrop<File>{
                .outline = [](const File& file, const QStringList&) {
                    // A heading gives no outline and so is no place to drop on; a file is outlined
                    // alone, by its own id.
                    return file.heading ? std::nullopt : std::optional(file.id);
                },
                .perform = [this](const File& file, const QStringList& paths) {
                    said = paths.join(", ") + " dropped on " + file.id;
                },
            },
            .content = [](const File& file, bool, bool) -> View {
                // The function captures nothing from body() and so asks for the colours itself.
                auto& c = chrome();
                if (file.heading) return Text(file.id).font(pt(11), Semibold).color(c.textTertiary).padding(14, 0);
                // When space is short, the path gives way in its middle while the rigid badge
                // keeps its width. The badge's first number is just the length of the id, 15 for
                // "/tmp/file 5.cpp", so that it varies between rows.
                return HStack({.spacing = 6}, {
                    FileIcon(file.id, 12),
                    Text(file.id).font(pt(12.5)).color(c.textPrimary).lines(1).elide(Qt::ElideMiddle),
                    Spacer(4),
                    StatBadge(int(file.id.size()), 2, 10.5).rigid(),
                }).padding(14, 0);
            },
        };
        return VStack({.align = Align::Left}, {
            Text("10,000 rows. Arrows, Page Up and Down, Home, End; Shift extends, Ctrl+click adds; "
                 "right click; drag rows onto others or out.")
                .font(pt(11.5)).color(c.textSecondary),
            list.frame({420, 480}).background(c.panel).border(c.border),
            Text(*said).font(pt(12)).color(c.textSecondary),
        });
    }
};

}  // namespace

std::vector<Page> lists() { return {{"list", "Keyboard List", [] { return Files{}; }}}; }

}  // namespace qorv::gallery
