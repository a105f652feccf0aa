/*
 * Reads desktop entries and plain executable files into one kind of record, then turns such a
 * record and a list of paths into command lines to start. For the list of all programs, the
 * folders are searched in order of precedence, and the first entry with a given id decides for all
 * later ones. A command stays unparsed text until something is opened: it is first cut into words
 * and only then are its codes filled, so blanks or quotes in a path can't split an argument.
 */
#include "platform/processes/programs.h"

#include "platform/desktop/desktop.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/input/drag.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <QMap>

#include <algorithm>
#include <set>

namespace qorv {

namespace {

using Entry = QMap<QString, QString>;

// A backslash before any other character just vanishes, so two become one; a lone one at the very
// end is kept.
QString unescaped(QStringView value) {
    QString text;
    for (qsizetype i = 0; i < value.size(); i++) {
        if (value[i] != u'\\' || i + 1 == value.size()) {
            text += value[i];
            continue;
        }
        switch (value[++i].unicode()) {
            case u's': text += u' '; break;
            case u'n': text += u'\n'; break;
            case u't': text += u'\t'; break;
            case u'r': text += u'\r'; break;
            default: text += value[i];
        }
    }
    return text;
}

// Keys keep their language suffix, as in `Name[de]`. Only the first equals sign divides, so values
// may contain more, and a repeated key takes the last value.
Entry mainGroup(const QString& text) {
    Entry entry;
    bool inside = false;
    for (QStringView line : lines(text, Breaks::Text)) {
        if (line.startsWith(u'[')) {
            inside = trim(line) == u"[Desktop Entry]";
        } else if (qsizetype equals = line.indexOf(u'='); inside && equals > 0 && !line.startsWith(u'#')) {
            entry[trimBlanks(line.first(equals)).toString()] = unescaped(trimBlanks(line.mid(equals + 1)));
        }
    }
    return entry;
}

// For zh-CN this tries `Name[zh_CN]`, then `Name[zh]`, then the next preferred language, and at
// last plain `Name`. Empty translations are passed over.
QString translated(const Entry& entry, const QString& key) {
    for (QString language : preferredLanguages()) {
        language.replace(u'-', u'_');
        for (auto& name : {language, language.section(u'_', 0, 0)}) {
            QString value = entry.value(fill(QStringLiteral("%1[%2]"), key, name));
            if (!value.isEmpty()) return value;
        }
    }
    return entry.value(key);
}

// The order is precedence: the user's own folder must come first, as addEntries lets the first id
// win. A variable that is set but empty counts as unset.
std::vector<QString> applicationFolders() {
    auto setting = [](const char* name, const QString& otherwise) {
        QString value = qEnvironmentVariable(name);
        return value.isEmpty() ? otherwise : value;
    };
    QStringList roots{setting("XDG_DATA_HOME", expandHome(QStringLiteral("~/.local/share")))};
    roots += setting("XDG_DATA_DIRS", QStringLiteral("/usr/local/share:/usr/share")).split(u':', Qt::SkipEmptyParts);
    std::vector<QString> folders;
    for (auto& root : roots) folders.push_back(join(root, QStringLiteral("applications")));
    return folders;
}

// Entries by their names below `folder`. One that was seen before hides the later ones.
void addEntries(const QString& folder, const QString& prefix, std::set<QString>& seen, std::vector<Program>& found) {
    for (auto& item : files::list(folder).value_or(std::vector<files::Entry>())) {
        // Subfolders become part of the id: `kde/edit.desktop` has the id `kde-edit.desktop` and
        // so hides a later file of that name.
        QString path = join(folder, item.name), id = prefix + item.name;
        if (item.kind == files::Kind::Folder) {
            addEntries(path, id + u'-', seen, found);
        } else if (item.name.endsWith(u".desktop") && seen.insert(id).second) {
            // The id is taken even when no program comes of it, so an entry with `Hidden=true` in
            // the user's folder removes the system's one.
            if (auto program = programAt(path)) found.push_back(std::move(*program));
        }
    }
}

// After the rules for desktop entries: only double quotes hold words together, and a backslash frees a character in them.
QStringList wordsOf(const QString& command) {
    QStringList words;
    QString word;
    bool quoted = false, any = false;
    for (qsizetype i = 0; i < command.size(); i++) {
        QChar c = command[i];
        if (c == u'"') {
            quoted = !quoted;
            // Quotes alone make a word, so `""` gives an empty argument, and `"b c"d` gives the
            // single word `b cd`.
            any = true;
        } else if (quoted && c == u'\\' && i + 1 < command.size()) {
            word += command[++i];
        } else if (!quoted && isWhite(c.unicode())) {
            if (any) words += std::exchange(word, {});
            any = false;
        } else {
            word += c;
            any = true;
        }
    }
    if (any) words += word;
    return words;
}

// A code inside a word stands for text of ours; the codes that nobody uses any more vanish.
QString fillWord(const QString& word, const Program& program, const QStringList& paths) {
    QString filled;
    for (qsizetype i = 0; i < word.size(); i++) {
        if (word[i] != u'%' || i + 1 == word.size()) {
            filled += word[i];
            continue;
        }
        switch (word[++i].unicode()) {
            case u'%': filled += u'%'; break;
            // Without paths, value(0) is an empty string, so `--file=%f` becomes `--file=`.
            case u'f': filled += paths.value(0); break;
            case u'u': filled += fileAddresses(paths).value(0); break;
            case u'c': filled += program.name; break;
            case u'k': filled += program.path; break;
            default: break;
        }
    }
    return filled;
}

// Codes that can yield several arguments or none count only as whole words; inside a longer word,
// fillWord drops them.
QStringList commandLine(const QStringList& words, const Program& program, const QStringList& paths) {
    QStringList line;
    for (auto& word : words) {
        if (word == u"%F") {
            line += paths;
        } else if (word == u"%U") {
            line += fileAddresses(paths);
        } else if (word == u"%i") {
            if (!program.icon.isEmpty()) line += {QStringLiteral("--icon"), program.icon};
        } else if (QString filled = fillWord(word, program, paths); !filled.isEmpty() || !word.startsWith(u'%')) {
            // A word beginning with a code that came out empty is left out, while a deliberate
            // `""` stays as an empty argument.
            line += filled;
        }
    }
    return line;
}

bool mentions(const QStringList& words, std::initializer_list<const char*> codes) {
    return std::ranges::any_of(codes, [&](const char* code) { return words.join(u' ').contains(QLatin1String(code)); });
}

}  // namespace

std::vector<Program> programs() {
    std::set<QString> seen;
    std::vector<Program> found;
    for (auto& folder : applicationFolders()) addEntries(folder, {}, seen, found);
    // Stable, so programs of equal name stay in order of folder precedence.
    std::ranges::stable_sort(found, [](auto& a, auto& b) { return compareNames(a.name, b.name) < 0; });
    return found;
}

static std::optional<Program> programOfEntry(const QString& desktopEntry) {
    auto contents = files::read(desktopEntry, 1 << 20);
    if (contents.state != files::ReadState::Read) return {};
    Entry entry = mainGroup(decode(contents.bytes));
    auto isSet = [&](const char* key) { return entry.value(QLatin1String(key)) == u"true"; };
    QString command = entry.value(QStringLiteral("Exec"));
    // Also holds for a single stored path: an entry that has since been hidden gives no program.
    if (entry.value(QStringLiteral("Type")) != u"Application" || command.isEmpty() || isSet("Hidden") || isSet("NoDisplay"))
        return {};
    return Program{.path = desktopEntry,
                   .name = translated(entry, QStringLiteral("Name")),
                   .icon = entry.value(QStringLiteral("Icon")),
                   .command = command,
                   .types = entry.value(QStringLiteral("MimeType")).split(u';', Qt::SkipEmptyParts),
                   .inTerminal = isSet("Terminal")};
}

std::optional<Program> programAt(const QString& path) {
    if (path.endsWith(u".desktop")) return programOfEntry(path);
    if (!files::isExecutableFile(path)) return {};
    QString quoted = path;                         // as in an entry
    // The backslash goes first, or those put before the other characters would be doubled.
    // `/opt/a$b` becomes `/opt/a\$b`, which wordsOf turns back; percent signs are doubled for
    // fillWord likewise.
    for (const QChar special : {u'\\', u'"', u'`', u'$'}) quoted.replace(special, QString(u'\\') + special);
    return Program{.path = path,
                   .name = lastName(path),
                   .icon = {},
                   .command = u'"' + quoted.replace(u'%', QStringLiteral("%%")) + u'"',
                   .types = {}};
}

std::vector<QStringList> commandLines(const Program& program, const QStringList& paths) {
    QStringList words = wordsOf(program.command);
    // A command that names no place for files gets them at its end.
    if (!mentions(words, {"%f", "%F", "%u", "%U"})) words += QStringLiteral("%F");
    if (!mentions(words, {"%f", "%u"})) return {commandLine(words, program, paths)};
    // `view %f` with `/a` and `/b` gives two lines, `view /a` and `view /b`; with no paths it
    // gives none, whereas `%F` still gives one.
    std::vector<QStringList> all;
    for (auto& path : paths) all.push_back(commandLine(words, program, {path}));
    return all;
}

bool openWith(const Program& program, const QStringList& paths) {
    auto all = commandLines(program, paths);
    // all_of is true for an empty list, hence the check before it. It stops at the first failure,
    // and what was started until then keeps running.
    return !all.empty() && std::ranges::all_of(all, [&](const QStringList& line) {
        if (line.isEmpty()) return false;
        return program.inTerminal ? runInTerminal(line) : launchProgram(line[0], line.mid(1));
    });
}

}  // namespace qorv
