/*
 * Finds the language by way of an invented file name: a common name becomes its extension, and
 * LanguageSpec chooses by the path.
 */
#include "markdown/FenceLanguage.h"

#include <QHash>

namespace qorv {

const LanguageSpec& fenceLanguage(const QString& word) {
    static const QHash<QString, QString> extensions{
        {"javascript", "js"}, {"typescript", "ts"}, {"node", "js"}, {"python", "py"}, {"python3", "py"},
        {"kotlin", "kt"}, {"rust", "rs"}, {"ruby", "rb"}, {"shell", "sh"}, {"bash", "sh"}, {"zsh", "sh"},
        {"yml", "yaml"}, {"console", "sh"}, {"terminal", "sh"}, {"shellscript", "sh"}, {"c++", "cpp"}, {"cxx", "cpp"},
        {"objective-c", "m"}, {"objc", "m"}, {"objectivec", "m"}, {"csharp", "cs"}, {"c#", "cs"}, {"golang", "go"},
        {"jsonc", "json"}, {"markdown", "md"}, {"protobuf", "proto"}, {"dockerfile", "sh"}, {"makefile", "mk"},
        {"make", "mk"}, {"plist", "xml"}, {"svg", "xml"}, {"patch", "diff"},
    };
    const QString known = word.toLower();
    if (known.isEmpty()) return LanguageSpec::text();
    // A word without an entry is itself taken for the extension: "Python3" gives "x.py" through
    // the table, "swift" gives "x.swift" without it.
    return LanguageSpec::forPath(u"x."_qs + extensions.value(known, known));
}

}  // namespace qorv
