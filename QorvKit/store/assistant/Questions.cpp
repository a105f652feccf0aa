/*
 * Asks the two questions that can come before the tool runs: which command to use, and how much of
 * a long text to send. The first continues through a callback, the second suspends its caller
 * until a button is pressed. Both are dialogs presented by the store.
 */
#include "store/assistant/Questions.h"

#include "platform/tasks/answer.h"
#include "platform/text/language.h"
#include "platform/text/limitedtext.h"
#include "settings/ToolSettings.h"
#include "store/AppStore.h"
#include "store/LateDialogs.h"
#include "store/assistant/AICommand.h"

namespace qorv {

namespace {

// Equals the size up to which message generation sends without asking, so whenever the question
// appears this choice is shorter than the whole text.
constexpr qsizetype quick = 30'000;

// Rounds up to whole thousands: 30,000 bytes give 30 KB, 30,001 give 31 KB, and a single byte
// gives 1 KB rather than 0.
QString kilobytes(qint64 bytes) { return fill("%1 KB", (bytes + 999) / 1000); }

}  // namespace

void askForAICommand(AppStore& store, Action then) {
    // Taken before the action is moved into the callback below, after which it could no longer be
    // tested here.
    const bool goesOn = bool(then);
    store.presentDialog({
        .symbol = "sparkles",
        .title = say("AI command", "AI 命令"),
        .message = say(
            "A command that reads a prompt on its input and prints the answer, such as claude -p or codex exec -. It runs in the "
            "repository, with your shell's PATH; Qorvel itself stores no keys and sends nothing anywhere.\n\n"
            "Such tools may obey settings that lie in the folder: use them only where you trust what is in it.",
            "一条从标准输入读取提示词、输出回答的命令，例如 claude -p 或 codex exec -。它在仓库目录中运行，使用你的 shell 的 "
            "PATH；Qorvel 本身不保存任何密钥，也不向任何地方发送数据。\n\n这类工具可能会听从文件夹里自带的设置：只在你信任其内容的地方使用。"),
        .confirmTitle = goesOn ? say("Continue", "继续") : say("Save", "保存"),
        .cancelTitle = say("Cancel", "取消"),
        .input = DialogRequest::Input{.placeholder = "claude -p", .text = store.settings.tools.aiCommand.peek().value_or("")},
        .onConfirm = [&store, then = std::move(then)](const DialogRequest::Answer& answer) {
            // The setting is written before the action runs, because the action reads it again. An
            // empty text removes the command and goes nowhere, or the action would find none and
            // ask once more.
            store.settings.tools.aiCommand.set(answer.text.isEmpty() ? std::nullopt : std::optional(answer.text));
            if (then && !answer.text.isEmpty()) then();
        },
    });
}

// The callbacks hold copies of one answer, and the coroutine waits for whichever button gives it.
// Cancel gives none, which the caller takes as sending nothing. The guard withdraws the dialog by
// its tag when the coroutine ends, also when its work is cancelled while waiting, so no question
// stays open for work that is gone.
Task<std::optional<qsizetype>> askToSend(AppStore& store, qint64 size, QString command) {
    // Text beyond LimitedText::most can't be sent whole. The confirm button then names the limit
    // instead of offering everything, though it gives the same value in both cases.
    const bool isCut = size > LimitedText::most;
    const QString tag = "ai.sendDiff", name = AICommand::displayName(command);
    const Answer<std::optional<qsizetype>> answer;
    const QString limit =
        isCut ? fill(say("At most the first %1 is ever sent. ", "最多只会发送前 %1。"), kilobytes(LimitedText::most)) : QString();
    store.presentDialog({
        .symbol = "sparkles",
        .title = fill(say("Send %1 of changes to %2?", "要把 %1 的改动交给 %2 吗？"), kilobytes(size), name),
        .message = limit + fill(say("The more it reads, the longer it takes. "
                                    "The first %1 is quicker, but the message may leave out what comes after it.",
                                    "改动越多，生成越慢。只发前 %1 会快一些，但提交说明可能漏掉后面的改动。"),
                                kilobytes(quick)),
        .confirmTitle = isCut ? fill(say("Send the First %1", "发送前 %1"), kilobytes(LimitedText::most))
                              : say("Send All", "全部发送"),
        .cancelTitle = say("Cancel", "取消"),
        .alternateTitle = fill(say("First %1 Only", "只发前 %1"), kilobytes(quick)),
        .onConfirm = [answer] { answer.give(LimitedText::most); },
        .onCancel = [answer] { answer.give({}); },
        .onAlternate = [answer] { answer.give(quick); },
        .tag = tag,
    });
    // Work that was stopped needs no answer any more.
    const auto close = guard(store.shared_from_this(), [&store, tag] { store.lateDialogs->withdraw(tag); });
    co_return co_await answer;
}

}  // namespace qorv
