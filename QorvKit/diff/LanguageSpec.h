// What the highlighter must know of a language. There is one immutable specification a language for the life of the
// process; compare them by address. All languages stand in one table, in LanguageSpec.cpp.

#pragma once

#include <QSet>
#include <QString>

#include <string_view>
#include <vector>

namespace qorv {

// The words of a language that have a meaning of their own. Cannot be copied, and so no language can be by mistake.
class WordSet {
   public:
    WordSet(const char* words = "");               // separated by spaces
    WordSet(const WordSet&) = delete;
    bool contains(QStringView word) const;

   private:
    QSet<QString> words;
    qsizetype longest = 0;
};

// Markers and quotes are ASCII.
struct LanguageSpec {
    static const LanguageSpec& forPath(const QString& path);        // by name, then extension; plain text when unknown
    static const LanguageSpec& text();                              // plain text

    enum class Family { cLike, markup, yaml, markdown, keyValue, plain };
    struct Comments {
        std::vector<std::string_view> line = {};   // tried in this order
        std::string_view open = {}, close = {};    // empty: no block comments
    };

    QString name;                                  // as shown: "C/C++"
    Family family = Family::cLike;
    const char* extensions = "";                   // separated by spaces, in lower case
    const char* fileNames = "";                    // whole names, before any extension counts
    const char* nameStart = "";                    // of names that neither tells

    // The rest speaks to the scanner of the cLike family only.
    WordSet keywords = {};
    WordSet typeKeywords = {};                     // also count as a type before a declared name
    WordSet defKeywords = {};                      // the name that follows is a function; all of them are keywords too
    Comments comments = {};
    std::string_view quotes = "\"'";               // each opens a string that the same character closes
    std::string_view multilineQuotes = {};         // those whose open string goes on in the next line
    std::string_view rawQuotes = {};               // those in whose strings a backslash is one
    bool shellWords = false;                       // "\\" quotes outside of strings, "#" only comments between words, <<END
    bool tripleQuotes = false;                     // three quotes open a string over several lines
    bool annotations = false;                      // @name
    bool preprocessor = false;                     // "#" first in a line
    bool dollarVars = false;                       // $name, ${name}
    bool propertyKeys = false;                     // a string before ":" is a key
    bool caseInsensitive = false;                  // the words are in lower case
    bool declByShape = false;                      // "type name(" declares a function
    bool lifetimes = false;                        // an apostrophe need not open a string
    bool goReceivers = false;                      // "func (r T) name"
    bool patterns = false;                         // /a+b/ is a value
    bool templates = false;                        // strings in backticks hold ${code}
    bool bareAddresses = false;                    // url(https://…)
    enum class RawStrings : uchar { None, Cpp, Rust } rawStrings = RawStrings::None;       // R"x(…)x", r#"…"#
};

}  // namespace qorv
