// What the highlighter must know of a language. There is one immutable specification a language for the life of the
// process; compare them by address.

#pragma once

#include <QByteArray>
#include <QList>
#include <QSet>
#include <QString>

namespace qorv {

class LanguageSpec {
   public:
    enum class Family { cLike, markup, yaml, markdown, keyValue, plain };

    static const LanguageSpec& forPath(const QString& path);        // by name, then extension; plain text when unknown
    static const LanguageSpec& text();                              // plain text

    LanguageSpec(const LanguageSpec&) = delete;
    LanguageSpec& operator=(const LanguageSpec&) = delete;

    QString name;                                  // as shown: "C/C++"
    Family family = Family::plain;

    // The rest speaks to the scanner of the cLike family only.
    QSet<QByteArray> keywords;
    QSet<QByteArray> typeKeywords;                 // also count as a type before a declared name
    QSet<QByteArray> defKeywords;                  // the name that follows is a function; all of them are keywords too
    QList<QByteArray> lineComments;                // tried in this order
    QByteArray blockOpen, blockClose;              // empty: no block comments
    QByteArray quotes = "\"'";                     // each character opens a string that the same one closes
    QByteArray multilineQuotes;                    // those whose open string goes on in the next line
    bool tripleQuotes = false;                     // three quotes open a string over several lines
    bool annotations = false;                      // @name
    bool preprocessor = false;                     // "#" first in a line
    bool dollarVars = false;                       // $name, ${name}
    bool propertyKeys = false;                     // a string before ":" is a key
    bool caseInsensitive = false;
    bool declByShape = false;                      // "type name(" declares a function
    bool lifetimes = false;                        // an apostrophe need not open a string
    bool goReceivers = false;                      // "func (r T) name"
    int maxKeywordLength = 0;                      // longer words need no lookup

   private:
    LanguageSpec() = default;
    friend struct LanguageTable;                   // the only place where languages are made
};

}  // namespace qorv
