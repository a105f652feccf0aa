/*
 * Builds the menus that narrow the log to an author or to branches. Both mark the present choice
 * and list up to thirty entries of a kind, followed by a note on how to reach the rest.
 * authorMenu() works on lists that are there already, while popUpAuthorMenu() loads them first and
 * then opens it. The author entries call back through `pick`; the branch entries act on the
 * project, which they keep alive.
 */
#include "ui/log/LogMenus.h"

#include "model/CommitLog.h"
#include "model/Project.h"
#include "platform/text/language.h"
#include "platform/text/shown.h"
#include "platform/text/text.h"

namespace qorv {

constexpr qsizetype mostItems = 30;                // of a kind

// An entry that cannot be chosen, used for headings and hints.
static MenuItem note(const QString& text) {
    return {.title = text, .enabled = [] { return false; }};
}

QString shownName(const LogAuthor& author) { return shownLine((author.name.isEmpty() ? author.email : author.name).toUtf8()); }

static QString nameAndAddress(const LogAuthor& author) {
    return author.name.isEmpty() || author.email.isEmpty() ? shownName(author) : author.name + " <" + author.email + '>';
}

Menu authorMenu(const QList<LogAuthor>& authors, const std::optional<LogAuthor>& me, const std::optional<LogAuthor>& current,
                const std::function<void(const std::optional<LogAuthor>&)>& pick) {
    const auto item = [&](const QString& title, const std::optional<LogAuthor>& author) {
        // With both given they must be the same person. With neither, this is "All Authors" and
        // nothing is filtered, so it is checked; with one of them it is not.
        const bool isPicked = author && current ? author->isSame(*current) : !author && !current;
        return MenuItem{.title = title, .run = [pick, author] { pick(author); }, .checked = isPicked};
    };
    Menu menu{item(say("All Authors", "所有作者"), {})};
    if (me) {
        menu.push_back(MenuItem::separator());
        menu.push_back(item(fill(say("Me (%1)", "我（%1）"), shownName(*me)), me));
    }
    menu.push_back(authors.isEmpty() ? note(say("Reading the authors…", "正在读取作者…")) : MenuItem::separator());
    QHash<QString, int> names;
    // Counted over all authors, not just the thirty shown, so that a name shared with somebody
    // further down gets its address too.
    for (const auto& author : authors) names[shownName(author)]++;
    for (const auto& author : authors.first(qMin(mostItems, authors.size()))) {
        const QString name = names[shownName(author)] > 1 ? nameAndAddress(author) : shownName(author);
        menu.push_back(item(author.commits > 0 ? fill("%1  ·  %2", name, author.commits) : name, author));
    }
    if (const auto more = authors.size() - mostItems; more > 0) {
        menu.push_back(note(fill(say("%1 more: type a name in the search field", "还有 %1 位：在搜索框里输入名字"), more)));
    }
    return menu;
}

void popUpAuthorMenu(const std::shared_ptr<void>& owner, CommitLog& log, const std::optional<LogAuthor>& current,
                     const std::function<void(const std::optional<LogAuthor>&)>& pick) {
    // `log` is held by reference, which is good only as long as `owner` is kept. The place is
    // taken now and not after the loading, when the pointer may be elsewhere.
    spawn(owner, [&log, current, pick, place = MenuPlace()]() -> Task<> {
        co_await log.loadAuthors();
        place.popUp(authorMenu(log.authors.peek(), log.me.peek(), current, pick));
    });
}

// The latest ones of a kind.
static void appendRefs(Menu& menu, const QString& title, GitRef::Kind kind, const QList<GitRef>& refs,
                       const std::shared_ptr<Project>& project) {
    qsizetype count = 0;
    for (const auto& ref : refs) {
        // The count rises only for refs of this kind, and goes on past the limit. Of 34 local
        // branches 30 are listed, and the note below tells of 34 - 30 = 4 more.
        if (ref.kind != kind || count++ >= mostItems) continue;
        // The heading waits for the first match, so a kind without refs leaves neither a heading
        // nor a line.
        if (count == 1) {
            menu.push_back(MenuItem::separator());
            menu.push_back(note(title));
        }
        menu.push_back({.title = ref.shortName,
                        .run = [project, name = ref.name] { project->toggleLogRef(name); },
                        .checked = project->log.query.peek().refs.contains(ref.name)});
    }
    if (count <= mostItems) return;
    menu.push_back(note(fill(say("%1 more: Ctrl-click branches in the Git graph", "还有 %1 个：在 Git 树的分支列表里按 Ctrl 点选"),
                             count - mostItems)));
}

Menu branchFilterMenu(const std::shared_ptr<Project>& project, const QList<GitRef>& refs) {
    const LogQuery& query = project->log.query.peek();
    // While a range is compared, neither entry is checked, even with no refs chosen.
    const bool showsAll = query.showsAllBranches() && !query.range, showsCurrent = query.refs.isEmpty() && !query.range;
    Menu menu{
        {.title = say("Current Branch", "当前分支"), .run = [project] { project->showCurrentBranch(); }, .checked = showsCurrent},
        {.title = say("All Branches", "所有分支"), .run = [project] { project->showAllBranches(); }, .checked = showsAll},
    };
    appendRefs(menu, say("Local Branches", "本地分支"), GitRef::Kind::local, refs, project);
    appendRefs(menu, say("Remote Branches", "远程分支"), GitRef::Kind::remote, refs, project);
    return menu;
}

}  // namespace qorv
