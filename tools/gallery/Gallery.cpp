/*
 * Puts the gallery together: the list of pages on the left, the switches for the look and the
 * chosen page on the right, and a popup above both. pages() joins the groups from the other files,
 * and body() goes through them again at each call, building only the page whose id is chosen. The
 * choice lives outside the view, in the observed value that page points to, and the list works on
 * that same value. Its owner must therefore outlive the view.
 */
#include "Gallery.h"
#include "settings/LookSettings.h"
#include "themes/ChromeColors.h"

#include "themes/ThemeLibrary.h"
#include "ui/controls/DividerGrip.h"
#include "ui/controls/KeyboardList.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/SectionLabel.h"
#include "ui/popups/PopupLayer.h"

namespace qorv::gallery {

using namespace view;

// The order here is the order in the list, and the first page is the one the window starts with.
// Ids must differ, since they pick the page and name its pictures.
std::vector<Page> pages() {
    std::vector<Page> all;
    for (auto& group : {leaves(), containers(), modifiers(), gestures(), controls(), lists(), dialogs()}) {
        all.insert(all.end(), group.begin(), group.end());
    }
    return all;
}

View sample(const QString& name, View view) {
    return VStack({.spacing = 6, .align = Align::Left}, {
        Text(name).font(pt(10.5)).color(chrome().textTertiary),
        std::move(view),
    });
}
View samples(Views views) { return VStack({.spacing = 18, .align = Align::Left}, std::move(views)).expandWidth(Align::Left); }

namespace {

struct Row {
    QString id, title;
};

// One of a few values, as words side by side.
template <class T>
View choice(T now, std::initializer_list<std::pair<const char*, T>> values, std::function<void(T)> pick) {
    Views words;
    for (auto& [title, value] : values) {
        // A value that equals none of those offered leaves all words in the plain style.
        View face = Text(title).font(pt(11.5), now == value ? Semibold : Regular)
                        .color(now == value ? chrome().textPrimary : chrome().textSecondary).padding(8, 4)
                        .background(now == value ? chrome().selection : QColor(Qt::transparent), 6);
        // Both are copied into the action, because the list of values ends with the call that made
        // it and the click comes later.
        words.push_back(PlainButton{.label = face, .action = [pick, value = value] { pick(value); }});
    }
    return HStack({.spacing = 2}, words);
}

View looks() {
    auto& settings = Settings::shared();
    // The type is named in each call so that a setting arrives as its plain value. Left to
    // deduction, it would be the type of the setting object, which the offered values do not have.
    return HStack({.spacing = 16}, {
        choice<Appearance>(settings.look.appearance, {{"Light", Appearance::Light}, {"Dark", Appearance::Dark}},
                           [&settings](auto to) { settings.look.appearance.set(to); }),
        choice<double>(settings.look.uiFontSize, {{"11", 11}, {"13", 13}, {"17", 17}},
                       [&settings](double to) { settings.look.uiFontSize.set(to); }),
        choice<QString>(ThemeLibrary::shared().lightKey,
                        {{"Default", "default"}, {"Solarized", "solarized"}, {"Dracula", "dracula"}},
                        [](const QString& to) { ThemeLibrary::shared().setScheme(to, {}); }),
    }).padding(12, 6);
}

}  // namespace

View GalleryView::body() {
    QList<Row> rows;
    View shown;
    for (auto& one : pages()) {
        rows += Row{one.id, one.title};
        // The first star follows the pointer, the second reads the optional in it. An empty
        // optional equals no id, so then no page is built and shown stays an empty view.
        if (one.id == **page) shown = VStack({.align = Align::Left}, {SectionLabel(one.title), one.view()}).id(one.id);
    }
    auto& c = chrome();
    KeyboardList<Row> list{
        .rows = rows,
        .selection = *page,
        .name = "pages",
        .content = [](const Row& row, bool, bool) {
            return Text(row.title).font(pt(12.5)).color(chrome().textPrimary).padding(14, 0);
        },
    };
    // The popup comes second in the stack and so lies above the whole window content. Its value is
    // read only after the test, as there is none to read without a popup.
    return ZStack(Align::TopLeft, {
        HStack({.spacing = 0}, {
            list.frame({.width = len(170)}).background(c.sidebar),
            Fill(c.hairline).frame({.width = 1}),
            VStack({.spacing = 0, .align = Align::Left}, {
                looks(),
                Fill(c.hairline).frame({.height = 1}),
                Scroll(shown.padding(20).expandWidth(Align::Left)),
            }),
        }).background(c.window),
        store->popup ? Floating(PopupLayer{.popup = **store->popup}) : nothing,
    });
}

}  // namespace qorv::gallery
