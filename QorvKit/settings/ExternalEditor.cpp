/*
 * Finds installed editors and turns a command with the places {file}, {line} and {column} into a
 * program and its arguments. `detect` looks for known programs in the search folders and writes a
 * command for each; a command may also be typed, and `problem` tells what is wrong with it.
 * Commands are taken apart by `splitWords`, and the places are filled only after that, so a path
 * with blanks or quotes stays one argument. Text that cannot be split gives no arguments at all.
 */
#include "settings/ExternalEditor.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/environment.h"
#include "platform/processes/programs.h"
#include "platform/text/language.h"
#include "platform/text/shellword.h"
#include "platform/text/text.h"

#include <algorithm>
#include <array>

namespace qorv {

namespace {

// Editors by the way in which they take a place in a file. Besides plain names there are those that Flatpak gives.
struct Family {
    const char* arguments;
    QStringList programs;
};
const QList<Family>& families() {
    static const QList<Family> all = {
        {"--goto {file}:{line}:{column}",
         {"code", "code-insiders", "code-oss", "codium", "cursor", "windsurf", "com.visualstudio.code", "com.vscodium.codium"}},
        {"{file}:{line}:{column}", {"subl", "zed", "zeditor", "com.sublimetext.three", "dev.zed.Zed"}},
        {"--line {line} --column {column} {file}",
         {"idea", "idea-ultimate", "idea-community", "intellij-idea-ultimate", "intellij-idea-community", "pycharm",
          "pycharm-professional", "pycharm-community", "clion", "goland", "phpstorm", "rider", "rubymine", "rustrover",
          "webstorm", "studio", "android-studio", "kate", "org.kde.kate", "geany", "org.geany.Geany"}},
        {"+{line}:{column} {file}", {"emacs", "org.gnu.emacs", "gedit", "org.gnome.gedit"}},
        {"+{line} {file}", {"gvim", "org.vim.Vim", "xed", "pluma"}},
    };
    return all;
}

// As the desktop calls it, else by its program.
QString shownName(const QString& program, const std::vector<Program>& known) {
    for (const Program& entry : known) {
        for (const QStringList& line : commandLines(entry, {QString()})) {
            // Each word of a line is compared, not just the first, so a program started through
            // another one is found too: "flatpak run org.gnome.gedit" matches at its last word,
            // and "idea.sh" counts as "idea".
            const auto isIt = [&](const QString& word) { return lastName(word) == program || lastName(word) == program + ".sh"; };
            if (std::ranges::any_of(line, isIt)) return entry.name;
        }
    }
    return program;
}

// Only for commands that split into at least one word, as those made by `detect` do; the result is
// not checked.
QString programOf(const QString& command) { return ExternalEditor::splitWords(command)->first(); }

// Two of the same name are told apart by their folders.
void nameApart(QList<ExternalEditor>& editors) {
    QMap<QString, int> counts;
    for (const ExternalEditor& editor : editors) counts[editor.name]++;
    for (ExternalEditor& editor : editors) {
        // The counts were taken before any renaming, so the second of a pair is still seen as one
        // of two.
        if (counts[editor.name] > 1) editor.name = fill("%1 (%2)", editor.name, parentPath(programOf(editor.command)));
    }
}

using Values = std::array<std::pair<QString, QString>, 3>;

// In one pass: a file may well be called "{line}".
QString fillPlaces(const QString& word, const Values& values) {
    QString filled;
    for (qsizetype at = 0; at < word.size();) {
        const auto rest = QStringView(word).mid(at);
        const auto place = std::ranges::find_if(values, [&](const auto& value) { return rest.startsWith(value.first); });
        filled += place == values.end() ? QString(word[at]) : place->second;
        at += place == values.end() ? 1 : place->first.size();
    }
    return filled;
}

// "{file}:{line}" becomes "{file}".
QString withoutNumbers(QString word) {
    for (const QString& number : {QStringLiteral("{line}"), QStringLiteral("{column}")}) {
        for (qsizetype at = word.indexOf(number); at >= 0; at = word.indexOf(number)) {
            // The sign that joins a number goes with it: "{file}:{line}:{column}" loses ":{line}"
            // and then ":{column}". A number at the very start has no sign before it.
            const bool isJoined = at > 0 && QStringLiteral(":+#,").contains(word[at - 1]);
            word.remove(at - isJoined, number.size() + isJoined);
        }
    }
    return word;
}

bool asksForNumber(const QString& word) { return word.contains("{line}") || word.contains("{column}"); }

std::optional<QStringList> usableWords(const QString& command) {
    const auto words = ExternalEditor::splitWords(command);
    // A quoted empty first word splits well but names no program, so it is refused here.
    return words && !words->isEmpty() && !words->first().isEmpty() ? words : std::nullopt;
}

}  // namespace

QStringList ExternalEditor::searchFolders() {
    const Environment environment = processEnvironment(2);
    const auto path = environment.find("PATH");
    const QString home = realHomeDirectory();
    const QString others = QStringList{home + "/.local/bin",
                                       home + "/.local/share/JetBrains/Toolbox/scripts",
                                       home + "/.local/share/flatpak/exports/bin",
                                       "/var/lib/flatpak/exports/bin",
                                       "/snap/bin"}.join(':');
    return mergePathLists({path == environment.end() ? QString() : path->second, others}).split(':');
}

QList<ExternalEditor> ExternalEditor::detect() {
    const std::vector<Program> known = programs();
    const QStringList folders = searchFolders();
    QList<ExternalEditor> editors;
    for (const Family& family : families()) {
        for (const QString& program : family.programs) {
            const auto hasIt = [&](const QString& folder) { return files::isExecutableFile(join(folder, program)); };
            const auto folder = std::ranges::find_if(folders, hasIt);
            if (folder == folders.end()) continue;
            // The path is quoted so that `splitWords` gives it back as one word, even with blanks
            // in it. The first folder that has the program wins.
            editors.append({shownName(program, known), shellWord(join(*folder, program)) + ' ' + family.arguments});
        }
    }
    nameApart(editors);
    std::ranges::stable_sort(editors, [](const auto& a, const auto& b) { return compareNames(a.name, b.name) < 0; });
    return editors;
}

std::optional<QStringList> ExternalEditor::splitWords(const QString& text) {
    QStringList words;
    std::optional<QString> word;                   // an empty one counts when it was quoted
    QChar quote;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QChar c = text[i];
        if (c == u'\\' && quote != u'\'') {
            if (++i == text.size()) return {};
            word = word.value_or(QString()) + text[i];
        } else if (!quote.isNull() && c == quote) {
            quote = QChar();
        } else if (quote.isNull() && (c == u'\'' || c == u'"')) {
            quote = c;
            word = word.value_or(QString());
        } else if (quote.isNull() && isWhite(c.unicode())) {
            // The word is emptied while it is taken, so further blanks add no empty words.
            if (word) words.append(*std::exchange(word, {}));
        } else {
            word = word.value_or(QString()) + c;
        }
    }
    if (!quote.isNull()) return {};
    if (word) words.append(*word);
    return words;
}

std::optional<QStringList> ExternalEditor::arguments(const QString& command, const QString& file, LineNumber line, int column) {
    auto words = usableWords(command);
    if (!words) return {};
    const Values values{{{"{file}", file}, {"{line}", QString::number(line.shown())}, {"{column}", QString::number(column)}}};
    for (QString& word : *words) word = fillPlaces(word, values);
    return words;
}

std::optional<QStringList> ExternalEditor::folderArguments(const QString& command, const QString& folder) {
    const auto words = usableWords(command);
    if (!words) return {};
    QStringList result = {words->first()};
    const auto dropOption = [&](auto isOption) {
        if (result.size() > 1 && isOption(result.last())) result.removeLast();
    };
    // For /src, "code --goto {file}:{line}:{column}" becomes "code /src": --goto is kept at first
    // and taken back when the file is met. "kate --line {line} {file}" loses --line in the same
    // way at its number, and a word such as +{line} is skipped.
    for (const QString& word : words->mid(1)) {
        if (word.contains("{file}")) {
            dropOption([](const QString& last) { return last == "--goto" || last == "-g"; });
            // The numbers go before the folder is put in, so a folder whose own name holds
            // "{line}" keeps it.
            result.append(withoutNumbers(word).replace("{file}", folder));
        } else if (word == "{line}" || word == "{column}") {
            dropOption([](const QString& last) { return last.startsWith('-'); });
        } else if (!asksForNumber(word)) {
            result.append(word);
        }
    }
    return result;
}

std::optional<QString> ExternalEditor::problem(const QString& command) {
    const QString text = trimBlanks(command).toString();
    // Blank text is tested first, as it has no usable words either and would be blamed on a quote.
    if (text.isEmpty()) return say("Type a command", "请输入命令");
    if (!usableWords(text)) return say("A quote is not closed", "有引号没有闭合");
    if (!text.contains("{file}")) return say("Put {file} where the file goes", "在放文件路径的位置写上 {file}");
    return {};
}

QString ExternalEditor::nameOf(const QString& command) {
    const auto words = usableWords(command);
    // A command that cannot be split is returned whole, so there is still something to show.
    return words ? lastName(words->first()) : command;
}

}  // namespace qorv
