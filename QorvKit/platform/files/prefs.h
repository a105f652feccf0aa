// The preferences: one JSON file, in memory for reading, readable at once after a write. Main thread only.
//
// Kinds stay apart: a getter answers nothing for a value of another kind, so a text of digits is no number. Only the two
// numeric kinds stand for each other. Keys that nobody here knows, those of a newer version, survive.

#pragma once

#include "platform/tasks/timers.h"

#include <QJsonArray>
#include <QJsonObject>
#include <QString>

#include <optional>

namespace qorv {

class Preferences {
   public:
    explicit Preferences(const QString& path);
    ~Preferences() { flush(); }
    Preferences(const Preferences&) = delete;
    Preferences& operator=(const Preferences&) = delete;

    std::optional<QString> text(const QString& key) const;
    std::optional<bool> boolean(const QString& key) const;
    std::optional<qint64> integer(const QString& key) const;             // a fraction is cut off
    std::optional<double> number(const QString& key) const;
    std::optional<QJsonArray> list(const QString& key) const;
    std::optional<QJsonObject> dictionary(const QString& key) const;
    bool flag(const QString& key) const { return boolean(key).value_or(false); }

    void set(const QString& key, const QJsonValue& value);
    template <class T>
    void set(const QString& key, const std::optional<T>& value) {        // an absent one removes the key
        value ? set(key, QJsonValue(*value)) : remove(key);
    }
    void remove(const QString& key);

    // Writes at once what a burst of changes would have written a moment later. At quit and before a restart.
    void flush();

    // Hears, once each, that the file was damaged and set aside, or cannot be written. What happened before is told at once.
    void onProblem(std::function<void(const QString&)> hear);

   private:
    struct File;
    void load();
    void saveSoon();

    std::shared_ptr<File> file;
    QJsonObject values;
    quint64 version = 0;                           // counts changes
    Timer soon;
};

// Those of the program, in configFolder()/preferences.json.
Preferences& preferences();

}  // namespace qorv
