/*
 * Builds the strip above the viewer: what is shown on the left, its buttons on the right, and the
 * layout switches at the end when the viewer is the window's top trailing region. body() builds
 * the same row for several values of Room and takes the first that fits, so the helpers leave out
 * more the less room they are given. Room is compared by order as well as by equality, so its
 * values must stay sorted from ample to tight. State comes from the store's viewer and settings,
 * and the buttons act on these or run commands.
 */
#include "ui/viewer/ViewerHeader.h"

#include "model/BlameColumn.h"
#include "model/Find.h"
#include "model/MarkdownPanes.h"
#include "model/Project.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/input/keys.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "platform/windows/window.h"
#include "settings/ViewerSettings.h"
#include "settings/WindowLayout.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"
#include "store/ProjectNames.h"
#include "store/Regions.h"
#include "themes/ChromeColors.h"
#include "ui/controls/CommandButton.h"
#include "ui/controls/FileIcon.h"
#include "ui/controls/IconButton.h"
#include "ui/controls/PathLabel.h"
#include "ui/controls/Spinner.h"
#include "ui/controls/StatBadge.h"
#include "ui/regions/LayoutSwitches.h"
#include "ui/regions/WindowDragArea.h"

namespace qorv {

using namespace view;

namespace {

View separator() { return Fill(chrome().border).frame({1, 14}); }

// The reason stays available as tooltip and label when only the lock is drawn.
View readOnlyBadge(const QString& reason, bool inWords) {
    const QColor ink = chrome().textTertiary;
    return HStack({.spacing = 3}, {Symbol("lock.fill", pt(9)), inWords ? Text(reason).font(pt(10.5)).lines(1) : nothing})
        .color(ink).padding(6, 2).background(faded(ink, 0.12), Shape::Capsule).rigid().toolTip(reason).label(reason);
}

// Shows that the viewer has the keyboard, as the line over a terminal does. Pictures, and texts that are only read, have no caret
// that would tell it.
struct KeyboardMark : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};
    State<bool> isHere = false;
    view::Own<Listening> keyboard = {};

    View body() {
        const bool isSeen = isHere && project->hasLoaded;          // a start may lead on to a list that is still being read
        return Fill(isSeen ? chrome().accent : QColor(Qt::transparent)).frame({.height = 1.5}).clickThrough().onAppear([this] {
            // The widget passed in is ignored and the viewer is asked instead, so the same
            // function also serves for the first look, before focus has changed at all.
            const auto look = [this](QWidget*) { isHere = store->viewer->isKeyboardInViewer(); };
            look(nullptr);
            if (store->window) *keyboard = store->window->focusChanged.listen(look);
        });
    }
};

// The focused index counts from 0: with 2 focused among 5 the text is "3 of 5 differences". With
// nothing focused, or a single difference, only the number is told.
QString differences(int count, std::optional<int> focused) {
    if (focused && count > 1) return fill(say("%1 of %2 differences", "第 %1 / %2 处差异"), *focused + 1, count);
    return counted(count, say("1 difference", "1 处差异"), say("%1 differences", "%1 处差异"));
}

}  // namespace

View ViewerHeader::body() {
    constexpr auto region = WindowLayout::Region::viewer;
    bool carriesSwitches = Regions::isTopTrailingRegion(*store, region);
    constexpr double ring = 4;                     // around the button that has the keyboard
    // A row with the switches is held at the right, so that they keep to their corner. The padding
    // lies inside the clip, which would otherwise cut the ring around a focused button.
    const auto variant = [&](Room room) {
        return row(room).expandWidth(carriesSwitches ? Align::Right : Align::Left)
            .padding({.left = 14, .top = ring, .right = 10, .bottom = ring}).clip();
    };
    // Ordered from the widest to the narrowest. CloseOnly is offered only along with the switches;
    // without them FewButtons is the last resort.
    View rows = FirstThatFits(Qt::Horizontal, {
        variant(Room::Ample),
        variant(Room::NoCounter),
        variant(Room::NoLayout),
        variant(Room::NoSteps),
        variant(Room::FewButtons),
        carriesSwitches ? variant(Room::CloseOnly) : nothing,
    });
    return rows.expandWidth(Align::Left).frame({.height = *store->titlebarHeight})
        .background(Regions::reachesWindowTop(*store, region) ? View(WindowDragArea{}) : nothing)
        .overlay(KeyboardMark{.project = project}, Align::Top);
}

// The buttons need a shown file, but the switches belong to the window and stay when the viewer is
// empty.
View ViewerHeader::row(Room room) {
    bool carriesSwitches = Regions::isTopTrailingRegion(*store, WindowLayout::Region::viewer);
    return HStack({
        subject(room),
        Spacer(8),
        *store->viewer->shown ? buttons(room) : nothing,
        carriesSwitches ? View(LayoutSwitches{}) : nothing,
    });
}

// ---------------------------------------------------------------------------------------------------- What is shown

View ViewerHeader::subject(Room room) {
    auto& c = chrome();
    auto& viewer = *store->viewer;
    const auto& shown = *viewer.shown;
    // With nothing shown, the project's name takes the place of the path, and the busy sign still
    // tells of a file being loaded.
    if (!shown) {
        return HStack({.spacing = 8}, {
            Text(shownName(*project, *store)).font(pt(13), Medium).color(c.textSecondary).lines(1),
            Busy{.isBusy = viewer.isLoading, .size = 11},
        });
    }

    // Even the tightest row keeps the icon, the path and the mark for unsaved text. The read-only
    // badge has its words only in the ample row and is just a lock in the others.
    bool all = room != Room::CloseOnly;
    return HStack({
        Busy{.isBusy = viewer.isLoading, .content = FileIcon(shown->path, 13), .size = 12},
        PathLabel{.request = *shown, .milliseconds = viewer.loadMilliseconds},
        viewer.typed->isDirty ? unsavedMark() : nothing,
        all && *viewer.readOnlyReason ? readOnlyBadge(**viewer.readOnlyReason, room == Room::Ample) : nothing,
        all ? statistics(room) : nothing,
    });
}

View ViewerHeader::unsavedMark() {
    const QString keys = CommandKeys::shortcutLabel(*store, "file.save");
    QString help = say("Not saved yet · saved when you pause", "尚未写入 · 停止输入片刻后自动保存");
    // The hint about the key is added only when the save command has one.
    if (!keys.isEmpty()) help += fill(say(", or with %1", "，或按 %1"), shownKeys(keys));
    return Fill(chrome().textSecondary, Shape::Capsule).frame({len(7), len(7)}).toolTip(help).label(help);
}

View ViewerHeader::statistics(Room room) {
    auto& viewer = *store->viewer;
    const auto& document = *viewer.document;
    // The value itself is not used. Reading it makes the view follow the revision, since the
    // document stays the same object when its hunks are replaced.
    viewer.diffRevision.get();                     // the document's changes are compared anew in place
    if (!document || !document->isText() || document->isPlainFile) return nothing;
    int added = 0, removed = 0;
    // A hunk counts with all its lines on both sides: one that turns 3 lines into 5 adds 5 to the
    // added and 3 to the removed.
    for (const auto& hunk : document->hunks) {
        added += hunk.rightCount;
        removed += hunk.leftCount;
    }
    // The counter is the first thing to go, so only the ample row has it, and only when there are
    // differences.
    int count = viewer.hunkCount;
    View counter = Text(differences(count, viewer.focusedHunk)).font(pt(11)).color(chrome().textTertiary).lines(1).rigid();
    return Group({StatBadge(added, removed, 11).rigid(), room == Room::Ample && count > 0 ? counter : nothing});
}

// ---------------------------------------------------------------------------------------------------- Buttons

View ViewerHeader::buttons(Room room) {
    const auto& document = *store->viewer->document;
    bool showsText = document && document->isText() && room <= Room::NoLayout;
    bool compares = showsText && !document->isPlainFile;
    bool more = room != Room::CloseOnly;
    // A file without a Markdown mode counts as source, so it keeps all the buttons that belong to
    // code.
    const auto mode = store->viewer->markdown->mode.get().value_or(MarkdownMode::source);
    const bool showsCode = mode != MarkdownMode::rendered;
    // Beside the rendered text there is only the new one.
    const bool showsBoth = document && document->isText() && !document->isPlainFile && mode == MarkdownMode::source;
    // Markdown has its full group down to NoSteps and a single switch below that. The find button
    // lasts until CloseOnly. From NoLayout on, one unified button stands in for the layout group;
    // in CloseOnly it also needs a viewer that is not narrow.
    return HStack({
        CommandButton{.command = "view.closeFile", .size = 11},
        showsText || room == Room::NoSteps ? markdownButtons() : markdownButton(),
        compares ? stepButtons() : nothing,
        compares && showsCode && room <= Room::NoCounter ? layoutButtons(showsBoth) : nothing,
        compares ? separator() : nothing,
        showsText && showsCode ? textButtons(document->isPlainFile, showsBoth) : nothing,
        more && document && document->isText() ? findButton() : nothing,
        showsBoth && room > Room::NoCounter && (more || !store->viewer->isNarrow) ? unifiedButton() : nothing,
        more ? separator() : nothing,
    }).rigid();
}

View ViewerHeader::markdownButtons() {
    // None when the file has no Markdown mode. The separator belongs to the group and so goes with
    // it.
    const auto& mode = store->viewer->markdown->mode.get();
    if (!mode) return nothing;
    const auto button = [&](const char* symbol, double size, const QString& help, MarkdownMode chosen) {
        return IconButton{
            .symbol = symbol,
            .help = help,
            .isOn = mode == chosen,
            .size = size,
            .action = [this, chosen] { store->viewer->markdown->setMode(chosen); },
        };
    };
    const QString keys = CommandKeys::shortcutLabel(*store, "view.markdown");
    const QString rendered = keys.isEmpty()
        ? say("Rendered · edit as it reads", "渲染视图 · 所见即所得地编辑")
        : fill(say("Rendered · edit as it reads (%1 switches)", "渲染视图 · 所见即所得地编辑（%1 切换）"), shownKeys(keys));
    return Group({
        button("chevron.left.forwardslash.chevron.right", 11.5, say("Markdown Source", "Markdown 源码"), MarkdownMode::source),
        button("rectangle.split.2x1.fill", 12.5, say("Source and Rendered Side by Side", "源码与渲染并排"), MarkdownMode::split),
        button("doc.richtext", 12.5, rendered, MarkdownMode::rendered),
        CommandButton{.command = "nav.outline", .size = 12.5},
        separator(),
    });
}

View ViewerHeader::markdownButton() {
    const auto& mode = store->viewer->markdown->mode.get();
    // Lit for both the split and the rendered mode, as this one button stands for all that is not
    // plain source.
    return mode ? View(CommandButton{.command = "view.markdown", .isOn = mode != MarkdownMode::source, .size = 12.5}) : nothing;
}

View ViewerHeader::stepButtons() {
    return Group({
        CommandButton{.command = "nav.prevDiff", .size = 13},
        CommandButton{.command = "nav.nextDiff", .size = 13},
    });
}

QString ViewerHeader::layoutHelp(const QString& title) const {
    // In a narrow viewer the help gives the reason for the single column, because the button is
    // disabled and its key would be no use as a hint.
    if (store->viewer->isNarrow) return say("Unified: a wider viewer can show both sides", "统一视图：查看区更宽时才能并排显示");
    return CommandKeys::titleWithShortcut(*store, title, "view.unified");
}

// The last to go: it tells why there is one column, too.
View ViewerHeader::unifiedButton() {
    return IconButton{
        .symbol = "rectangle.grid.1x2",
        .help = layoutHelp(say("Unified", "统一视图")),
        .isOn = store->viewer->isUnified(),
        .size = 13,
        .isEnabled = !store->viewer->isNarrow,
        .action = [this] { store->viewer->toggleUnified(); },
    };
}

// In the split Markdown mode only one side is shown as code. The two layout buttons then keep
// their places but are unlit and disabled, so that the row does not shift between modes.
View ViewerHeader::layoutButtons(bool showsBoth) {
    bool unified = store->viewer->isUnified();
    auto button = [=, this](const char* symbol, const QString& title, bool choosesUnified) {
        return IconButton{
            .symbol = symbol,
            .help = showsBoth ? layoutHelp(title) : CommandKeys::titleWithShortcut(*store, title, "view.unified"),
            .isOn = showsBoth && unified == choosesUnified,
            .size = 13,
            .isEnabled = showsBoth && !store->viewer->isNarrow,
            .action = [this, choosesUnified] {
                // The viewer offers only a toggle, so pressing the layout already chosen must do
                // nothing. With unified on, a press on "Unified" would otherwise switch to side by
                // side.
                if (store->settings.viewer.unified.peek() != choosesUnified) store->viewer->toggleUnified();
            },
        };
    };
    return Group({
        separator(),
        button("rectangle.split.2x1", say("Side-by-Side", "并排视图"), false),
        button("rectangle.grid.1x2", say("Unified", "统一视图"), true),
        CommandButton{.command = "view.whitespace", .isOn = store->settings.viewer.ignoreWhitespace, .size = 13},
    });
}

// A plain file has nothing unchanged to fold, so the button is left out. A comparison that shows
// only one side keeps it, but dimmed, disabled and unlit.
View ViewerHeader::textButtons(bool isPlainFile, bool showsBoth) {
    const View fold = CommandButton{
        .command = "view.fold",
        .isOn = showsBoth && store->settings.viewer.foldUnchanged,
        .size = 12.5,
    }.disabled(!showsBoth).opacity(showsBoth ? 1 : 0.4);
    return Group({
        isPlainFile ? nothing : fold,
        CommandButton{.command = "view.wrap", .isOn = store->settings.viewer.wrapLines, .size = 12.5},
        blameButton(),
    });
}

View ViewerHeader::blameButton() {
    auto& viewer = *store->viewer;
    // Clicks go through the spinner, so the button below it can still be pressed while an answer
    // is awaited.
    View busy = Spinner{.size = 8}.offset(3, 3).clickThrough();
    // Stays enabled while blame is on even if there is no target any more; otherwise it could not
    // be switched off.
    return IconButton{
        .symbol = "person.text.rectangle",
        .help = say("Annotate with Git Blame", "逐行追溯 (Blame)：每行最后由谁在何时修改"),
        .isOn = viewer.blame->isOn,
        .size = 12.5,
        .isEnabled = viewer.blame->isOn || viewer.blame->target(),
        .action = [this] { store->viewer->blame->toggle(); },
    }.overlay(viewer.blame->isAsking ? busy : nothing, Align::BottomRight);
}

View ViewerHeader::findButton() {
    // Read while the button is built, so its lit state and what a press does go together: an open
    // bar is closed, a hidden one is shown. The key in the help is given here as a fixed chord and
    // not looked up by a command's id.
    bool open = store->viewer->find->isVisible;
    return IconButton{
        .symbol = "magnifyingglass",
        .help = CommandKeys::titleWithShortcut(*store, say("Find in File", "在文件中查找"), Chord{"f", Mod::Command}),
        .isOn = open,
        .size = 13,
        .action = [this, open] { open ? store->viewer->find->close() : store->viewer->find->show(); },
    };
}

}  // namespace qorv
