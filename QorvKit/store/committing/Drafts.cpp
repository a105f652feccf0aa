/*
 * Saves unfinished commit messages in the preferences at each write, and puts them back when a
 * project or the groups are set up. One dictionary is keyed by project, the other by group folder.
 * The listeners of both go through `put`, which writes a dictionary only if the entry has really
 * changed. Each text is restored before its listener is attached, so restoring isn't itself stored
 * again.
 */
#include "store/committing/Drafts.h"

#include "model/Project.h"
#include "platform/files/prefs.h"
#include "platform/text/text.h"
#include "store/AppStore.h"
#include "store/groups/ShownGroup.h"

#include <QJsonObject>

namespace qorv {

namespace {

const QString preference = "commitMessages", ofGroups = "groupCommitMessages";

// The project "app" is kept as "app" for the main window and as "window:app" for a window of its
// own.
QString startOf(bool isInMainWindow) { return isInMainWindow ? QString() : "window:"; }

// Most projects have only a draft, which is stored as a simple text.
QJsonValue asValue(const MessageBox::Written& written) {
    QJsonObject reworded;
    for (const auto& [commit, message] : written.reworded.asKeyValueRange()) reworded[commit] = message;
    if (reworded.isEmpty()) return written.draft;
    return QJsonObject{{"draft", written.draft}, {"reworded", reworded}};
}

// Reads both forms that `asValue` makes. A key that isn't there gives an empty draft without
// reworded messages.
MessageBox::Written fromValue(const QJsonValue& value) {
    if (!value.isObject()) return {value.toString(), {}};
    MessageBox::Written written{value["draft"].toString(), {}};
    const QJsonObject reworded = value["reworded"].toObject();
    for (auto message = reworded.begin(); message != reworded.end(); ++message)
        written.reworded[message.key()] = message.value().toString();
    return written;
}

// Makes a new dictionary: if a text in the old one were replaced, that would keep the room of the old text, and grow with each
// letter.
void put(const QString& dictionary, const QString& key, const QJsonValue& value) {
    const QJsonObject before = preferences().dictionary(dictionary).value_or(QJsonObject());
    // An object is never empty here: `asValue` makes one only if there are reworded messages, and
    // these stay even when the draft is blank.
    const bool isEmpty = value.isString() && trim(value.toString()).isEmpty();
    // The group listener hands over every group at each write, so most calls end here.
    if (isEmpty ? !before.contains(key) : before[key] == value) return;
    QJsonObject all;
    for (auto other = before.begin(); other != before.end(); ++other)
        if (other.key() != key) all[other.key()] = other.value();
    if (!isEmpty) all[key] = value;
    preferences().set(dictionary, all);
}

}  // namespace

void keepDraft(const std::shared_ptr<Project>& project, bool isInMainWindow) {
    const QString key = startOf(isInMainWindow) + project->key;
    project->messageBox.restore(fromValue(preferences().dictionary(preference).value_or(QJsonObject())[key]));
    // The project holds this listening, so the callback has a bare pointer: a shared one would
    // keep the project alive for ever. It stores all of `written()` rather than the text it is
    // given, which would lack the other messages.
    project->keepingDraft = project->commitMessage.onWrite(
        [shown = project.get(), key](const QString&) { put(preference, key, asValue(shown->messageBox.written())); });
}

Listening keepGroupDrafts(AppStore& store) {
    const QString start = startOf(!store.single);
    const QJsonObject kept = preferences().dictionary(ofGroups).value_or(QJsonObject());
    QMap<QString, QString> messages;
    for (auto message = kept.begin(); message != kept.end(); ++message)
        if (message.key().startsWith(start)) messages[message.key().sliced(start.size())] = message.value().toString();
    store.group.messages.set(messages);
    return store.group.messages.onWrite([&store, start](const auto&) {
        for (const auto& [folder, message] : store.group.messages.peek().asKeyValueRange())
            put(ofGroups, start + folder, message);
    });
}

}  // namespace qorv
