/*
 * Maps a kind of change to its letter, its spoken word and its theme colour. A new kind needs an
 * entry in all three.
 */
#include "ui/controls/ChangeMark.h"

#include "platform/text/language.h"
#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

static QString changeWord(FileChange::Kind kind) {
    switch (kind) {
        case FileChange::Kind::modified: return say("modified", "已修改");
        case FileChange::Kind::added: return say("added", "已添加");
        case FileChange::Kind::deleted: return say("deleted", "已删除");
        case FileChange::Kind::renamed: return say("renamed", "已重命名");
        case FileChange::Kind::untracked: return say("new", "新文件");
        case FileChange::Kind::conflicted: break;
    }
    // Reached by conflicts, and by a value outside the enum.
    return say("in conflict", "有冲突");
}

View ChangeMark(FileChange::Kind kind) {
    // The kind's number picks the letter, so the string must follow the order of the enum: 0 gives
    // "M", 1 gives "A". A number past the end would give no letter.
    const QString letter = QStringLiteral("MADRU!").mid(int(kind), 1);
    return Text(letter).font(pt(10.5), Bold, Design::Rounded).color(changeColor(kind)).label(changeWord(kind));
}

QColor changeColor(FileChange::Kind kind) {
    auto& c = chrome();
    switch (kind) {
        case FileChange::Kind::modified: return c.modified;
        case FileChange::Kind::added: return c.added;
        case FileChange::Kind::deleted: return c.deleted;
        case FileChange::Kind::renamed: return c.renamed;
        case FileChange::Kind::untracked: return c.untracked;
        case FileChange::Kind::conflicted: return c.conflicted;
    }
    return c.textPrimary;
}

}  // namespace qorv
