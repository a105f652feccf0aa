// JSON: strict for our own files, loose for the manifests of strangers.

#pragma once

#include <QByteArray>
#include <QJsonArray>
#include <QJsonObject>
#include <QJsonValue>

#include <optional>

namespace qorv {

std::optional<QJsonValue> readJson(QByteArrayView);               // any top-level value; nothing on any error
QByteArray writeJson(const QJsonValue&);                          // indented, with a line feed at the end

// Comments, trailing commas, single quotes and unquoted keys are fine; UTF-8 only. Nothing on any error or beyond 64 levels.
std::optional<QJsonValue> readLooseJson(QByteArrayView);

}  // namespace qorv
