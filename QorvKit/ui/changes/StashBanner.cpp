#include "ui/changes/StashBanner.h"

#include "platform/text/dates.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "themes/ChromeColors.h"
#include "ui/controls/BannerCard.h"

namespace qorv {

using namespace view;

static QString place(const StashEntry& entry) {
    QStringList parts{fill("stash@{%1}", entry.index)};
    if (auto branch = entry.branch()) parts << fill(say("on %1", "在 %1 上"), *branch);
    parts << relativeDateText(entry.date, QDateTime::currentDateTimeUtc(), usesChinese());
    return parts.join(" · ");
}

View StashBanner::body() {
    auto& c = chrome();
    View head = bannerHead(Symbol("tray.full", pt(10.5), Semibold).color(c.accent), Text(entry.shortMessage()), {Text(place(entry)).lines(1)},
                           say("Close · back to the local changes", "关闭 · 回到本地变更"),
                           [this] { store->endComparison(project.get()); });
    return bannerCard(head, c.selection).toolTip(fill("stash@{%1} %2", entry.index, entry.hash));
}

}  // namespace qorv
