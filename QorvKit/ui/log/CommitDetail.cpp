/*
 * Shows the selected commit's message and its changed files one above the other, or just one of
 * them, as the tabs say. body turns the pane's height into a MessageRoom, which does the
 * arithmetic for both parts and the divider. The message view reports its whole and shown heights
 * through state, and these feed back into the next layout and into dragging. Commit, details and
 * rows come from the project and may arrive at different times, so the details are matched with
 * the commit by hash before they are used.
 */
#include "ui/log/CommitDetail.h"

#include "git/history/Emoji.h"
#include "model/ChangeList.h"
#include "model/CommitLog.h"
#include "platform/input/clipboard.h"
#include "platform/text/dates.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"
#include "settings/ChangesSettings.h"
#include "settings/HistorySettings.h"
#include "store/AppStore.h"
#include "store/HistoryMenus.h"
#include "store/SelectedRow.h"
#include "store/Viewing.h"
#include "themes/ChromeColors.h"
#include "themes/CodeFont.h"
#include "ui/changes/ChangeRowView.h"
#include "ui/changes/FolderRows.h"
#include "ui/controls/DividerGrip.h"
#include "ui/controls/EmptyListState.h"
#include "ui/controls/KeyboardList.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/Spinner.h"
#include "ui/log/AuthorAvatar.h"
#include "ui/log/CommitBranchesLine.h"
#include "ui/log/CommitMessageView.h"
#include "ui/log/DetailTabs.h"

namespace qorv {

using namespace view;
using LogDetails = Settings::LogDetails;

static double leastMessage() { return len(60); }          // three lines, and the faded edge
static double tabsHeight() { return len(28); }

// No rows still keep the room of one. If len() keeps numbers as they are, that is 32, and 56 from
// two rows on.
double MessageRoom::files() const { return (rows < 2 ? 1 : 2) * len(24) + 8; }

double MessageRoom::filesBeside(double message) const {
    // A long message counts with its least height only, because it can be cut. With len() as 1:1
    // and five rows, a message of 100 in a height of 200 leaves 87, of which the files get 56; in
    // a height of 120 it leaves 7, less than one row, so 0.
    const double around = len(36) + 16, left = height - around - 1 - std::min(message, leastMessage());
    return left < len(24) + 8 ? 0 : std::min(left, files());
}

// Never below leastMessage(), which also keeps the bounds of the clamp in resizeMessage in order.
double MessageRoom::most() const { return std::max(leastMessage(), height - len(37) - files()); }

double MessageRoom::shown(LogDetails details, std::optional<double> chosen) const {
    // Alone, the message takes everything but the 58 around it, and a chosen height is ignored.
    if (details == LogDetails::message) return std::max(leastMessage(), height - len(58));
    if (chosen) return std::min(most(), std::max(*chosen, leastMessage()));
    // Without a choice, half the height or whatever the files leave, if that is more. In 400 at
    // 1:1, three rows need 72, so the message gets 400 - 37 - 72 - 8 = 283; twenty rows would
    // leave less than nothing, so it gets 200.
    return std::max({len(68), height * 0.5, height - len(37) - len(24) * std::max(rows, 1) - 8});
}

View CommitDetail::body() {
    auto& settings = store->settings;
    const LogDetails details = settings.history.logDetails;
    const QList<ChangeRow>& rows = project->commitFiles.listed().rows;
    // The tabs come off first; a pane lower than they are counts as 0 rather than negative.
    const MessageRoom room{.height = std::max(height - tabsHeight(), 0.0), .rows = int(rows.size())};
    const auto commit = project->log.selectedCommit();
    DetailTabs tabs{.selection = details, .pick = [this](LogDetails picked) { store->settings.history.logDetails.set(picked); }};
    const bool showsBoth = commit && details == LogDetails::all;
    // Only when both parts are shown can this be 0. Then the message is laid out as if it were
    // alone, and the divider and files give way to a spacer. The setting itself stays as it is, so
    // the files return once there is room.
    const double filesRoom = showsBoth ? room.filesBeside(wholeMessage) : room.files();
    return VStack({.spacing = 0}, {
        View(tabs).frame({.height = tabsHeight()}),
        commit && details != LogDetails::files
            ? message(*commit, room.shown(filesRoom > 0 ? details : LogDetails::message, settings.history.logMessageHeight))
            : nothing,
        showsBoth && filesRoom > 0 ? divider(room) : nothing,
        details == LogDetails::message || filesRoom == 0 ? Spacer() : files(rows).limits({.minHeight = filesRoom}),
    });
}

// ---------------------------------------------------------------------------------------------------- The message

View CommitDetail::message(const Commit& commit, double room) {
    const auto& details = *project->log.details;
    // Until the details of this very commit are read, its subject stands in for the message and
    // the branches count as unread. Without the comparison of hashes, the text of the commit
    // selected before would appear under this one's header.
    const bool isRead = details && details->hash == commit.hash;
    CommitMessageView text{.text = replaceEmojiShortcodes(isRead ? details->message : commit.subject),
                           .room = room,
                           .wholeHeight = wholeMessage,
                           .shownHeight = shownMessage};
    // Branches belong to a single commit, so the line is left out when several are picked.
    const bool isOne = project->log.selectedAll->size() < 2;
    return VStack({.spacing = 4, .align = Align::Left}, {
        header(commit),
        View(text).id(commit.hash),
        isOne ? CommitBranchesLine(commit.hash, isRead ? details->branches : std::nullopt,
                                   project->unpushed->contains(commit.hash))
              : nothing,
    }).padding(14, 8).priority(1);
}

View CommitDetail::header(const Commit& commit) const {
    // With several picked there is no single author or hash to show, so one sentence with their
    // number replaces the line.
    const auto count = project->log.selectedAll->size();
    const QString several = fill(say("%1 commits picked: what they changed together", "选中了 %1 个提交：合在一起的改动"), count);
    const auto one = [&](const QString& date) {
        return HStack({.spacing = 6}, {
            CommitAvatar(commit, store->settings.history.authorAvatars, project->onGitHub, 14),
            Text(commit.author),
            Text(date).priority(1),
            Spacer(4),
            copyButton(commit.hash),
        });
    };
    // Who it was matters more than the time of day.
    View line = count < 2 ? FirstThatFits(Qt::Horizontal, {one(dateTime(commit.date)), one(dateOnly(commit.date))})
                          : Text(several);
    return line.font(pt(11)).color(chrome().textTertiary).lines(1).expandWidth(Align::Left);
}

View CommitDetail::copyButton(const QString& hash) const {
    const QString help = say("Copy full hash", "复制完整哈希");
    View face = HStack({.spacing = 3}, {Text(hash.left(7)).font(codeTextFont(10.5)), Symbol("doc.on.doc", pt(9))}).rigid();
    // The button shows seven characters but copies the whole hash; the toast is short again.
    return PlainButton{.label = face, .name = help, .action = [this, hash] {
        copyText(hash);
        store->showToast(fill(say("Copied %1", "已复制 %1"), hash.left(7)));
    }}.toolTip(help);
}

View CommitDetail::divider(const MessageRoom& room) {
    // A double click clears the chosen height, so MessageRoom::shown works it out from the pane
    // and the rows again.
    return DividerGrip{
        .axis = ResizeAxis::rows,
        .color = chrome().hairline,
        .onDrag = [this, room](std::optional<double> down) { resizeMessage(down, room); },
        .onDoubleClick = [this] { store->settings.history.logMessageHeight.set({}); },
    };
}

// Never over the last files. Where all of the text is seen, there is no less room for longer ones than before.
void CommitDetail::resizeMessage(std::optional<double> down, const MessageRoom& room) {
    auto& chosen = store->settings.history.logMessageHeight;
    // Must come before draggedLength, which is given dragStart: an unset start marks the beginning
    // of a drag, and the height chosen until then is kept for the whole of it.
    if (!dragStart.peek()) chosenBefore = chosen.peek();
    const auto dragged = draggedLength(dragStart, shownMessage.peek(), down);
    if (!dragged) return;
    const double whole = wholeMessage.peek(), wanted = rounded(std::clamp(*dragged, leastMessage(), room.most()));
    // Part of the text is cut off here, so the dragged height is a real choice. Moves of less than
    // 1 are not stored.
    if (wanted < whole) {
        if (std::abs(wanted - shownMessage.peek()) >= 1) chosen.set(wanted);
        return;
    }
    const std::optional<double> before = chosenBefore.peek();
    // From here on the whole text fits, and the wish for more height says nothing beyond that.
    // With a usual height of 200 and 100 chosen before, dragging down over a text of 150 clears
    // the choice, which gives 200. A text of 250 is stored as 250. Had 300 been chosen before, it
    // would stay 300 for both.
    const double usual = room.shown(LogDetails::all, {});
    if (whole > std::max(before.value_or(0), usual)) chosen.set(rounded(whole));
    else chosen.set(*down > 0 && before < usual ? std::nullopt : before);
}

// ---------------------------------------------------------------------------------------------------- The files

View CommitDetail::files(const QList<ChangeRow>& rows) const {
    const auto& details = *project->log.details;
    if (!details || !details->problem) {           // those of the commit before stay for a moment, but not under another one
        const auto commit = project->log.selectedCommit();
        // Also true while the details still belong to another commit, not only when there are
        // none.
        const bool isReading = commit && (!details || details->hash != commit->hash);
        return Busy{.isBusy = isReading, .content = fileList(rows).expand(), .what = commit ? commit->hash : QString()}.expand();
    }
    return VStack({.spacing = 0}, {UnreadPart(*details->problem), fileList(rows).expand()});
}

View CommitDetail::fileList(const QList<ChangeRow>& rows) const {
    const auto& details = *project->log.details;
    const FolderRows folders{project, project->commitFiles, &Project::selectedCommitFileID};
    const auto select = [this](const std::optional<QString>& id) {
        // Picking a file here also drops a browsed one, after the new selection is set.
        project->selectedCommitFileID.set(id);
        Viewing::dropBrowsedFile(*store, *project, false);
    };
    // The list is tied to the hash of the details that were read, which can lag behind the
    // selected commit.
    return KeyboardList<ChangeRow>{
        .rows = rows,
        .of = details ? details->hash : QString(),
        .folded = project->commitFiles.listed().of.closed,
        .selection = {[this] { return project->selectedCommitFileID.get(); }, select},
        .focusToken = store->logFilesFocusToken,
        .name = "list",
        .title = say("Files of the commit", "提交的文件"),
        .onKey = [this](const InputEvent& event, const ChangeRow* row) { return handleKey(event, row); },
        .onClick = [this](const ChangeRow&) { SelectedRow::show(*store); },
        .onDoubleClick = [this](const ChangeRow& row) { open(row); },
        .menu = [this](const ChangeRow& row) {
            // Looked up when the menu opens, not when the list is built. Folders, and files
            // without a selected commit, get an empty menu.
            const auto commit = project->log.selectedCommit();
            return row.file() && commit ? HistoryMenus::commitFileMenu(*store, *row.file(), *commit, *project) : Menu();
        },
        .content = [flat = *store->settings.changes.flatList, folders](const ChangeRow& row, bool, bool) {
            return View(ChangeRowView{.row = row, .showDirectory = flat, .onToggle = [folders, row] { folders.toggle(row); }});
        },
    };
}

void CommitDetail::open(const ChangeRow& row) const {
    // The row only decides between file and folder; what is opened comes from the store's
    // selection, so the file must be selected by then.
    if (row.file()) return SelectedRow::open(*store);
    FolderRows{project, project->commitFiles, &Project::selectedCommitFileID}.toggle(row);
}

bool CommitDetail::handleKey(const InputEvent& event, const ChangeRow* current) const {
    // Return, Right, Left and Escape count as handled even if nothing happens, as with Right on a
    // file. Left first closes an open folder; on a closed one or a file it gives the focus back to
    // the list of commits, as Escape does from anywhere.
    const bool isFolder = current && !current->file();
    switch (event.key) {
        case Key::Return:
            if (current) open(*current);
            return true;
        case Key::Right:
            if (isFolder && !current->isExpanded) open(*current);
            return true;
        case Key::Left: isFolder && current->isExpanded ? open(*current) : store->focusList(); return true;
        case Key::Escape: store->focusList(); return true;
        default: return false;
    }
}

}  // namespace qorv
