/*
 * Builds the messages that replace the rows of a list or stand beside them. `EmptyListState`,
 * `UnreadableState` and `ForeignRepository` pass a symbol, a title and further lines to `state`,
 * which lays them out for the height there is. For a repository that cannot be read,
 * `UnreadableState` and `unreadableTip` both look for a command in the hint from `Git`, and the
 * error text itself is shown when there is none.
 */
#include "ui/controls/EmptyListState.h"

#include "git/Repositories.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"

namespace qorv {

using namespace view;

// In a low list the words matter more than the symbol, and where even they have no room they can be scrolled.
static View state(const QString& symbol, const QString& title, const Views& below) {
    auto& c = chrome();
    Views words = {Text(title).font(pt(13), Medium).color(c.textSecondary).textAlign(Align::Center).lines(3)};
    words.insert(words.end(), below.begin(), below.end());
    const View text = VStack({.spacing = 8}, words);
    const View low = text.padding(24, 8).expandWidth();
    return FirstThatFits(Qt::Vertical, {
        VStack({.spacing = 8}, {Symbol(symbol, pt(28), Light).color(c.textTertiary), text}).padding(24),
        low,
        Scroll(low),
    }).expand();
}

// Sets no limit of lines, since the callers differ: 4 for a detail, 12 for an error.
static View explanation(const QString& text) {
    return Text(text).font(pt(11.5)).color(chrome().textTertiary).textAlign(Align::Center);
}

View EmptyListState(const QString& symbol, const QString& title, const QString& detail) {
    return state(symbol, title, {detail.isEmpty() ? nothing : explanation(detail).lines(4)});
}

static QString ownedByOther() {
    return say("Git won't open this repository: it belongs to another user", "Git 拒绝打开这个仓库：它属于另一个用户");
}

// Git refuses what belongs to another user until a command has been run, which nobody types by hand.
struct ForeignRepository : Component {
    // The same string is shown and copied, so what is pasted is what was read.
    QString command;
    Provided<AppStore> store = {};

    // The button only copies the command; nothing here runs it.
    View body() {
        auto& c = chrome();
        View face = Text(say("Copy the command that trusts it", "复制信任它的命令")).font(pt(12), Medium).color(c.textPrimary)
            .textAlign(Align::Center).padding(11, 5).background(c.chip, 6);
        return state("lock.fill", ownedByOther(),
                     {Text(command).font(pt(11), Regular, Design::Mono).color(c.textSecondary).selectable(),
                      PlainButton{.label = face, .shape = 6, .action = [this] { store->copyToPasteboard(command); }}});
    }
};

View UnreadableState(const QString& error, const Location& repository) {
    // A hint may come without a command. There is then nothing to copy, so the general state with
    // the error follows.
    const auto problem = Git::unsafeDirectoryHint(error, repository);
    if (problem && problem->command) return ForeignRepository{.command = *problem->command};
    return state("exclamationmark.triangle", say("Could not read repository", "无法读取仓库"),
                 {explanation(error).lines(12).selectable()});
}

// The test has to stay the same as in `UnreadableState`, or the mark and the list would give
// different reasons for one error.
QString unreadableTip(const QString& error, const Location& repository) {
    const auto problem = Git::unsafeDirectoryHint(error, repository);
    return problem && problem->command ? ownedByOther() : error;
}

// The text takes the remaining width, so it starts right after the symbol instead of being centred
// like the states above.
View UnreadPart(const QString& problem) {
    return HStack({.spacing = 6}, {
        Symbol("exclamationmark.triangle", pt(10)),
        Text(problem).lines(3).expandWidth(Align::Left),
    }).font(pt(11)).color(chrome().textSecondary).padding(14, 6);
}

}  // namespace qorv
