/*
 * Builds the texts given to the AI tool and the shell line that runs it for a review. Instructions
 * come first and the changes last, so a size limit cuts the changes and leaves the instructions
 * whole.
 */
#include "store/assistant/Prompts.h"

#include "platform/text/shellword.h"
#include "platform/text/text.h"

namespace qorv::Prompts {

namespace {

QString languageName(bool chinese) { return chinese ? "Chinese" : "English"; }

}  // namespace

QString commitMessage(const LimitedText& changes, const QStringList& subjects, bool inChinese, qsizetype budget) {
    QStringList lines{
        "Write a git commit message for the changes below.",
        "Reply with the commit message only: no introduction, no explanation, no code fences.",
        "Start with a summary line of at most 72 characters. "
        "If the change needs more explanation, add a blank line and a short body.",
    };
    QStringList examples;
    for (const QString& subject : subjects) {
        // Blank subjects are dropped; if none is left, the prompt names a language instead of
        // giving examples.
        if (const auto text = trimBlanks(subject); !text.isEmpty()) examples += "- " + text.toString();
    }
    if (examples.isEmpty()) lines += "Write it in " + languageName(inChinese) + '.';
    else lines += "Write it in the language and style of the repository's recent commit messages:";
    return (lines + examples).join('\n') + "\n\nThe changes:\n\n" + changes.beginning(budget);
}

QString review(const LimitedText& commit, bool inChinese) {
    return "Review this commit of the repository in the current directory. "
           "Point out bugs, risky or unclear changes and anything missing, such as tests, most important first. "
           "Be specific: name the file and the line. Reply in " +
           languageName(inChinese) + ".\n\n" + commit.beginning();
}

QString reviewScript(const QString& command, const QString& file, const QStringList& next) {
    QStringList words;
    for (const QString& word : next) words += shellWord(word);
    // The no-op trap keeps the shell alive on Ctrl+C while the command gets the default signal.
    // The command stays unquoted so its arguments and pipes work, on its own line so that a
    // trailing comment can't swallow the brace.
    return "trap : INT; {\n" + trim(command).toString() + "\n} < " + shellWord(file) + "; trap - INT; exec " + words.join(' ');
}

}  // namespace qorv::Prompts
