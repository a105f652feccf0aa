#include "app/Leaving.h"

#include "model/Project.h"
#include "model/TypedText.h"
#include "model/UnsavedTexts.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/tasks/tasks.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/LateDialogs.h"
#include "store/ProjectNames.h"
#include "store/terminals/RunningPrograms.h"
#include "store/terminals/TerminalManager.h"
#include "terminal/TerminalSession.h"

namespace qorv {

using namespace std::chrono_literals;

namespace {

using Items = QList<DialogRequest::Item>;

struct Words {
    QString question, leaving, leave;              // "Quit Qorvel?", "Quitting", "Quit"
};

Words wordsOf(Leaving how) {
    switch (how) {
        case Leaving::closing: return {say("Close this window?", "关闭这个窗口？"), say("Closing", "关闭"), say("Close", "关闭")};
        case Leaving::quitting: return {say("Quit Qorvel?", "退出 Qorvel？"), say("Quitting", "退出"), say("Quit", "退出")};
        case Leaving::restarting: return {say("Restart Qorvel?", "重启 Qorvel？"), say("Restarting", "重启"), say("Restart", "重启")};
    }
    return {};
}

// Commits whose hooks are still running. One that waits for a passphrase doesn't count: its dialog is open, and without an answer
// it ends by itself.
Items unfinishedCommits(const AppStore& store) {
    Items items;
    for (const auto& project : store.projects.peek()) {
        if (project->work->isCommitting.peek() && !project->work->awaitsUser())
            items.append({.title = project->name.peek(), .symbol = "checkmark.circle"});
    }
    return items;
}

// Pushes that are still running. Fetches don't count: to end one loses nothing.
Items unfinishedPushes(const AppStore& store) {
    Items items;
    for (const auto& project : store.projects.peek()) {
        const auto& activity = project->work->activity.peek();
        if (activity && activity->sends && !project->work->awaitsUser())
            items.append({.title = project->name.peek(), .detail = activity->title, .symbol = "arrow.up.circle"});
    }
    return items;
}

// Texts that would be lost: neither their file nor the private copy has them, which would bring them back at the next start. Each
// is listed for the first window that knows of it.
QList<Items> unsavedTexts(const QList<std::shared_ptr<AppStore>>& stores) {
    QList<Items> ofWindows;
    QList<Location> named;
    for (const auto& store : stores) {
        ofWindows.append(Items());
        for (const auto& text : store->viewer->typed->missing()) {
            const Location file = text.root.child(text.path);
            if (text.isSafe || named.contains(file)) continue;
            named.append(file);
            ofWindows.last().append({.title = shownPath(lastName(text.path)), .symbol = "doc.text"});
        }
    }
    return ofWindows;
}

Items programsIn(const TerminalTabs& busy, const AppStore& store) {
    Items items;
    for (const auto& tab : busy) {
        const Project* project = tab->projectID ? store.project(*tab->projectID) : nullptr;
        const QString place = project ? shownName(*project, store) : shownPath(tab->directory.name());
        items.append({.title = tab->processName.peek(), .detail = place, .symbol = "terminal"});
    }
    return items;
}

Task<> saveTexts(QList<std::shared_ptr<AppStore>> stores) {
    for (const auto& store : stores) store->viewer->typed->saveUnasked();
    co_await UnsavedTexts::all().secure();
}

// `problem` follows the question, `loss` the word for leaving.
DialogRequest warning(const Words& words, const QString& problem, const QString& loss, const Items& items) {
    return {
        .style = DialogRequest::Style::caution,
        .symbol = "exclamationmark.triangle",
        .title = words.question + problem,
        .message = words.leaving + loss,
        .items = items,
        .confirmTitle = fill(say("%1 Anyway", "仍然%1"), words.leave),
        .cancelTitle = say("Cancel", "取消"),
    };
}

DialogRequest aboutUnsaved(Leaving how, const Items& edits) {
    return warning(wordsOf(how), say(" Your latest changes could not be saved.", "最近的修改没能保存。"),
                   say(" discards them.", "会丢弃这些修改。"), edits);
}

DialogRequest aboutCommits(Leaving how, const Items& commits) {
    return warning(wordsOf(how), say(" A commit is still being made.", "还有提交正在进行。"),
                   say(" stops it; its message is kept.", "会停止提交，提交说明会保留。"), commits);
}

DialogRequest aboutPushes(Leaving how, const Items& pushes) {
    return warning(wordsOf(how), say(" Git is still sending to a server.", "Git 还在向服务器发送。"),
                   say(" stops it; the commits stay here.", "会停止发送，提交仍保留在本地。"), pushes);
}

DialogRequest aboutPrograms(Leaving how, const Items& programs) {
    const auto words = wordsOf(how);
    const auto running = programs.size() == 1
        ? say(" A terminal is still running a program.", "还有一个终端正在运行程序。")
        : fill(say(" %1 terminals are still running programs.", "还有 %1 个终端正在运行程序。"), programs.size());
    const auto loss = programs.size() == 1 ? say(" terminates it.", "会终止它。") : say(" terminates them.", "会终止它们。");
    auto question = warning(words, running, loss, programs);
    question.symbol = how == Leaving::closing ? "xmark.square" : "power";
    question.confirmTitle = words.leave;
    return question;
}

void stop(RepositoryWork& work, bool insists) {
    if (insists || !work.isStoppingCommit.peek()) work.stopCommit();
    const auto& activity = work.activity.peek();
    if (activity && activity->sends && (insists || !activity->isStopping)) work.stop();
}

// Stops commits and pushes before the program ends. Otherwise a hook that hangs would go on without us: the index would stay
// locked, and the files that it has put aside would never come back.
void stopGit(const QList<std::shared_ptr<AppStore>>& stores, const std::function<void()>& leave) {
    const auto isAtWork = [](const auto& store) {
        return !unfinishedCommits(*store).isEmpty() || !unfinishedPushes(*store).isEmpty();
    };
    if (std::ranges::none_of(stores, isAtWork)) return leave();
    spawn([stores, leave, isAtWork]() -> Task<> {
        // The first stop lets hooks bring back what they have put aside, the second ends them.
        for (int time = 0; time < 2; time++) {
            for (const auto& store : stores)
                for (const auto& project : store->projects.peek()) stop(*project->work, time > 0);
            const double limit = seconds() + 5;
            while (std::ranges::any_of(stores, isAtWork) && seconds() < limit)
                co_await sleepFor(50ms);
        }
        leave();
    });
}

}  // namespace

Task<> finishWriting(QList<std::shared_ptr<AppStore>> stores) {
    const auto tell = [stores] {
        for (const auto& store : stores) {
            const auto texts = store->viewer->typed->missing();
            const auto sent = std::ranges::find(texts, TextState::onItsWay, &TypedText::Missing::state);
            if (!unfinishedCommits(*store).isEmpty()) store->showToast(say("Waiting until the commit is made", "正在等待提交完成"));
            else if (!unfinishedPushes(*store).isEmpty())
                store->showToast(say("Waiting until Git has sent everything", "正在等待 Git 发送完成"));
            else if (sent != texts.end())
                store->showToast(fill(say("Waiting until %1 is saved", "正在等待 %1 保存完成"),
                                      shownPath(lastName(sent->path))));
        }
    };
    co_await saveTexts(stores);
    stores.first()->viewer->typed->saveLeft();
    tell();
    const auto telling = every(2s, 100ms, tell);           // a toast goes sooner than a host that hangs is given up
    for (const auto& store : stores) {
        const double limit = seconds() + 15;
        while (store->isWriting() && seconds() < limit) co_await sleepFor(50ms);
    }
    const auto isOnItsWay = [](const auto& store) { return store->viewer->typed->isOnItsWay(); };
    for (const double limit = seconds() + 1; std::ranges::any_of(stores, isOnItsWay) && seconds() < limit;)
        co_await sleepFor(20ms);
    const auto isBesideGit = [](const auto& store) { return store->viewer->typed->isBesideGit(); };
    for (const double limit = seconds() + 2; std::ranges::any_of(stores, isBesideGit) && seconds() < limit;)
        co_await sleepFor(50ms);                   // what isn't clear by then is looked for at the next start
    co_await saveTexts(stores);                    // somebody may have typed on
}

Task<> askToLeave(Leaving how, QList<std::shared_ptr<AppStore>> stores, std::function<void()> leave) {
    QList<Items> commits, pushes, programs;
    for (const auto& store : stores)
        programs.append(programsIn(co_await busyTerminals(store->terminals->sessions.peek()), *store));
    QList<int> told;
    for (const auto& store : stores) told.append(store->lateDialogs->latest());
    co_await finishWriting(stores);                // last, since nothing can be typed between this and the end
    // A user who has waited for a commit or a push must hear that it was refused.
    for (qsizetype i = 0; i < stores.size(); i++) {
        if (!stores[i]->lateDialogs->openRefusal(told[i])) continue;
        if (stores[i]->window) stores[i]->window->bringForward();
        co_return;
    }
    const auto isAsked = [&](const QList<Items>& ofWindows, DialogRequest (*ask)(Leaving, const Items&)) {
        Items all;
        for (const Items& items : ofWindows) all += items;
        if (all.isEmpty()) return false;
        const auto first = std::ranges::find_if_not(ofWindows, &Items::isEmpty) - ofWindows.begin();
        if (stores[first]->window) stores[first]->window->bringForward();
        auto question = ask(how, all);
        question.onConfirm = [stores, leave] { stopGit(stores, leave); };
        stores[first]->presentDialog(std::move(question));
        return true;
    };
    if (isAsked(unsavedTexts(stores), aboutUnsaved)) co_return;
    for (const auto& store : stores) commits.append(unfinishedCommits(*store));
    if (isAsked(commits, aboutCommits)) co_return;
    for (const auto& store : stores) pushes.append(unfinishedPushes(*store));
    if (isAsked(pushes, aboutPushes)) co_return;
    if (!isAsked(programs, aboutPrograms)) leave();
}

}  // namespace qorv
