// A text of which only the beginning will be shown or sent, however long it is: the rest is counted, not kept.

#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <QString>

namespace qorv {

class LimitedText {
   public:
    static constexpr qsizetype most = 120'000;     // bytes that are kept

    LimitedText() = default;
    explicit LimitedText(QByteArrayView utf8) { append(utf8); }

    void append(QByteArrayView utf8);
    void append(const LimitedText&);

    bool isEmpty() const { return all == 0; }
    qint64 size() const { return all; }            // bytes of the whole

    // At most so many bytes, cut at the end of a line, or else of a character, and how many lines are missing.
    QString beginning(qsizetype budget = most) const;

   private:
    QByteArray kept;
    qint64 all = 0, lineFeedsLeftOut = 0;
};

}  // namespace qorv
