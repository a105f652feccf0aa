// JSON: strict for our own files, with comments for themes, loose for the manifests of strangers.

#pragma once

#include <QByteArray>
#include <QJsonArray>
#include <QJsonObject>
#include <QJsonValue>
#include <QString>

#include <optional>
#include <variant>
#include <vector>

namespace qorv {

std::optional<QJsonValue> readJson(QByteArrayView);               // any top-level value; nothing on any error
QByteArray writeJson(const QJsonValue&);                          // indented, with a line feed at the end

// JSON as people write it: comments and a comma after the last element are fine, members keep their order.
struct JsonValue {
    struct Member;
    using Array = std::vector<JsonValue>;
    using Object = std::vector<Member>;
    std::variant<std::monostate, bool, double, QString, Array, Object> value;      // the first is null

    const QString* text() const { return std::get_if<QString>(&value); }           // none: it is no text
    const Object* object() const { return std::get_if<Object>(&value); }           // none: it is no object
};
struct JsonValue::Member {                         // a key may come twice
    QString key;
    JsonValue value;
};

// Throws an `Error` that names line and column. No input exhausts the stack.
JsonValue readCommentedJson(const QString& text);

// JSON with comments, single quotes and keys without quotes; UTF-8 only. Nothing on any error or beyond 64 levels.
std::optional<QJsonValue> readLooseJson(QByteArrayView);

}  // namespace qorv
