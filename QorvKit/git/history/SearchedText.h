// A text that is looked for in all messages and authors of a history, in any case and with or without accents.
//
// Made for what Git prints: only where there is more than ASCII does it make text of the bytes.

#pragma once

#include <QByteArray>
#include <QString>

namespace qorv::Git {

class SearchedText {
   public:
    explicit SearchedText(const QString&);
    bool isIn(QByteArrayView utf8);

   private:
    QString folded;
    QByteArray ascii;                              // the same; empty when it has other characters
    QByteArray lowered;                            // what was looked through last: its memory serves again
};

}  // namespace qorv::Git
