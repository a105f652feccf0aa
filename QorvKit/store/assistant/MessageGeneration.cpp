/*
 * Turns the changes of the next commit into a commit message through the user's command line tool.
 * Toggle freezes what is shown into a numbered Order and spawns a task, which saves pending
 * typing, summarizes the changes in the background, builds the prompt, runs the command and hands
 * the answer to fillIn or the failure to report. The running work lives in
 * store.messageGeneration. Both endings compare its number with their own before they touch the
 * store, so stopped or replaced work changes nothing. Saving has to come before summarizing, or
 * the newest typing would be left out.
 */
#include "store/assistant/MessageGeneration.h"

#include "git/Git.h"
#include "git/committing/CommitSummary.h"
#include "model/ChangeList.h"
#include "model/Ticks.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/desktop/edition.h"
#include "platform/text/language.h"
#include "settings/ChangesSettings.h"
#include "settings/ToolSettings.h"
#include "store/AppStore.h"
#include "store/Groups.h"
#include "store/Undo.h"
#include "store/committing/Committing.h"
#include "store/assistant/AICommand.h"
#include "store/assistant/Prompts.h"
#include "store/assistant/Questions.h"
#include "store/groups/ShownGroup.h"

#include <algorithm>

namespace qorv {

namespace {

using Target = MessageGeneration::Target;

// The limit itself still passes: 30,000 bytes are sent without a question, 30,001 bring up the
// dialog.
constexpr qint64 sentUnasked = 30'000;             // bytes

// What one repository would commit, as it was when the work began. Whatever is ticked later does not change it.
struct Source {
    Location repo;
    QString label;                                 // when there are several
    // Both lists are passed on just for a repository that is not staging; otherwise the summary is
    // read from the index.
    QList<FileChange> whole;
    QList<WorkingTree::PartialFile> partial;
    bool isStaging = false, amend = false;
};

// Copied into the task, so a later change of selection, ticks or command does not reach work that
// has begun.
struct Order {
    Target target;
    int number;
    QString command;
    QList<Source> sources;
};

struct Changes {
    LimitedText text;
    QStringList recentSubjects;
};

// ---------------------------------------------------------------------------------------------------- What is described

std::optional<Target> shownTarget(const AppStore& store) {
    // An active group wins over the selected project, which is looked at when there is no group.
    if (const auto folder = Groups::activeGroup(store)) return MessageGeneration::ForGroup{*folder};
    if (const auto* project = store.selectedProject()) return MessageGeneration::ForProject{project->id};
    return {};
}

Source sourceOf(const Project& project, const QString& label, bool amend) {
    const Committing::Included files = Committing::included(project);
    return {.repo = project.url,
            .label = label,
            .whole = files.whole,
            .partial = files.inPart,
            .isStaging = project.isStaging(),
            .amend = amend};
}

QList<Source> sourcesOf(const AppStore& store, const Target& target) {
    QList<Source> sources;
    if (const auto* group = std::get_if<MessageGeneration::ForGroup>(&target)) {
        QList<Project*> members = Groups::projectsInGroup(store, group->folder);
        // Members without ticked changes go before the labels are chosen. Of three members with
        // one ticked, a single source remains and gets no label; with two ticked, both are
        // labelled.
        members.removeIf([](const Project* member) { return member->ticks.includedChanges().isEmpty(); });
        for (const auto* member : members)
            sources.append(sourceOf(*member, members.size() > 1 ? member->keySuffix(group->folder) : QString(), false));
    } else if (const auto* project = store.selectedProject();
               project && (project->messageBox.amends() || !project->ticks.includedChanges().isEmpty())) {
        // An amending project counts even with nothing ticked, because its last commit alone gives
        // something to describe. Sources of a group are made without amending.
        sources.append(sourceOf(*project, {}, project->messageBox.amends()));
    }
    return sources;
}

QStringList recentSubjects(const Location& repo) {
    try {
        // Output that ends in a line break leaves an empty last piece here; the prompt skips blank
        // subjects.
        return Git::run({"log", "--no-merges", "-n", "10", "--format=%s"}, repo).split('\n');
    } catch (const Error&) {
        return {};                                 // there are no commits yet
    }
}

// Blocks.
Changes changesOf(const QList<Source>& sources) {
    Changes changes;
    for (const Source& source : sources) {
        // Staged changes are asked for by repository alone, ticked ones by the two lists taken
        // when the work began. With amend set, both summaries are told so.
        const LimitedText text = source.isStaging
                                     ? WorkingTree::stagedSummary(source.amend, source.repo)
                                     : WorkingTree::tickedSummary(source.whole, source.partial, source.amend, source.repo);
        // Skipped before the separator and the label are written, so a repository without text
        // leaves no bare heading behind.
        if (text.isEmpty()) continue;
        // Separates this text from the one before. Two labelled sources a and b give "Repository
        // a:", its changes, a line break, "Repository b:" and its changes.
        if (!changes.text.isEmpty()) changes.text.append(QByteArrayView("\n"));
        if (!source.label.isEmpty()) changes.text.append(("Repository " + source.label + ":\n\n").toUtf8());
        changes.text.append(text);
    }
    // Needs at least one source, which toggle makes sure of. With several repositories the first
    // one sets the language and style for the shared message.
    changes.recentSubjects = recentSubjects(sources.first().repo);
    return changes;
}

// ---------------------------------------------------------------------------------------------------- The message

QString messageOf(const AppStore& store, const Target& target) {
    if (const auto* group = std::get_if<MessageGeneration::ForGroup>(&target))
        return store.group.messages.peek().value(group->folder);
    // The project is looked up by id each time, since it may be gone when the answer arrives; its
    // message then reads as empty.
    const auto* project = store.project(std::get<MessageGeneration::ForProject>(target).id);
    return project ? project->commitMessage.peek() : QString();
}

// Does nothing when the project no longer exists, so a late answer or undo needs no check of its
// own.
void setMessage(AppStore& store, const Target& target, const QString& message) {
    if (const auto* group = std::get_if<MessageGeneration::ForGroup>(&target)) {
        store.group.messages.modify([&](auto& messages) { messages[group->folder] = message; });
    } else if (auto* project = store.project(std::get<MessageGeneration::ForProject>(target).id)) {
        project->commitMessage.set(message);
    }
}

bool isCurrent(const AppStore& store, const Order& order) {
    const auto& running = store.messageGeneration.peek();
    // Compares numbers, not targets: stopping and starting again for the same project gives the
    // same target but a new number, and the first answer must not pass for the second.
    return running && running->number == order.number;
}

void fillIn(AppStore& store, const Order& order, const QString& message) {
    if (!isCurrent(store, order)) return;
    // Ends the running state before the message is written. From here on the next toggle starts
    // new work instead of stopping this one.
    store.messageGeneration.set({});
    const QString before = messageOf(store, order.target);
    setMessage(store, order.target, message);
    const QString done = fill(say("Commit message written by %1", "%1 写好了提交说明"), AICommand::displayName(order.command));
    // Nothing of the user's was overwritten, so a plain toast is enough and no undo is offered.
    if (before.trimmed().isEmpty() || before == message) return store.showToast(done);
    const auto takeBack = [&store, target = order.target, before, message] {
        // Takes the text back while it is still exactly the one written here. If the user has
        // edited it since, the edit stays.
        if (messageOf(store, target) == message) setMessage(store, target, before);
        return true;
    };
    Undo::tellUndoable(store, {.parts = {}, .summary = done, .takeBack = takeBack, .endsWithMessage = true});
}

void report(AppStore& store, const Order& order, const AICommand::Failure& failure) {
    // A failure of stopped or replaced work opens no dialog, and the state of newer work stays as
    // it is.
    if (!isCurrent(store, order)) return;
    store.messageGeneration.set({});
    // Shows the last 4000 characters of the tool's output, where the reason for a failure tends to
    // stand, and leaves that part out when there was no output. Confirming opens the command
    // dialog but does not start the work again.
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "exclamationmark.triangle",
        .title = fill(say("%1 could not write a commit message", "%1 没能写出提交说明"), AICommand::displayName(order.command)),
        .message = failure.text,
        .output = failure.output.isEmpty() ? std::nullopt : std::optional(lastCharacters(failure.output, 4000)),
        .confirmTitle = say("Change Command…", "更换命令…"),
        .cancelTitle = say("Close", "关闭"),
        .onConfirm = [&store] { askForAICommand(store); },
    });
}

AICommand::Failure nothingToDescribe(const Order& order) {
    // One staging repository among several is enough for the wording about staged changes.
    const bool isStaging = std::ranges::any_of(order.sources, &Source::isStaging);
    return {{.text = isStaging ? say("What is staged has no changes to describe.", "暂存区里没有可描述的改动。")
                               : say("The ticked files have no changes to describe.", "勾选的文件里没有可描述的改动。")}};
}

// None: the user does not want to send so much.
Task<std::optional<QString>> write(AppStore& store, Order order) {
    // The sources are copied into the closure, so the background work shares nothing with the
    // store.
    const Changes changes = co_await background([sources = order.sources] { return changesOf(sources); });
    // Files can be ticked or staged and still yield no text. Thrown as a Failure, this reaches the
    // same dialog as a failing command.
    if (changes.text.isEmpty()) throw nothingToDescribe(order);
    qsizetype budget = LimitedText::most;
    // Up to the limit the budget stays at LimitedText::most. For 50,000 bytes the user is asked,
    // and the answer becomes the budget: 30,000 for the short choice, LimitedText::most for the
    // full one.
    if (changes.text.size() > sentUnasked) {
        const auto allowed = co_await askToSend(store, changes.text.size(), order.command);
        if (!allowed) co_return std::nullopt;
        budget = *allowed;
    }
    const QByteArray prompt = Prompts::commitMessage(changes.text, changes.recentSubjects, usesChinese(), budget).toUtf8();
    // The command runs in the first repository, also when the changes come from several.
    const QString answer = co_await background([command = order.command, prompt, repo = order.sources.first().repo] {
        return AICommand::run(command, prompt, repo);
    });
    const auto message = AICommand::cleanOutput(answer);
    if (!message) {
        const QString name = AICommand::displayName(order.command);
        throw AICommand::Failure{{.text = fill(say("“%1” printed nothing.", "“%1”没有输出任何内容。"), name)}};
    }
    co_return message;
}

// Each way out ends the running state if the work is still current: a message through fillIn, a
// refused question by clearing it here, a failure through report. Clearing without the check would
// wipe out newer work that has taken the place.
Task<> generate(AppStore& store, Order order) {
    try {
        const auto message = co_await write(store, order);
        if (message) fillIn(store, order, *message);
        else if (isCurrent(store, order)) store.messageGeneration.set({});
    } catch (const AICommand::Failure& failure) {
        report(store, order, failure);
    } catch (const Error& error) {
        report(store, order, AICommand::Failure{error});
    }
}

// Why no message can be written now; nothing: it can.
std::optional<QString> hindrance(const AppStore& store, const Target& target) {
    const auto* project = store.selectedProject();
    const bool isForProject = std::holds_alternative<MessageGeneration::ForProject>(target);
    // The project can be used without a null check because shownTarget gives ForProject just when
    // one is selected. A group is not held back by an operation in one of its repositories.
    const auto operation = isForProject ? project->status->operation : std::nullopt;
    if (operation == RepoOperation::merge) return say("The merge has its message already", "合并已经有提交说明了");
    if (operation) return fill(say("A %1 is in progress", "正在进行%1"), operationName(*operation));
    return {};
}

}  // namespace

bool MessageGeneration::isRunning(const AppStore& store, const Target& target) {
    const auto& running = *store.messageGeneration;
    return running && running->target == target;
}

// Pressed again for the same target, it stops the work. For another target it stops the old work
// and goes on to start the new one, since one slot holds whatever runs. The command, a hindrance
// and empty sources are checked after that, so old work ends even if nothing new begins.
void MessageGeneration::toggle(AppStore& store) {
    const auto target = shownTarget(store);
    if (edition() == Edition::appStore || !target) return;
    if (const auto running = store.messageGeneration.peek()) {
        running->task.cancel();                    // whose end nobody waits for
        store.messageGeneration.set({});
        if (running->target == *target) return;
    }
    const auto command = store.settings.tools.aiCommand.peek();
    // Once a command is entered, toggle runs from the top and works out the target anew, as the
    // selection may have changed while the dialog was open.
    if (!command) return askForAICommand(store, [&store] { toggle(store); });
    if (const auto problem = hindrance(store, *target)) return store.showToast(*problem);

    if (sourcesOf(store, *target).isEmpty()) {
        return store.showToast(store.settings.changes.useStagingArea.peek() ? say("Stage the files to commit first", "先暂存要提交的文件")
                                                                    : say("Tick the files to commit", "先勾选要提交的文件"));
    }
    // Counts up across all targets and starts at 1, so no order has the default number 0.
    static int last = 0;
    const Order order{*target, ++last, *command, sourcesOf(store, *target)};
    // Its report names the repository, should another one be selected by then.
    const auto* group = std::get_if<MessageGeneration::ForGroup>(&*target);
    const QString place = group ? group->folder : store.selectedProject()->url.projectKey();
    // Has to be in place before spawn and lasts until the function returns.
    const ErrandScope part(Errand::current().about({.place = place, .work = {}}));
    // Repositories are saved one after another, and generate starts when the last one is done.
    const Job task = spawn(store.weak_from_this(), [&store, order]() -> Task<> {
        for (const auto& source : order.sources)               // what is being typed belongs to the changes
            co_await store.viewer->typed->saveWhole(source.repo);
        co_await generate(store, order);
    });
    // Stores the number that the task compares with its own, and the job that a later toggle
    // cancels.
    store.messageGeneration.set(MessageGeneration{*target, order.number, task});
}

}  // namespace qorv
