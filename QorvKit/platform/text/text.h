// Text as Unicode says it is. Positions and lengths are UTF-16 units and never split a surrogate pair.
// Everything here works on any thread and without a Qt application.
//
// Three classes of characters, used by these names everywhere:
//   blank       tab and category Zs
//   line break  U+000A to U+000D, U+0085, U+2028, U+2029
//   white       both

#pragma once

#include <QByteArray>
#include <QList>
#include <QSet>
#include <QString>
#include <QStringList>

#include <optional>
#include <string>
#include <vector>

namespace qorv {

struct TextRange {
    qsizetype at = 0, length = 0;
    qsizetype end() const { return at + length; }
    bool operator==(const TextRange&) const = default;
};

enum class Encoding { Utf8, Utf16LE, Utf16BE, Gb18030 };

// UTF-8 with repair; never fails. Each maximal ill-formed sequence becomes one U+FFFD, a leading byte-order mark stays.
QString decode(QByteArrayView bytes);
// Strict: nothing at the first bad or cut-off sequence.
std::optional<QString> decode(QByteArrayView bytes, Encoding);
// Nothing when a character does not fit or a surrogate stands alone. Whatever is saved goes through here, never `toUtf8`.
std::optional<QByteArray> encode(QStringView text, Encoding);

QStringView trimBlanks(QStringView);
QStringView trim(QStringView);                     // white at both ends
QString trimmedText(QByteArrayView bytes);         // decoded and trimmed
QString dropLineEnd(QString);                      // exactly one final line feed: a path printed by Git may end in a space

enum class Breaks {
    Lf,    // at line feeds only
    Text,  // at LF, CR LF and CR
    All,   // at every line break, CR LF being one
    Each,  // at every line break, so CR LF leaves an empty line between
};
QList<QStringView> lines(QStringView, Breaks);     // views into the text; an ending break opens one more, empty line
QList<QByteArrayView> byteLines(QByteArrayView);   // cut after each line feed, which stays with its line

QString lower(QStringView);                        // Unicode defaults, no locale
QString upper(QStringView);
QString foldForSearch(QStringView);                // case, accents and width ignored; fold long lists once and keep the result

int compareNames(QStringView a, QStringView b);    // as a file manager sorts: file2, File9, file10; ties by code units
QByteArray nameKey(QStringView);                   // its collation key, for lists above a thousand entries

// User-perceived characters (grapheme clusters).
std::vector<TextRange> characters(QStringView);
qsizetype countCharacters(QStringView);
QString firstCharacters(QStringView, qsizetype count);
QString lastCharacters(QStringView, qsizetype count);
qsizetype characterStart(QStringView, qsizetype position);   // of the character that holds `position`
qsizetype characterEnd(QStringView, qsizetype position);     // of the character that begins at or holds `position`

// Properties by code point.
bool isWhite(char32_t);
bool isBlank(char32_t);
bool isLineBreak(char32_t);
bool isControl(char32_t);                          // below U+0020 and U+007F to U+009F
bool isAlphabetic(char32_t);
QChar::Category category(char32_t);
int columnWidth(QStringView);                      // about as wide as a terminal shows it; a tab goes to the next multiple of 4
bool containsNonASCII(QStringView);

std::u32string scalars(QStringView);
QString text(std::u32string_view);

qsizetype utf8Length(QStringView);                 // without making a copy
QString cutBytes(QStringView, qsizetype most);     // at most so many UTF-8 bytes, never inside a character

// UTF-8 offsets to UTF-16 positions. An offset inside a character answers nothing.
class Utf8Map {
   public:
    explicit Utf8Map(QStringView text);
    std::optional<qsizetype> position(qsizetype utf8Offset) const;

   private:
    std::vector<qsizetype> places;                 // for each position twice its offset, odd inside a pair; empty for pure ASCII
    qsizetype length = 0;
};

QString quoteShell(QStringView);                   // single quotes, each inner one as '\''
QString maskPassword(const QString&);              // "https://user:•••@host" for each such address; for errors and lists
bool canBeTyped(QStringView);                      // no control character: quotes do not stop a Control-U in a terminal

// Puts arguments in for %1 to %9 in one pass, so that data containing "%1" stays as it is.
QString fillFrom(QStringView pattern, const QStringList& arguments);
inline QString asText(const QString& value) { return value; }
inline QString asText(QStringView value) { return value.toString(); }
inline QString asText(const char* value) { return QString::fromUtf8(value); }
inline QString asText(qint64 value) { return QString::number(value); }
inline QString asText(int value) { return QString::number(value); }
template <class... T>
QString fill(const QString& pattern, const T&... arguments) {
    return fillFrom(pattern, {asText(arguments)...});
}

// "1 file", "3 files": the second text has the number for %1.
inline QString counted(qint64 count, const QString& one, const QString& several) {
    return count == 1 ? one : fill(several, count);
}

std::optional<QByteArray> percentDecode(QStringView);                    // nothing for a bad escape
QString percentEncode(QByteArrayView, QByteArrayView kept);              // letters and digits are always kept
QByteArray base64(QByteArrayView);
QByteArray fromBase64(QByteArrayView);                                   // foreign characters are ignored

}  // namespace qorv
