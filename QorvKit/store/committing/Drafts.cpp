#include "store/committing/Drafts.h"

#include "model/Project.h"
#include "platform/files/prefs.h"
#include "platform/text/text.h"

#include <QJsonObject>

namespace qorv {

namespace {

const QString preference = "commitMessages";

// What the user has written. The message of the last commit, or the one that Git proposes for a merge, is there again by itself.
QString written(const Project& project) {
    const QString& message = project.commitMessage.peek();
    if (project.amendDraft && message == project.amendDraft->filled) return project.amendDraft->before;
    return project.prefilledMessage == message ? QString() : message;
}

}  // namespace

void keepDraft(const std::shared_ptr<Project>& project) {
    const QJsonObject kept = preferences().dictionary(preference).value_or(QJsonObject());
    project->commitMessage.set(kept[project->key].toString());
    project->commitMessage.didSet([shown = project.get()](const QString&) {
        QJsonObject all = preferences().dictionary(preference).value_or(QJsonObject());
        const QString text = written(*shown);
        if (all[shown->key].toString() == text) return;
        if (trim(text).isEmpty())
            all.remove(shown->key);
        else
            all[shown->key] = text;
        preferences().set(preference, all);
    });
}

}  // namespace qorv
