#include "ui/controls/ChangeMark.h"

#include "themes/ChromeColors.h"

namespace qorv {

QString changeLetter(FileChange::Kind kind) { return QStringLiteral("MADRU!").mid(int(kind), 1); }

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
