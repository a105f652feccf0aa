/*
 * Shows the dialog that `request` describes and sends the answer to the store. body() stacks the
 * sections that the request asks for, and begin() fills the fields when the dialog appears. After
 * that, typing goes through type() and typeSecond(), which keep the second text in step with the
 * first until the user gives it one of its own. Choices and the option are not kept here: a pick
 * goes to the store, and the drawing reads them from `request`. Buttons, keys and fields all end
 * in confirm() or cancel(), which call answerDialog.
 */
#include "ui/popups/DialogView.h"

#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/windows/panels.h"
#include "store/AppStore.h"
#include "themes/ChromeColors.h"
#include "themes/CodeFont.h"
#include "ui/controls/CheckBox.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/ScrollBox.h"
#include "ui/controls/TextField.h"
#include "ui/popups/DialogButton.h"
#include "ui/popups/DialogItems.h"
#include "view/focus.h"

namespace qorv {

using namespace view;

namespace {

QColor styleColor(DialogRequest::Style style) {
    auto& c = chrome();
    return style == DialogRequest::Style::destructive ? c.removed : style == DialogRequest::Style::caution ? c.warning : c.accent;
}

// A field that the dialog lacks has no problem, so accepts() and submit() can ask about both
// without checking first.
bool hasProblem(const std::optional<DialogRequest::Input>& input, const QString& text) {
    return input && input->problemWith(text);
}

}  // namespace

// ---------------------------------------------------------------------------------------------------- Sections

View DialogView::body() {
    KeyCatcher keys{
        .focusToken = request.input ? FocusToken() : *store->dialogFocusToken,       // with a field, that has the keyboard
        .name = "dialog",
        .onKey = [this](const InputEvent& event) { return handleKey(event); },
        .takesTab = false,
    };
    DialogItems items{
        .items = request.items,
        .hiddenCount = request.hiddenCount,
        .perform = [this](int item, int action) { store->dialogItemAction(item, action); },
    };
    auto section = [](View view, double top) { return view.padding({.left = 20, .top = top, .right = 20}); };
    // In a small window the lists give way first, then the message.
    return VStack({.spacing = 0, .align = Align::Left}, {
        section(head(), 20).priority(1),
        section(request.items.isEmpty() ? nothing : View(items), 16),
        section(request.choices.isEmpty() ? nothing : choices(), 14),
        section(request.input ? input(*request.input, Field::first) : nothing, 14),
        section(request.secondInput ? input(*request.secondInput, Field::second) : nothing, 4),
        section(request.option ? View(CheckBox{.title = request.option->title, .isOn = request.option->isOn,
                                               .action = [this] { store->toggleDialogOption(); }})
                               : nothing,
                request.input ? 2 : 14),
        section(request.output.value_or(QString()).isEmpty() ? nothing : output(), 14),
        section(buttons(), 20).padding({.bottom = 18}),
    }).background(keys)
        .dialog(request.repository ? fill(say("%1: %2", "%1：%2"), *request.repository, request.title) : request.title)
        .onAppear([this] { begin(); });
}

View DialogView::head() const {
    QColor color = styleColor(request.style);
    View message = Text(request.message).font(pt(12.5)).color(chrome().textSecondary);
    // With a message, which may be long and scroll, the icon stays at the top beside the title;
    // without one it is centred.
    return HStack({.spacing = 14, .align = request.message.isEmpty() ? Align::Center : Align::Top}, {
        Symbol(request.symbol, pt(17), Semibold).color(color)
            .frame({len(38), len(38)}).background(faded(color, 0.15), Shape::Ellipse),
        VStack({.spacing = 6, .align = Align::Left}, {
            request.repository ? Text(*request.repository).font(pt(12.5), Medium).color(color).lines(1) : nothing,
            Text(request.title).font(pt(15), Semibold).color(chrome().textPrimary).rigid(false, true),
            request.message.isEmpty() ? nothing : Scroll(message, {.hugsContent = true, .bars = Bars::Always}),
        }).expandWidth(Align::Left),
    });
}

View DialogView::choices() {
    auto& c = chrome();
    Views rows;
    for (int i = 0; i < request.choices.size(); i++) {
        auto& choice = request.choices[i];
        bool picked = request.choice == i;
        if (i > 0) rows.push_back(Fill(c.hairline).frame({.height = 1}).padding({.left = 36}));
        View face = HStack({.spacing = 10, .align = Align::Top}, {
            Stroke(picked ? c.accent : c.textTertiary, picked ? len(4.5) : 1.2, Shape::Ellipse)
                .frame({len(14), len(14)}).padding({.top = len(1.5)}),
            VStack({.spacing = 2, .align = Align::Left}, {
                Text(choice.title).font(pt(12.5), Semibold).color(c.textPrimary),
                choice.detail.isEmpty() ? nothing : Text(choice.detail).font(pt(11.5)).color(c.textSecondary).rigid(false, true),
            }),
            Spacer(0),
        }).padding(12, 8);
        rows.push_back(PlainButton{.label = face, .shape = 9, .action = [this, i] { store->pickDialogChoice(i); }}
                           .selected(picked).id(i));
    }
    // The arrow keys can pick a choice outside the visible part, so the list scrolls after each
    // change as well as at the start. It finds the row by its id, which is the index of the
    // choice.
    const auto reveal = [this] { scroller.revealId(request.choice); };
    return Scroll(VStack({.spacing = 0}, rows), {.hugsContent = true, .bars = Bars::Always, .scroller = scroller})
        .onAppear(reveal).onChange(request.choice, reveal)
        .background(c.chip, 9).clip(9);
}

View DialogView::input(const DialogRequest::Input& input, Field which) {
    auto& c = chrome();
    bool isFirst = which == Field::first;
    // Writing goes through type() or typeSecond(), not straight into the state, so that each
    // change also updates the proposal or ends it.
    Binding<QString> typed([this, isFirst] { return isFirst ? *text : *secondText; },
                           [this, isFirst](const QString& now) { isFirst ? type(now) : typeSecond(now); });
    QString current = typed;
    // An untouched second field that follows a blank first one shows no problem yet, and neither
    // does a blank field. This holds back only the message and the border: accepts() asks
    // problemWith itself, so the confirming button can be disabled with no message shown.
    const bool waitsForFirst = !isFirst && input.follows && !secondEdited && trimBlanks(*text).isEmpty();
    auto problem = waitsForFirst || trimBlanks(current).isEmpty() ? std::nullopt : input.problemWith(current);
    QColor border = problem ? faded(c.removed, 0.8) : *focusedField == which ? faded(c.accent, 0.7) : QColor(Qt::transparent);

    TextField field{
        .text = typed,
        .placeholder = input.placeholder,
        .font = qorv::font(pt(13)),
        .focusToken = isFirst ? *firstToken : *secondToken,
        .selection = input.selection,
        .onSubmit = [this, which] { submit(which); },
        .onCancel = [this] { cancel(); },
        .onFocusChange = [this, which](bool has) {
            // When the keyboard moves between the fields, the new one may report before the old
            // one does. A loss therefore clears `focusedField` only if it still names this field;
            // otherwise it would wipe out the newer entry.
            if (has) focusedField = which;
            else if (*focusedField == which) focusedField = std::nullopt;
        },
        // A screen reader reads out the field alone, so its name has to say what the dialog asks.
        .name = (isFirst ? request.title + say(", ", "，") : QString()) + input.label.value_or(input.placeholder),
        .isHidden = input.isHidden,
    };
    DialogButton choose{
        .title = say("Choose…", "选择…"),
        .action = [this, which, message = input.pickParent.value_or(QString())] { chooseFolder(message, which); },
    };
    // Without a problem the last row holds a space, which keeps its height, so the dialog does not
    // jump as messages come and go.
    return VStack({.spacing = 5, .align = Align::Left}, {
        input.label ? Text(*input.label).font(pt(11.5), Medium).color(c.textSecondary) : nothing,
        HStack({.spacing = 8}, {
            field.padding(10, 0).frame({.height = len(30)}).background(c.chip, 7).border(border, 1.5, 7),
            input.pickParent ? View(choose).rigid() : nothing,
        }),
        Text(problem.value_or(" ")).font(pt(11)).color(c.removed).lines(1),
    });
}

// A hook may print tens of thousands of lines before it says at the end why it refuses; laying them out would hold the window.
static QString shownPart(const QString& output) {
    // An output of 203 lines stays whole. One of 204 becomes 50 lines, the three of the gap, which
    // reports 4 left out, and the last 150: again 203. More would be lost than gained by cutting
    // any earlier.
    constexpr qsizetype first = 50, last = 150, longest = 1000;
    QStringList lines = output.split('\n');
    if (lines.size() > first + last + 3) {  // the gap takes three itself
        const QString gap = fill(say("… %1 lines are left out here …", "… 此处省略 %1 行 …"), lines.size() - first - last);
        lines = lines.first(first) + QStringList{"", gap, ""} + lines.last(last);
    }
    // The limit on lines does not help against a single enormous one, so each is also cut to
    // `longest` characters.
    for (QString& line : lines)
        if (line.size() > longest) line = line.first(longest) + u'…';
    return lines.join('\n');
}

View DialogView::output() const {
    const QString shown = shownPart(*request.output);
    View text = Text(shown).font(codeTextFont(11.5)).color(chrome().textSecondary).selectable();
    return ScrollBox{
        // The reason mostly stands in the last lines, while screen readers begin with the first.
        .name = fill(say("Output, which ends with: %1", "输出，末尾是：%1"), shown.section('\n', -5)),
        .content = text.expandWidth(Align::Left).padding(10),
        .most = 180,
        .beginsAtEnd = true,
    };
}

View DialogView::buttons() {
    // The picked choice counts as well as the style, so the button can change colour as the user
    // moves through the choices. With no choices, value() returns a default one instead of reading
    // past the end.
    bool destructive = request.style == DialogRequest::Style::destructive || request.choices.value(request.choice).destructive;
    return HStack({.spacing = 10}, {
        Spacer(),
        request.cancelTitle
            ? View(DialogButton{.title = *request.cancelTitle, .keys = "Esc", .action = [this] { cancel(); }})
            : nothing,
        request.alternateTitle
            ? View(DialogButton{.title = *request.alternateTitle, .action = [this] { store->takeDialogAlternate(); }})
            : nothing,
        DialogButton{
            .title = request.confirmTitle,
            .keys = "↩",
            .style = destructive ? DialogButton::Style::destructive : DialogButton::Style::primary,
            .isEnabled = accepts(),
            .action = [this] { confirm(); },
        },
    });
}

// ---------------------------------------------------------------------------------------------------- Texts

void DialogView::begin() {
    if (!request.input) return;
    text = request.input->text;
    // When the first field is already filled in, with nothing in it to be selected, and the second
    // is hidden, the hidden one is what remains to be typed, so it gets the keyboard.
    const bool isNameKnown =
        !text->isEmpty() && !request.input->selection && request.secondInput && request.secondInput->isHidden;
    (isNameKnown ? secondToken : firstToken) = FocusToken::next();
    if (!request.secondInput) return;
    // This needs `text` to be set already, as both calls may reach followed(), which reads it. An
    // empty second field starts with the proposal. A text of its own that differs from the
    // proposal counts as edited from the start, so typing in the first field will not overwrite
    // it.
    QString own = request.secondInput->text;
    if (own.isEmpty()) type(text);
    else typeSecond(own);
}

void DialogView::type(const QString& now) {
    text = now;
    if (request.secondInput && request.secondInput->follows && !secondEdited) secondText = followed();
}

// The text that the second field proposes for the first one's, in the folder that was chosen for it.
QString DialogView::followed() const {
    // Callers must have checked that `follows` is set. With "/work" chosen, a proposal of
    // "/home/kit" becomes "/work/kit", and an empty one gives "/work/", ready for a name.
    const QString proposed = request.secondInput->follows(trimBlanks(*text).toString());
    if (chosenParent->isEmpty()) return proposed;
    return proposed.isEmpty() ? *chosenParent + '/' : join(*chosenParent, lastName(proposed));
}

void DialogView::typeSecond(const QString& now) {
    secondText = now;
    // Text equal to the proposal does not count as an edit, so the field goes on following. Once
    // `secondEdited` is true, typing the proposal again does not turn it back.
    if (request.secondInput->follows && now != followed()) secondEdited = true;
}

bool DialogView::accepts() const { return !hasProblem(request.input, text) && !hasProblem(request.secondInput, secondText); }

// Confirms the dialog. If a text is not valid, its field gets the keyboard instead.
void DialogView::submit(Field from) {
    // With a second text that is still refused, Return in the first field moves the keyboard there
    // instead of answering.
    if (from == Field::first && hasProblem(request.secondInput, secondText)) secondToken = FocusToken::next();
    else if (from == Field::second && hasProblem(request.input, text)) firstToken = FocusToken::next();
    else confirm();
}

void DialogView::chooseFolder(const QString& message, Field which) {
    auto& typed = which == Field::first ? text : secondText;
    QString path = expandHome(typed);
    OpenPanel panel{.title = message, .button = say("Choose", "选择"), .folders = true,
                    .start = path.isEmpty() ? path : parentPath(path)};
    openPanel(panel, store->window, alive([this, &typed, path](const QStringList& chosen) {
        if (chosen.isEmpty()) return;
        // While the second field still follows, only the folder is remembered and the name stays a
        // proposal. Typing in the first field later changes the name but keeps the chosen folder.
        if (&typed == &secondText && request.secondInput->follows && !secondEdited) {
            chosenParent = chosen[0];
            secondText = followed();
            return;
        }
        // The choice replaces the folder and keeps the name: "/home/kit" with "/work" chosen
        // becomes "/work/kit".
        typed = typed->isEmpty() ? chosen[0] : join(chosen[0], lastName(path));
        secondEdited = true;
    }));
}

// ---------------------------------------------------------------------------------------------------- Answers

bool DialogView::handleKey(const InputEvent& event) {
    switch (event.key) {
        case Key::Return:
            if (!event.repeat) confirm();          // a held key must not answer the next dialog
            return true;
        case Key::Down:
        case Key::Up:
            if (request.choices.isEmpty()) return false;
            // The index is passed on without being limited here: Up on the first choice hands
            // pickDialogChoice -1.
            store->pickDialogChoice(request.choice + (event.key == Key::Down ? 1 : -1));
            return true;
        default: return false;
    }
}

void DialogView::confirm() { store->answerDialog(true, *text, *secondText); }
void DialogView::cancel() { store->answerDialog(false); }

}  // namespace qorv
