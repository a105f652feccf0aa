// The order in which a file manager lists names.

#include "platform/text/text.h"

#include <QLocale>

#include <unicode/ucol.h>
#include <unicode/uset.h>

#include <array>

namespace qorv {

namespace {

bool isDigit(QChar c) { return c >= u'0' && c <= u'9'; }

// A language's rules, read once. Names in plain ASCII, nearly all of them, are compared by a small table taken from the same
// rules, which is some twenty times faster.
class NameOrder {
   public:
    static const NameOrder& shared() {
        static const NameOrder order;
        return order;
    }

    int compare(QStringView a, QStringView b) const {
        if (hasTable && isPlain(a) && isPlain(b)) return comparePlain(a, b);
        return ucol_strcoll(rules, a.utf16(), int(a.size()), b.utf16(), int(b.size()));
    }

    QByteArray key(QStringView name) const {
        QByteArray key(name.size() * 3 + 16, Qt::Uninitialized);
        const auto write = [&] {
            auto* const bytes = reinterpret_cast<uint8_t*>(key.data());
            return ucol_getSortKey(rules, name.utf16(), int(name.size()), bytes, int(key.size()));
        };
        const int length = write();
        if (length > key.size()) {
            key.resize(length);
            write();
        }
        key.truncate(length);
        return key;
    }

   private:
    NameOrder() {
        // Without a named locale there are no rules at all, and "file10" comes before "file9".
        const QLocale locale = QLocale::system().collation();
        const QByteArray name = locale.language() == QLocale::C ? "en_US" : locale.name().toLatin1();
        UErrorCode status = U_ZERO_ERROR;
        rules = ucol_open(name.constData(), &status);
        ucol_setAttribute(rules, UCOL_STRENGTH, UCOL_SECONDARY, &status);
        ucol_setAttribute(rules, UCOL_NUMERIC_COLLATION, UCOL_ON, &status);
        ucol_setAttribute(rules, UCOL_ALTERNATE_HANDLING, UCOL_NON_IGNORABLE, &status);
        hasTable = !changesPlainLetters();
        if (hasTable) rankPlainCharacters();
    }

    // Some alphabets place plain letters or pairs of them elsewhere: "ch" after "h", "aa" after "z".
    bool changesPlainLetters() const {
        UErrorCode status = U_ZERO_ERROR;
        USet* const changed = ucol_getTailoredSet(rules, &status);
        bool found = U_FAILURE(status);
        for (int i = 0; i < uset_getItemCount(changed) && !found; i++) {
            UChar32 first = 0, last = 0;
            UChar letters[32];
            status = U_ZERO_ERROR;
            const int length = uset_getItem(changed, i, &first, &last, letters, int(std::size(letters)), &status);
            const QStringView several(letters, std::clamp<int>(length, 0, std::size(letters)));
            found = several.size() > 1 ? !containsNonASCII(several) : first < 0x80;
        }
        uset_close(changed);
        return found;
    }

    void rankPlainCharacters() {
        std::array<char16_t, 0x7F - 0x20> order;
        for (size_t i = 0; i < order.size(); i++) order[i] = char16_t(0x20 + i);
        const auto isBefore = [this](char16_t a, char16_t b) { return ucol_strcoll(rules, &a, 1, &b, 1) == UCOL_LESS; };
        std::sort(order.begin(), order.end(), isBefore);
        uchar next = 0;
        for (size_t i = 0; i < order.size(); i++) {
            if (i > 0 && isBefore(order[i - 1], order[i])) next++;
            rank[order[i]] = next;
        }
    }

    static bool isPlain(QStringView name) {
        char16_t foreign = 0;
        for (const QChar c : name) foreign |= char16_t(char16_t(c.unicode() - 0x20) >= 0x7F - 0x20);
        return !foreign;
    }

    int comparePlain(QStringView a, QStringView b) const {
        // Paths have long beginnings in common. A number counts as a whole, though.
        qsizetype i = std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first - a.begin();
        while (i > 0 && isDigit(a[i - 1])) i--;
        qsizetype j = i;
        while (i < a.size() && j < b.size()) {
            if (isDigit(a[i]) && isDigit(b[j])) {
                const QStringView left = number(a, i), right = number(b, j);
                if (left.size() != right.size()) return left.size() < right.size() ? -1 : 1;
                if (const int order = left.compare(right)) return order;
                continue;
            }
            const int order = rank[a[i++].unicode()] - rank[b[j++].unicode()];
            if (order) return order;
        }
        return int(i < a.size()) - int(j < b.size());
    }

    // The digits from `at` on, without leading zeros; moves `at` behind them.
    static QStringView number(QStringView name, qsizetype& at) {
        while (at < name.size() && name[at] == u'0') at++;
        const qsizetype from = at;
        while (at < name.size() && isDigit(name[at])) at++;
        return name.sliced(from, at - from);
    }

    UCollator* rules = nullptr;
    std::array<uchar, 0x80> rank = {};
    bool hasTable = false;
};

}  // namespace

int compareNames(QStringView a, QStringView b) {
    const int order = NameOrder::shared().compare(a, b);
    return order ? order : a.compare(b);
}

QByteArray nameKey(QStringView name) {
    QByteArray key = NameOrder::shared().key(name);
    // It ends with a zero byte; the units behind that decide between names that differ in letter case only.
    for (const QChar c : name) key.append(char(c.row())).append(char(c.cell()));
    return key;
}

}  // namespace qorv
