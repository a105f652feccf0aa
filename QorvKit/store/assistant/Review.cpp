/*
 * Has the AI tool review a commit in a terminal tab. The commit is read in the background and
 * written with its instructions to a private file, then a tab opens whose script feeds that file
 * to the command and goes on as the user's shell. The tab shares ownership of the file, which is
 * deleted with its last owner. Without a command the user is asked first, and the same call is
 * made again afterwards.
 */
#include "store/assistant/Review.h"

#include "git/Git.h"
#include "git/WorkingTree.h"
#include "git/branches/History.h"
#include "platform/desktop/edition.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "settings/TerminalSettings.h"
#include "settings/ToolSettings.h"
#include "store/AppStore.h"
#include "store/assistant/AICommand.h"
#include "store/assistant/Prompts.h"
#include "store/assistant/Questions.h"
#include "store/sync/Activity.h"
#include "store/terminals/TerminalManager.h"
#include "terminal/Shell.h"

namespace qorv::Review {

namespace {

// What a tab reads. It belongs to that tab alone and goes with it, so no other review can change it. Nothing of the repository's
// could lead it elsewhere: it lies in a private folder of this computer.
struct PromptFile {
    // Mode 0600 lets just the user read and write the file, which holds the content of the commit.
    explicit PromptFile(const QByteArray& text) { files::createFile(path, text, 0600); }
    ~PromptFile() {
        // Errors are swallowed because a destructor must not throw.
        quietly([&] { files::removeItem(folder); });         // what stays goes with the folder of this process
    }
    // A copy would delete the folder while the other object still names a file in it; sharing goes
    // through shared_ptr.
    PromptFile(const PromptFile&) = delete;
    PromptFile& operator=(const PromptFile&) = delete;

    // The order matters: folder is initialized first, and path is built from it. Both are ready
    // when the constructor's body writes the file.
    const QString folder = newLocalFolder(), path = join(folder, "QORVEL_REVIEW.md");
};

QStringList wordsOf(const Shell::Launch& shell) {
    // A login shell is started with -l in place of its listed arguments.
    return QStringList(shell.executable) + (shell.login ? QStringList("-l") : shell.arguments);
}

// Blocks.
std::shared_ptr<PromptFile> preparedFile(const QString& hash, const Location& repo, bool inChinese) {
    // For a merge, -m with --first-parent shows what it brought into the branch, as a plain diff
    // against the first parent. Without colors and external diff tools the text does not depend on
    // the user's Git settings for these.
    const LimitedText commit = Git::beginning({"show", "-m", "--first-parent", "--no-color", "--no-ext-diff", "--stat", "--patch",
                                               "-M", "--format=fuller", hash},
                                              repo);
    return std::make_shared<PromptFile>(Prompts::review(commit, inChinese).toUtf8());
}

void notPrepared(AppStore& store, const Error& problem) {
    store.showToast(fill(say("Could not prepare the review: %1", "没能准备审查：%1"), problem.text));
}

// Takes its arguments by value, as they have to outlive the caller while the coroutine is
// suspended.
Task<> run(AppStore& store, QString hash, std::shared_ptr<Project> project, QString command) {
    std::shared_ptr<PromptFile> file;
    try {
        // The language is read here, before the work moves to the background.
        file = co_await background(
            [hash, repo = project->url, chinese = usesChinese()] { return preparedFile(hash, repo, chinese); });
    } catch (const Error& error) {
        co_return notPrepared(store, error);
    }
    const auto shell = Shell::launch(store.settings.terminals.terminalShell.peek());
    // The tab gets its own share of the file through kept. This function's share ends on return,
    // and without the other one the file would be gone before the command could read it.
    store.terminals->open(project->id, project->url, TerminalStart{
        .line = Prompts::reviewScript(command, file->path, wordsOf(shell)),
        .banner = fill(say("Reviewing %1 with %2…", "正在用 %2 审查 %1…"), hash.left(7), AICommand::displayName(command)),
        .kept = file,
    });
}

}  // namespace

void ofCommit(AppStore& store, const QString& hash, Project& project) {
    if (edition() == Edition::appStore) return;
    // Keeps the project alive while the dialog is open or the commit is being read, even if it is
    // removed from the store meanwhile.
    const auto kept = project.shared_from_this();
    const auto command = store.settings.tools.aiCommand.peek();
    if (!command) return askForAICommand(store, [&store, hash, kept] { ofCommit(store, hash, *kept); });
    spawn(store.weak_from_this(), [&store, hash, kept, command] { return run(store, hash, kept, *command); });
}

void ofLatestCommit(AppStore& store) {
    if (!store.selectedProject()) return;
    spawn(store.weak_from_this(), [&store, project = store.selectedProject()->shared_from_this()]() -> Task<> {
        // Three outcomes: reading failed, the hash of the latest commit, or success without a hash
        // in a repository that has no commits.
        const auto head = co_await Activity::attempt([repo = project->url] { return WorkingTree::head(repo); });
        if (!head) notPrepared(store, *head.problem);
        else if (*head) ofCommit(store, **head, *project);
        else store.showToast(say("There are no commits yet", "还没有提交"));
    });
}

Menu menuItem(AppStore& store, const QString& hash, Project& project) {
    if (edition() == Edition::appStore) return {};
    // Names the tool when a command is set, otherwise a plain "AI"; choosing the item then leads
    // to the question for the command.
    const auto& command = store.settings.tools.aiCommand.peek();
    const QString tool = command ? AICommand::displayName(*command) : QStringLiteral("AI");
    return {{.title = fill(say("Review with %1", "用 %1 审查"), tool),
             .run = [&store, hash, kept = project.shared_from_this()] { ofCommit(store, hash, *kept); }}};
}

}  // namespace qorv::Review
