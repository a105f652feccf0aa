#include "platform/text/json.h"

#include "platform/text/numbers.h"
#include "platform/text/text.h"

#include <QJsonDocument>

namespace qorv {

std::optional<QJsonValue> readJson(QByteArrayView bytes) {
    // Qt's reader takes only objects and lists at the top.
    QJsonParseError problem;
    const QJsonDocument document = QJsonDocument::fromJson('[' + bytes.toByteArray() + ']', &problem);
    const QJsonArray values = document.array();
    if (problem.error != QJsonParseError::NoError || values.size() != 1) return {};
    return values.first();
}

QByteArray writeJson(const QJsonValue& value) {
    if (value.isObject()) return QJsonDocument(value.toObject()).toJson();
    if (value.isArray()) return QJsonDocument(value.toArray()).toJson();
    const QByteArray list = QJsonDocument(QJsonArray{value}).toJson(QJsonDocument::Compact);
    return list.sliced(1, list.size() - 2) + '\n';
}

namespace {

// Reads from front to back and gives up for good at the first thing that makes no sense.
class LooseReader {
   public:
    explicit LooseReader(const QString& text) : text(text) {}

    std::optional<QJsonValue> document() {
        const std::optional<QJsonValue> result = value(0);
        skip();
        return at == text.size() ? result : std::nullopt;
    }

   private:
    QChar peek() const { return at < text.size() ? text[at] : QChar(); }
    bool take(QChar c) {
        if (at >= text.size() || text[at] != c) return false;
        at++;
        return true;
    }

    // White space and comments. An open comment reaches to the end, where the next value is missed.
    void skip() {
        while (at < text.size()) {
            if (isWhite(text[at].unicode()) || text[at] == QChar::ByteOrderMark) {
                at++;
            } else if (text.sliced(at).startsWith(u"//")) {
                at = end(text.indexOf(u'\n', at), 0);
            } else if (text.sliced(at).startsWith(u"/*")) {
                at = end(text.indexOf(u"*/", at + 2), 2);
            } else {
                return;
            }
        }
    }
    qsizetype end(qsizetype found, int length) const { return found < 0 ? text.size() : found + length; }

    std::optional<QJsonValue> value(int depth) {
        skip();
        if (depth > 64) return {};
        if (take(u'{')) return object(depth);
        if (take(u'[')) return list(depth);
        if (peek() == u'"' || peek() == u'\'') return string();
        return word();
    }

    std::optional<QJsonValue> object(int depth) {
        QJsonObject members;
        for (skip(); !take(u'}'); skip()) {
            const bool quoted = peek() == u'"' || peek() == u'\'';
            const std::optional<QString> key = quoted ? string() : name();
            skip();
            if (!key || !take(u':')) return {};
            const std::optional<QJsonValue> member = value(depth + 1);
            if (!member) return {};
            members.insert(*key, *member);
            skip();
            if (!take(u',') && peek() != u'}') return {};
        }
        return members;
    }

    std::optional<QJsonValue> list(int depth) {
        QJsonArray items;
        for (skip(); !take(u']'); skip()) {
            const std::optional<QJsonValue> item = value(depth + 1);
            if (!item) return {};
            items.append(*item);
            skip();
            if (!take(u',') && peek() != u']') return {};
        }
        return items;
    }

    std::optional<QString> string() {
        const QChar quote = text[at++];
        QString result;
        while (at < text.size()) {
            const QChar c = text[at++];
            if (c == quote) return result;
            if (c == u'\n') return {};
            if (c != u'\\') {
                result += c;
            } else if (!escape(result)) {
                return {};
            }
        }
        return {};
    }

    bool escape(QString& result) {
        if (at >= text.size()) return false;
        const QChar c = text[at++];
        switch (c.unicode()) {
            case 'b': result += u'\b'; return true;
            case 'f': result += u'\f'; return true;
            case 'n': result += u'\n'; return true;
            case 'r': result += u'\r'; return true;
            case 't': result += u'\t'; return true;
            case '\n': return true;                // a line that goes on
            case 'u': {
                const QStringView digits = text.sliced(at, std::min<qsizetype>(4, text.size() - at));
                bool valid = false;
                const ushort unit = digits.toUShort(&valid, 16);
                if (digits.size() < 4 || !valid || digits.startsWith(u'+')) return false;
                result += QChar(unit);
                at += 4;
                return true;
            }
            default: result += c; return true;
        }
    }

    // The letters, digits and `others` from here on.
    QStringView lettersAnd(QStringView others) {
        const qsizetype from = at;
        while (at < text.size() && (text[at].isLetterOrNumber() || others.contains(text[at]))) at++;
        return text.sliced(from, at - from);
    }

    std::optional<QString> name() {
        const QStringView name = lettersAnd(u"_$-");
        if (name.isEmpty()) return {};
        return name.toString();
    }

    std::optional<QJsonValue> word() {
        const QStringView word = lettersAnd(u"+-.");
        if (word == u"true") return QJsonValue(true);
        if (word == u"false") return QJsonValue(false);
        if (word == u"null") return QJsonValue(QJsonValue::Null);
        if (const std::optional<qint64> whole = parseInt(word)) return QJsonValue(*whole);
        const std::optional<double> number = parseDouble(word);
        if (!number || !std::isfinite(*number)) return {};
        return QJsonValue(*number);
    }

    QStringView text;
    qsizetype at = 0;
};

}  // namespace

std::optional<QJsonValue> readLooseJson(QByteArrayView bytes) {
    const std::optional<QString> text = decode(bytes, Encoding::Utf8);
    return text ? LooseReader(*text).document() : std::nullopt;
}

}  // namespace qorv
