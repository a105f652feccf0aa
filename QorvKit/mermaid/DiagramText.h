// The text of a diagram, made ready for its reader, and what all readers cut it with. White space is what `isWhite` says;
// nothing else is folded or normalised.

#pragma once

#include "platform/text/text.h"

#include <QList>
#include <QString>
#include <QStringList>

#include <optional>
#include <utility>

namespace qorv::Mermaid {

struct NumberedLine {
    int number = 1;                                // in the whole text, from 1
    QString text;
    bool operator==(const NumberedLine&) const = default;
};
using NumberedLines = QList<NumberedLine>;

struct DiagramText {
    std::optional<QString> title;                  // of the front matter
    bool isCompact = false;                        // so it wants its Gantt chart
    int headerLine = 1;
    QString keyword;                               // empty: there is no diagram
    NumberedLines lines;                           // first what follows the keyword on its line, then all the others
};
DiagramText prepared(QStringView text);            // without front matter, directives, notes for screen readers and comments

constexpr int mostNodes = 5000, mostLinks = 10'000, mostNested = 100;
void checkSize(qsizetype count, int most, int line);           // fails when a diagram asks for too much
[[noreturn]] void fail(const QString& message, int line);      // throws MermaidError

QStringView unquoted(QStringView);                 // trimmed, without one pair of the same quotes around it
QString asciiLowercased(QStringView);
qsizetype letterLength(QStringView, qsizetype at); // of the letter or digit, of any script, at a position; 0 if none is there
QList<QStringView> words(QStringView);             // between white space
QStringList listed(QStringView);                   // between commas, trimmed, without empty ones
std::optional<qint64> parseUnsigned(QStringView);

using Parts = std::pair<QStringView, QStringView>;
std::optional<Parts> splitFirst(QStringView, QChar);           // around the first such character
std::optional<Parts> splitLast(QStringView, QChar);
std::optional<Parts> splitLabel(QStringView, QChar end);           // quotes around the label may hold its end, too
Parts splitWord(QStringView);                      // the first word, and the rest, trimmed
std::optional<QStringView> dropPrefix(QStringView prefix, QStringView text);
std::optional<QStringView> dropSuffix(QStringView suffix, QStringView text);

}  // namespace qorv::Mermaid
