/*
 * Builds one row of the quick-open list. QuickOpenRow visits the item with a Row, and the overload
 * for the kind it holds returns the views from left to right, which an HStack then lays out. Each
 * overload starts with an icon and a title and has a Spacer that pushes what follows it to the
 * right end. Match positions come with the item, and the overloads for files, refs and stashes
 * turn them into coloured runs through highlightMatches.
 */
#include "platform/files/paths.h"
#include "platform/text/dates.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "store/AppStore.h"
#include "store/ProjectNames.h"
#include "themes/ChromeColors.h"
#include "ui/controls/ChangeMark.h"
#include "ui/controls/FileIcon.h"
#include "ui/controls/HighlightMatches.h"
#include "ui/controls/KeyCaps.h"
#include "ui/popups/QuickOpenView.h"

namespace qorv {

using namespace view;

namespace {

constexpr double gap = 6;                          // at least, before what stands at the right end

View icon(const QString& symbol, const QColor& color) { return Symbol(symbol, pt(12)).color(color).frame({.width = len(18)}); }
View title(const StyledText& text) { return Text(text).font(pt(13)).lines(1); }
View lesser(const QString& text, double size) { return Text(text).font(pt(size)).color(chrome().textTertiary).lines(1); }

View age(const QDateTime& date) {
    // The age is reckoned against the clock at the moment the row is built.
    return lesser(relativeDateText(date, QDateTime::currentDateTimeUtc(), usesChinese()), 11).rigid();
}

// Positions count in the name as it is on disk, so it is marked before it is made readable.
StyledText readable(StyledText runs) {
    // Each run is converted by itself, so a run keeps its colour even if its readable text has
    // another length than the name on disk.
    for (auto& run : runs) run.text = shownPath(run.text);
    return runs;
}

// What a kind of item shows, from left to right.
struct Row {
    const AppStore& store;

    // The folder loses its left end first when space is short, so the folders nearest to the file
    // stay visible.
    Views operator()(const QuickOpenModel::File& file) const {
        auto& c = chrome();
        const QString name = lastName(file.path), folder = parentPath(file.path);
        // Positions count through the whole path in UTF-8 units, so the name needs its own start:
        // in "src/main.cpp" that is 12 - 8 = 4. Lengths of QString would be off after a non-ASCII
        // folder. The folder starts the path and so passes 0.
        const int nameAt = int(utf8Length(file.path) - utf8Length(name));
        const QColor color = file.kind ? changeColor(*file.kind) : c.textPrimary;
        // Null for a file of the selected project, so only files of other projects carry a project
        // name.
        const auto* project = file.projectID == *store.selectedProjectID ? nullptr : store.project(file.projectID);
        return {
            FileIcon(file.path, 13),
            title(readable(highlightMatches(name, file.positions, nameAt, color, 13))).priority(1),
            folder.isEmpty() ? nothing
                             : Text(readable(highlightMatches(folder, file.positions, 0, c.textTertiary, 11.5)))
                                   .font(pt(11.5)).lines(1).elide(Qt::ElideLeft),
            Spacer(gap),
            project ? lesser(shownName(*project, store), 10.5) : nothing,
            file.kind ? ChangeMark(*file.kind).rigid() : nothing,
        };
    }
    // isOn may be empty, for a command without a state, so it is tested before it is called. A
    // shortcutLabel wins over the text made from key and modifiers.
    Views operator()(const AppCommand& command) const {
        auto& c = chrome();
        return {
            icon(command.symbol, c.textSecondary),
            title({{.text = command.title, .color = c.textPrimary}}),
            Spacer(gap),
            command.isOn && command.isOn() ? Symbol("checkmark", pt(11), Semibold).color(c.accent).label(say("on", "已开启"))
                                           : nothing,
            KeyCaps(command.shortcutLabel.value_or(formatShortcut(command.key, command.modifiers)), 11),
        };
    }
    Views operator()(const QuickOpenModel::Ref& shown) const {
        auto& c = chrome();
        const auto& ref = shown.ref;
        // Whatever is neither a tag nor a remote gets the branch symbol, and so would a kind added
        // later.
        const char* symbol = ref.kind == GitRef::Kind::tag      ? "tag"
                             : ref.kind == GitRef::Kind::remote ? "cloud"
                                                                : "arrow.triangle.branch";
        return {
            icon(symbol, c.textSecondary),
            title(highlightMatches(ref.shortName, shown.positions, 0, c.textPrimary, 13)).elide(Qt::ElideMiddle),
            ref.isHead ? Text(say("current", "当前")).font(pt(10.5), Semibold).color(c.added).rigid() : nothing,
            Spacer(gap),
            age(ref.date),
        };
    }
    Views operator()(const QuickOpenModel::Revision& revision) const {
        const QString text = fill(say("Compare with commit “%1”", "与提交“%1”比较"), revision.text);
        return {icon("number", chrome().textSecondary), title({{.text = text, .color = chrome().textPrimary}}), Spacer(gap)};
    }
    Views operator()(const QuickOpenModel::Stash& stash) const {
        auto& c = chrome();
        const auto& entry = stash.entry;
        // Joined below, so the separator appears only between two details, as in "on main · with
        // new files", and a stash with neither gives an empty text.
        QStringList details;
        if (const auto branch = entry.branch()) details.append(fill(say("on %1", "在 %1"), *branch));
        if (entry.untracked) details.append(say("with new files", "含新文件"));
        return {
            icon("tray.full", c.textSecondary),
            title(highlightMatches(entry.shortMessage(), stash.positions, 0, c.textPrimary, 13)).priority(1),
            lesser(details.join(" · "), 11.5),
            Spacer(gap),
            age(entry.date),
        };
    }
    Views operator()(const QuickOpenModel::LocalChanges& changes) const {
        const QString files = counted(changes.count, say("1 file", "1 个文件"), say("%1 files", "%1 个文件"));
        return {
            icon("tray.and.arrow.down", chrome().accent),
            title({{.text = say("Stash Local Changes…", "贮藏本地改动…"), .color = chrome().textPrimary}}),
            lesser(files, 11.5),
            Spacer(gap),
        };
    }
};

}  // namespace

View QuickOpenRow(const QuickOpenModel::Item& item, const AppStore& store) {
    // The Row keeps only a reference to the store and lives just for this call. A new kind of item
    // needs an overload in Row, else this does not compile.
    return HStack({.spacing = 9}, std::visit(Row{store}, item));
}

}  // namespace qorv
