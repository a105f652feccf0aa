/*
 * Shows the dialogs that wait as a strip of entries, each with a button to open it and one to
 * close it. body() takes them from the store's lateDialogs, and the entries hand back just an id.
 * The strip has the height that height() tells others, so the room they leave fits it.
 */
#include "ui/frame/WaitingDialogs.h"

#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"
#include "themes/ChromeColors.h"
#include "ui/controls/IconButton.h"
#include "ui/controls/PlainButton.h"

namespace qorv {

using namespace view;

// Zero exactly when body() shows nothing. RootView lifts the toast by this much.
double WaitingDialogs::height(const AppStore& store) { return store.lateDialogs->waiting->isEmpty() ? 0 : len(33); }

View WaitingDialogs::body() {
    constexpr qsizetype most = 3;
    const auto& all = *store->lateDialogs->waiting;
    if (all.isEmpty()) return nothing;
    auto& c = chrome();
    Views entries;
    // first() may not ask for more than there are, hence the smaller number. With 5 waiting, three
    // get an entry and the text after them says 2 more.
    for (const auto& late : all.first(std::min(most, all.size()))) entries.push_back(entry(late, entries.empty()).id(late.id));
    if (all.size() > most) {
        entries.push_back(Text(fill(say("%1 more", "还有 %1 个"), all.size() - most)).color(c.textSecondary).lines(1).rigid());
    }
    entries.push_back(Spacer(0));
    return HStack({.spacing = 8}, std::move(entries)).font(pt(12.5), Medium)
        .padding(10, 0).frame({.height = height(*store)}).background(c.panel)
        .overlay(Fill(c.border).frame({.height = 1}).expand(Align::Top).clickThrough());
}

// The key opens the first one.
View WaitingDialogs::entry(const LateDialogs::Waiting& late, bool isFirst) {
    auto& c = chrome();
    const QString title = store->lateDialogs->titleOf(late), open = say("Open", "打开");
    // Only the first entry names the shortcut, since the key does not reach the others.
    const QString how = isFirst ? CommandKeys::titleWithShortcut(*store, open, "view.openWaiting") : open;
    const QColor tint = late.request.style == DialogRequest::Style::info ? c.accent : c.warning;
    const View face = HStack({.spacing = 7}, {
        Symbol(late.request.symbol, pt(12), Semibold).color(tint),
        Text(title).color(c.textPrimary).lines(1),
        Text(how).color(c.accent).lines(1).rigid(),
    }).padding(9, 0).frame({.height = len(24)}).background(c.chip, 7);
    // Both actions keep the id by value, as late is a reference that need not last until the
    // click.
    return HStack({.spacing = 2}, {
        PlainButton{
            .label = face,
            .name = title + say(", ", "，") + how,
            .shape = 7,
            .action = [this, id = late.id] { store->lateDialogs->open(id); },
            .isMessage = true,
        },
        IconButton{
            .symbol = "xmark",
            .help = fill(say("Close “%1”", "关闭“%1”"), title),
            .size = 10,
            .action = [this, id = late.id] { store->lateDialogs->cancel(id); },
        },
    });
}

}  // namespace qorv
