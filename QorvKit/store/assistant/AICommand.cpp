/*
 * Runs a command line through the shell with a prompt on its input, and tidies what it prints.
 * `run` returns the decoded output as it came, or throws a `Failure` that names the program and
 * holds what it said. `cleanOutput` is a separate step for the caller: it strips colours, then a
 * fence, then a label. `suggestedCommands` stands apart and looks for known programs in a search
 * path.
 */
#include "store/assistant/AICommand.h"

#include "platform/desktop/edition.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/process.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <QRegularExpression>

#include <algorithm>

namespace qorv::AICommand {

namespace {

constexpr qint64 longestAnswer = 1'000'000;        // bytes
constexpr double patience = 5;                     // seconds for the login shell's search path

// The program to look for, then the command line to offer for it. Suggestions keep this order.
constexpr std::pair<const char*, const char*> knownTools[] = {
    {"claude", "claude -p"}, {"codex", "codex exec -"}, {"dsh", "dsh headless -"}, {"gemini", "gemini"}, {"llm", "llm"}};

// "FOO=1" passes; "=x", "1A=x" and "--flag=x" do not. The test for a position above 0 comes first,
// so `word[0]` is never read from an empty word.
bool isAssignment(QStringView word) {
    const qsizetype equals = word.indexOf('=');
    return equals > 0 && !word[0].isDigit() && std::ranges::all_of(word.first(equals), [](QChar c) {
        return c == '_' || (c.unicode() < 128 && c.isLetterOrNumber());
    });
}

// Quotes mean nothing here, so the words serve to recognise a program, not to run it.
QStringList wordsOf(const QString& command) { return command.simplified().split(' ', Qt::SkipEmptyParts); }

// A lone program takes the shell's place, so that its end is told as it was.
QString shellLine(const QString& command) {
    // Trimmed first, or a newline at the end would count as shell syntax below.
    const QString line = trim(command).toString();
    // With "a; b", `exec` would replace the shell with a, and b would never run. It would also
    // take "FOO=1" for the program's name, so a leading assignment rules it out too.
    const bool isPlain = std::ranges::none_of(line, [](QChar c) { return QStringLiteral("|;&<>()$`\n").contains(c); });
    return isPlain && !isAssignment(wordsOf(line).value(0)) ? "exec " + line : line;
}

Failure failureOf(const QString& command, const process::Output& ended) {
    const QString name = displayName(command), errors = trimmedText(ended.err);
    Failure failure;
    failure.output = errors.isEmpty() ? decode(ended.out) : errors;
    // The signal is tested before the status. 127 is the shell's own status for a command it
    // cannot find.
    failure.text = ended.exit.signal ? fill(say("“%1” was ended by signal %2.", "“%1”被信号 %2 终止。"), name, ended.exit.signal)
                   : ended.exit.status == 127 ? fill(say("“%1” was not found.", "找不到“%1”。"), name)
                   : fill(say("“%1” exited with status %2.", "“%1”退出，状态码 %2。"), name, ended.exit.status);
    return failure;
}

// "Here is the commit message:", not a summary that ends with a colon.
bool isChatter(const QString& line) {
    static const QRegularExpression words(
        "^(sure|okay|certainly)\\b|\\bhere([’']s| is| are| it is)\\b|\\bcommit message\\b|提交(说明|信息)|如下|以下",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    // All three must hold: "Here is the message:" is chatter, while "Fix the parser:" lacks the
    // words and stays.
    return !line.contains('\n') && (line.endsWith(':') || line.endsWith(u'：')) && line.contains(words);
}

// Some tools put the answer in a fence, and talk before and behind it.
QString withoutFence(const QString& answer) {
    const auto isFence = [](const QString& line) { return trimBlanks(line) == u"```"; };
    // "Sure:", "```text", "Fix", "```", "Hope this helps" comes out as "Fix". The opening fence
    // may name a language; a closing one must be bare.
    const QStringList lines = answer.split('\n');
    const auto first = std::ranges::find_if(lines, [](const QString& line) { return line.startsWith("```"); });
    const QString before = trim(QStringList(lines.begin(), first).join('\n')).toString();
    const bool isIntroduced = before.isEmpty() || isChatter(before);
    // Without a fence, or with real text before it, the answer stays whole. This must come before
    // `first + 1`, which would step past the end.
    if (first == lines.end() || !isIntroduced) return answer;
    auto last = lines.end();
    // A fence on the last line closes the block, even if there are others inside. Otherwise a
    // single bare fence closes it and the talk behind is dropped; with none or several, everything
    // after the opening is kept.
    if (isFence(lines.last()))
        --last;
    else if (std::count_if(first + 1, lines.end(), isFence) == 1)
        last = std::find_if(first + 1, lines.end(), isFence);
    return first == last ? QString() : trim(QStringList(first + 1, last).join('\n')).toString();
}

QString withoutLabels(QString text) {
    for (const char* label : {"Commit message:", "commit message:", "提交说明：", "提交信息："}) {
        const QString word = QString::fromUtf8(label);
        // `toString` copies the rest before `text` is overwritten, as the view points into it.
        if (text.startsWith(word)) text = trim(QStringView(text).sliced(word.size())).toString();
    }
    return text;
}

}  // namespace

QString run(const QString& command, const QByteArray& prompt, const Location& repo) {
    if (isSandboxed()) {
        throw Failure{{.text = say("This edition of Qorvel cannot run commands of its own.", "这个版本的 Qorvel 不能运行命令。")}};
    }
    // A remote repository has no folder on this computer, so the command then starts in the home
    // folder.
    process::Spawn shell{.program = "/bin/sh",
                         .args = {"-c", shellLine(command)},
                         .folder = repo.isRemote() ? homeFolder() : repo.path(),
                         .environment = processEnvironment(patience),
                         .input = prompt,
                         .keep = longestAnswer};
    // Set after the environment is filled in, so these two win over the user's values. They ask
    // for plain output, but a program may ignore them, so `cleanOutput` still strips colours.
    shell.environment["NO_COLOR"] = "1";
    shell.environment["TERM"] = "dumb";
    process::Output ended;
    try {
        ended = process::run(shell);
    } catch (const Error& error) {
        // Wrapped so that callers meet one type; `output` stays empty, as there is no result to
        // quote.
        throw Failure{error};
    }
    // Anything but a plain success discards the output as an answer, even if some text was
    // printed.
    if (ended.exit != process::Exit()) throw failureOf(command, ended);
    return decode(ended.out);
}

QString displayName(const QString& command) {
    const QStringList words = wordsOf(command);
    // "FOO=1 /usr/bin/llm -m x" is shown as "llm". If there are only assignments, the whole
    // command is used.
    const auto program = std::ranges::find_if_not(words, [](const QString& word) { return isAssignment(word); });
    return lastName(program == words.end() ? command : *program);
}

std::optional<QString> cleanOutput(QString answer) {
    static const QRegularExpression colours("\x1b\\[[0-9;?]*[A-Za-z]");
    // Both come before the fence is sought: a colour code in front of it would hide it, and lines
    // are split at "\n" alone.
    answer.remove(colours).replace("\r\n", "\n");
    answer = trim(answer).toString();
    // The fence goes first, since a label inside it is at the start of the text only once the
    // fence is gone.
    answer = withoutLabels(withoutFence(answer));
    return answer.isEmpty() ? std::nullopt : std::optional(answer);
}

QStringList suggestedCommands(const QString& searchPath) {
    const QStringList folders = searchPath.split(':', Qt::SkipEmptyParts);
    QStringList commands;
    for (const auto& [tool, command] : knownTools) {
        // The search stops at the first folder that has the tool, so a command is offered once at
        // most.
        const bool isThere =
            std::ranges::any_of(folders, [&](const QString& folder) { return files::isExecutableFile(join(folder, tool)); });
        if (isThere) commands += command;
    }
    return commands;
}

}  // namespace qorv::AICommand
