/*
 * Turns clicks, keys and menu entries on folder rows into changes of the set of closed ids that
 * the list is asked for. The list then makes its rows from that set, so nothing here edits rows.
 */
#include "ui/changes/FolderRows.h"

#include "platform/text/language.h"

namespace qorv {

// By what the row shows: a second key may come before its answer.
void FolderRows::toggle(const ChangeRow& row) const {
    if (row.file()) return;
    // Starts from the ids last asked for, not from those on show, so that two quick toggles of
    // different folders both count.
    QSet<QString> ids = list.asked.peek().closed;
    if (row.isExpanded) ids.insert(row.id);
    else ids.remove(row.id);
    list.close(ids);
}

// The entries keep copies of this struct and of the row, as they run later; the copied project
// pointer keeps the list alive, which is held by reference.
Menu FolderRows::items(const ChangeRow& row) const {
    return {
        {.title = row.isExpanded ? say("Collapse", "折叠") : say("Expand", "展开"), .run = [*this, row] { toggle(row); }},
        {.title = say("Expand All", "全部展开"), .run = [*this] { list.close({}); }},
    };
}

bool FolderRows::handleKey(const InputEvent& event, const ChangeRow* current, const QList<ChangeRow>& rows) const {
    const bool isFolder = current && !current->file();
    switch (event.key) {
        case Key::Return:
            if (isFolder) toggle(*current);
            return isFolder;
        case Key::Left:
            // An open folder closes first, and a second Left goes to the row around it.
            if (isFolder && current->isExpanded) {
                toggle(*current);
            } else if (auto* around = current ? ChangeTree::rowAround(*current, rows) : nullptr) {
                (*project.*selection).set(around->id);
            }
            return true;
        case Key::Right:
            if (isFolder && !current->isExpanded) toggle(*current);
            return true;
        default: return false;
    }
}

}  // namespace qorv
