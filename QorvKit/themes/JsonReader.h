// JSON as people write it, for theme files: comments and a comma after the last element are fine, members keep their order,
// and what is wrong is told with line and column.

#pragma once

#include <QString>

#include <variant>
#include <vector>

namespace qorv {

struct JsonValue {
    struct Member;
    using Array = std::vector<JsonValue>;
    using Object = std::vector<Member>;
    std::variant<std::monostate, bool, double, QString, Array, Object> value;      // the first is null

    const QString* text() const { return std::get_if<QString>(&value); }           // these two: none for another kind
    const Object* object() const { return std::get_if<Object>(&value); }
};
struct JsonValue::Member {                         // a key may come twice
    QString key;
    JsonValue value;
};

// Throws an `Error` that names the place. No input exhausts the stack.
JsonValue readCommentedJson(const QString& text);

}  // namespace qorv
