/*
 * Turns the reports of commit rows, that the pointer came or went, into one floating card. hover()
 * keeps the row in `next` and watches the input; begin() moves it into a task that waits, gets the
 * rest of the message through bodyOf() and has present() build the card. `current` names the
 * commit from hover() until hide(), which ends the task, the kept row, the watching and the card
 * together, so that the next row starts from nothing.
 */
#include "ui/log/CommitHoverCard.h"

#include "git/history/Emoji.h"
#include "git/history/Log.h"
#include "platform/text/dates.h"
#include "platform/text/language.h"
#include "platform/text/shown.h"
#include "platform/text/text.h"
#include "platform/windows/window.h"
#include "themes/ChromeColors.h"
#include "themes/CodeFont.h"
#include "ui/log/AuthorAvatar.h"
#include "view/host.h"

namespace qorv {

using namespace view;

namespace {

constexpr qsizetype mostBodies = 500;

struct CommitCardView : Component {
    Commit commit;
    QString details;
    Settings::AuthorAvatars avatars;
    bool onGitHub;

    View body() {
        auto& c = chrome();
        const QString subject = commit.subject.isEmpty() ? commit.hash.left(7) : replaceEmojiShortcodes(commit.subject);
        return VStack({.spacing = 6, .align = Align::Left}, {
            Text(subject).font(pt(12.5), Semibold).color(c.textPrimary),
            details.isEmpty() ? nothing : Text(replaceEmojiShortcodes(details)).font(pt(12)).color(c.textSecondary).lines(24),
            Fill(c.hairline).frame({.height = 1}).padding(0, 1),
            author(),
            date(),
            Text(commit.hash).font(codeTextFont(10.5)).color(c.accent).lines(1),
        }).padding(12, 10).frame({.width = len(420)}).background(c.elevated, 9).border(c.hairline, 1, 9);
    }

    View author() const {
        const QString address = commit.email.isEmpty() ? QString() : " <" + commit.email + '>';
        return HStack({.spacing = 5}, {
            CommitAvatar(commit, avatars, onGitHub, 16),
            Text(commit.author + address).font(pt(11)).color(chrome().textSecondary).lines(1).elide(Qt::ElideMiddle),
        });
    }

    View date() const {
        const QString age = relativeDateText(commit.date, QDateTime::currentDateTimeUtc(), usesChinese());
        return HStack({.spacing = 6}, {Text(dateTime(commit.date)), age.isEmpty() ? nothing : Text('(' + age + ')')})
            .font(pt(11)).color(chrome().textTertiary).lines(1);
    }
};

}  // namespace

QString messageBody(const QString& message) {
    // Windows line ends go first: "Fix\r\n\r\nWhy" has no "\n\n" to find until they are replaced.
    // That message then gives "Why"; one without an empty line gives an empty text.
    const QString text = trim(QString(message).replace("\r\n", "\n")).toString();
    const qsizetype gap = text.indexOf("\n\n");
    return gap < 0 ? QString() : trim(QStringView(text).sliced(gap + 2)).toString();
}

CommitHoverCard& CommitHoverCard::shared() {
    static auto& only = *new CommitHoverCard;
    return only;
}

CommitHoverCard::CommitHoverCard() {
    card.hidden = [this] { hide(); };
}

void CommitHoverCard::hover(const Commit& commit, const std::optional<Location>& root, bool hovering,
                            Settings::AuthorAvatars avatars, bool onGitHub) {
    // If row B reports the pointer before row A reports that it left, `current` is B and A's late
    // report compares false with false, so it ends here.
    if (hovering == (current == commit.hash)) return;          // the pointer is on another row by now, whose card stays
    hide();
    if (!hovering) return;
    current = commit.hash;
    next = {commit, root, avatars, onGitHub};
    // Not over the menu that a click opens, nor while somebody types.
    const auto all = InputEvent::MouseMove | InputEvent::MouseDown | InputEvent::KeyDown | InputEvent::Wheel;
    monitor.emplace(all, [this](const InputEvent& event) {
        event.type == InputEvent::MouseMove ? begin() : hide();
        return false;
    });
    if (!lastPointerPlace().isIdle) begin();
}

void CommitHoverCard::begin() {
    // Emptying `next` makes later moves over the same row do nothing, so they do not start the
    // wait again.
    if (next) pending.replace([this, row = *std::exchange(next, {})] { return wait(row); });
}

void CommitHoverCard::hide() {
    pending.cancel();
    next.reset();
    // Otherwise the same row would count as served already when the pointer comes back to it.
    current.reset();
    monitor.reset();
    card.hide();
}

Task<> CommitHoverCard::wait(Hovered hovered) {
    // hide() cancels this wait, so rows that the pointer merely crosses cost no reading from Git.
    co_await sleepFor(std::chrono::milliseconds(500));
    const QString body = co_await bodyOf(hovered);
    present(hovered, body);
}

// Takes the row by value, so that a copy lives in the coroutine's frame while the background work
// refers to it. The empty text given without a root or after an error is not kept, so a later
// hover tries again.
Task<QString> CommitHoverCard::bodyOf(Hovered hovered) {
    const QString hash = hovered.commit.hash;
    if (const auto known = bodies.constFind(hash); known != bodies.constEnd()) co_return *known;
    if (!hovered.root) co_return QString();
    QString body;
    try {
        body = co_await background([&] { return shownText(messageBody(Git::message(hash, *hovered.root))); });
    } catch (const Error&) {
        co_return QString();                       // the card still has all that the list knows
    }
    // At 500 bodies the whole store is emptied and starts anew, which bounds it without tracking
    // their age.
    if (bodies.size() >= mostBodies) bodies.clear();
    bodies.insert(hash, body);
    co_return body;
}

void CommitHoverCard::present(const Hovered& hovered, const QString& body) {
    const auto pointer = lastPointerPlace();
    if (!pointer.window || !appActive()) return hide();
    auto* content = new Host(CommitCardView{
        .commit = hovered.commit, .details = body, .avatars = hovered.avatars, .onGitHub = hovered.onGitHub});
    content->resize(content->sizeHint());
    card.show(content, *pointer.window, pointer.pos);
}

}  // namespace qorv
