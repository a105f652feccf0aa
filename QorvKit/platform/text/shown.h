// What others have written, as it is shown: subjects and messages, names of people, files and branches. A
// colleague who may push can write anything into a history: one endless line would take minutes to typeset, and signs that turn
// the direction of text make it read as something else.

#pragma once

#include <QByteArray>
#include <QString>

namespace qorv {

QChar shownSign(QChar);                            // itself; U+FFFD for what turns text, the picture of a control character
QString withoutTurns(const QString&);              // U+FFFD for what turns text: all that is painted goes through here
QString shownLine(QByteArrayView utf8);            // in one line, of which at most 1,000 letters
QString shownText(QStringView);                    // lines of at most 1,000 letters, 100,000 in all; "…" stands for the rest

}  // namespace qorv
