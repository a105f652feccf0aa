// Readable texts and places in the messages of failed tests. Every test includes this by itself.

#pragma once

#include "platform/files/location.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include <ostream>

inline void PrintTo(const QString& text, std::ostream* out) { *out << '"' << text.toStdString() << '"'; }
inline void PrintTo(const QJsonArray& json, std::ostream* out) { *out << QJsonDocument(json).toJson().toStdString(); }
inline void PrintTo(const QJsonObject& json, std::ostream* out) { *out << QJsonDocument(json).toJson().toStdString(); }

namespace qorv {
inline void PrintTo(const Location& location, std::ostream* out) { *out << location.projectKey().toStdString(); }
}  // namespace qorv
