/*
 * Draws the theme cards of one appearance and changes that appearance's theme. Clicks and arrow
 * keys both end in ThemeLibrary's setScheme(), and the strip takes its selection from the
 * library's key instead of keeping one. themeKeys() fixes the order for the cards, the captions
 * and the keyboard, so the three have to agree on it. When the cards do not fit, a scroll bar
 * drawn here reads and moves the same scroller as the strip.
 */
#include "ui/settings/ThemeStrip.h"

#include "platform/text/language.h"
#include "settings/ViewerSettings.h"
#include "themes/ChromeColors.h"
#include "themes/ThemeLibrary.h"
#include "themes/ThemeSpec.h"

namespace qorv {

using namespace view;

namespace {

// The strip adds these up for its snapping distance, so cards and snapping change together.
constexpr double cardWidth = 108, cardGap = 4;

// Built-in themes, the user's own, and the chosen one when its file has gone.
QStringList themeKeys(const QString& chosen) {
    QStringList keys = builtInThemeIDs();
    for (auto& theme : *ThemeLibrary::shared().customThemes) keys += theme.key;
    // Guarantees that the chosen key is in the list. The strip then has a card to mark and reveal,
    // and handleKey() finds a position to step from.
    if (!keys.contains(chosen)) keys += chosen;
    return keys;
}

QString chosenKey(bool dark) { return dark ? *ThemeLibrary::shared().darkKey : *ThemeLibrary::shared().lightKey; }

// Heads the first card of each group.
QString caption(int index) {
    if (index == 0) return say("Default", "默认");
    if (index == 1) return say("Built-in", "内置");
    // The first index after the built-in themes. With 6 of them, indexes 0 to 5 are built in and 6
    // starts the custom group, which may be just the chosen theme whose file has gone.
    return index == builtInThemeIDs().size() ? say("Custom", "自定义") : QString();
}

QString themeTitle(const QString& key) {
    if (key == builtInThemeIDs().first()) return QStringLiteral("Qorvel");
    return builtInThemeIDs().contains(key) ? builtInThemeTitle(key) : ThemeLibrary::shared().theme(key).name;
}

// Paints with the colors of the theme on the card and not with those of the present chrome, so
// each card looks like its own theme.
View preview(const ThemeColors& colors) {
    auto color = [&](ThemeSlot slot) { return colorFromRgba(colors[slot]); };
    Views swatches;
    // The negative spacing in the row below lets neighbors overlap by 1. Eight circles of 12 take
    // 8 × 12 − 7 = 89, which fits the card's 108.
    for (auto slot : {ThemeSlot::editorText, ThemeSlot::gitRemoved, ThemeSlot::string, ThemeSlot::number, ThemeSlot::function,
                      ThemeSlot::keyword, ThemeSlot::constant, ThemeSlot::comment}) {
        swatches.push_back(Fill(color(slot), Shape::Ellipse).frame({len(12), len(12)}));
    }
    return VStack({.spacing = len(8)}, {
        HStack({.spacing = len(8)}, {
            Text("Aa").font(pt(19), Semibold).color(color(ThemeSlot::text)),
            Text("~/").font(len(13), Bold, Design::Mono).color(color(ThemeSlot::terminalForeground))
                .padding(len(4)).background(color(ThemeSlot::terminalBackground), 4),
            Fill(color(ThemeSlot::accent), 4).frame({len(12), len(22)}),
        }),
        HStack({.spacing = len(-1)}, swatches),
    }).frame({len(cardWidth), len(64)}).background(color(ThemeSlot::window), 10);
}

struct ThemeCard : Component {
    QString title;
    ThemeColors colors;
    bool selected;
    Action select;
    State<bool> hovered = false;

    View body() {
        auto& c = chrome();
        // The ring is present at all times and only its strength changes: full when selected, half
        // under the pointer, otherwise 0 and thus invisible.
        QColor ring = faded(c.accent, selected ? 1 : hovered ? 0.5 : 0);
        return VStack({.spacing = len(6)}, {
            preview(colors).border(c.border, 1, 10).overlay(Stroke(ring, 2, 13).padding(-3)),
            Text(title).font(pt(11.5), selected ? Semibold : Regular).color(selected ? c.textPrimary : c.textSecondary)
                .lines(1).frame({.width = len(cardWidth)}),
        }).onClick(select).onHover(hovered).toolTip(title).label(title).selected(selected);
    }
};

// Along the lower edge of the strip.
struct ThemeScrollbar : Component {
    // Not owned: it points at the strip's scroller, so the bar must not outlive the strip.
    Scroller* scroller;
    State<std::optional<double>> grab = {};        // where the pointer holds the thumb, from its left edge
    State<bool> hovering = false;

    View body() {
        // The thumb's length and place depend on the width of the band, which is known only after
        // layout.
        return SizeReader([this](QSizeF band) { return thumb(band.width()); }).frame({.height = len(13)});
    }

    // Maps the scroll offset to a place on the band. With a band and a visible length of 400 and
    // content of 1000, limit is 600, the thumb is 160 long and travel is 240; an offset of 300
    // puts it at 120. The strip adds the bar only when the content is longer than the view, so the
    // division by contentLength() has a positive divisor.
    View thumb(double width) {
        double limit = scroller->contentLength() - scroller->visibleLength();
        // At least 24, so that it can still be grabbed with very long content, but no longer than
        // the band.
        double length = std::min(width, std::max(len(24), width * scroller->visibleLength() / scroller->contentLength()));
        // The divisor is kept at 1 or more, which avoids dividing by zero when there is nothing to
        // scroll.
        double travel = width - length, at = scroller->offset() * travel / std::max(limit, 1.0);
        bool prominent = Settings::shared().viewer.prominentScrollbars, active = hovering || *grab;

        // A press beside the thumb brings its middle there.
        auto hold = [=](double x) { return x < at || x > at + length ? length / 2 : x - at; };
        // Takes the wanted left edge of the thumb and reverses the formula for at: 120 / 240 × 600
        // gives 300 again. With no travel the thumb fills the band, and the division is skipped.
        auto moveTo = [=, this](double x) {
            if (travel > 0) scroller->scrollTo(x / travel * limit);
        };
        auto drag = [=, this](const Drag& drag) {
            // Measured once per drag, from where it started. The thumb moves during the drag, so
            // measuring again would lose the held point. With the thumb at 120, a press at 150
            // holds it at 30, and moving to 180 brings its edge to 150.
            if (!*grab) grab = hold(drag.start.x());
            moveTo(drag.place.x() - **grab);
            if (drag.state != Drag::Moved) grab = std::nullopt;
        };
        // The handlers sit outside the expanded frame, so presses beside the thumb count too. A
        // click on the thumb leaves it in place, since x − (x − at) is at; beside it, half the
        // length is subtracted and the thumb is centered there.
        return Fill(faded(chrome().textPrimary, active ? 0.55 : prominent ? 0.42 : 0.26), Shape::Capsule)
            .frame({length, len(active || prominent ? 7 : 5)}).offset(at, 0)
            .expand(Align::Left).onHover(hovering).onDrag(drag, {.least = 0})
            .onClick([=](const Click& click) { moveTo(click.place.x() - hold(click.place.x())); })
            .label(say("Scroll bar", "滚动条"));
    }
};

}  // namespace

View ThemeStrip::body() {
    auto& c = chrome();
    QString chosen = chosenKey(dark);
    QStringList keys = themeKeys(chosen);
    Views cells;
    for (int i = 0; i < keys.size(); i++) {
        auto theme = ThemeLibrary::shared().theme(keys[i]);
        ThemeCard card{
            .title = themeTitle(keys[i]),
            .colors = dark ? theme.dark : theme.light,
            .selected = keys[i] == chosen,
            .select = [this, key = keys[i]] {
                // Gives the strip the keyboard, so that the arrow keys go on from the card just
                // clicked.
                focus.take();
                ThemeLibrary::shared().setScheme(key, dark);
            },
        };
        // A card without a caption still gets the line of height 13, which keeps the cards level.
        // The id is the theme's key, the same one that reveal asks the scroller for.
        cells.push_back(VStack({.spacing = len(6), .align = Align::Left}, {
            Text(caption(i)).font(pt(10.5), Medium).color(c.textTertiary).lines(1).frame({.height = len(13)}),
            card,
        }).padding(len(cardGap), 0).id(keys[i]));
    }
    // Sits behind the strip and passes keys to handleKey(). Focus changes go into hasKeyboard,
    // which colors the border.
    KeyCatcher catcher{
        .focus = focus,
        .name = {},
        .onKey = [this](const InputEvent& event) { return handleKey(event); },
        .onFocusChange = [this](bool has) { hasKeyboard = has; },
    };
    auto reveal = [this, chosen] { scroller.revealId(chosen); };
    // An excess of up to half a unit does not count, so a rounding difference brings up no scroll
    // bar.
    bool scrolls = scroller.contentLength() > scroller.visibleLength() + 0.5;
    View row = HStack({.spacing = len(cardGap)}, cells).padding(len(8), len(9));
    // The notch is the distance from one card to the next: 108 for the card, 4 of padding on each
    // side and 4 of spacing make 120.
    return Scroll(row, {.orientation = Qt::Horizontal, .bars = Bars::Hidden, .scroller = scroller,
                        .notch = len(cardWidth) + 3 * len(cardGap)})
        .padding({.bottom = scrolls ? len(8) : 0})
        .overlay(scrolls ? View(ThemeScrollbar{.scroller = &scroller}).padding(len(10), 0) : nothing, Align::Bottom)
        .background(c.sidebar, 10).border(hasKeyboard ? faded(c.accent, 0.7) : QColor(Qt::transparent), 2, 10)
        .background(catcher).list(dark ? say("Dark Mode", "深色模式") : say("Light Mode", "浅色模式"))
        .onAppear(reveal).onChange(keys, reveal).onChange(chosen, reveal);
}

// Steps to the neighboring theme and applies it at once. Both arrows count as handled even at the
// ends, where nothing changes; other keys are passed on by returning false.
bool ThemeStrip::handleKey(const InputEvent& event) {
    if (event.key != Key::Left && event.key != Key::Right) return false;
    QString chosen = chosenKey(dark);
    QStringList keys = themeKeys(chosen);
    qsizetype next = keys.indexOf(chosen) + (event.key == Key::Left ? -1 : 1);
    // Left on the first card gives −1 and Right on the last gives the size of the list; both are
    // dropped, so the choice does not wrap around.
    if (next >= 0 && next < keys.size()) ThemeLibrary::shared().setScheme(keys[next], dark);
    return true;
}

}  // namespace qorv
