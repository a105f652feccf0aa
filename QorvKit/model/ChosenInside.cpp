/*
 * Holds back the first reading of a repository that brings filters until its project key has been
 * chosen, now or in an earlier run. `ask` throws while it waits and doesn't resume by itself:
 * after `choose` it has to be called again.
 */
#include "model/ChosenInside.h"

#include "git/status/OwnFilters.h"
#include "platform/files/prefs.h"
#include "platform/tasks/background.h"
#include "platform/text/language.h"

#include <QJsonArray>
#include <QSet>

namespace qorv::ChosenInside {

static QSet<QString> chosen, harmless, awaited;    // by project key

void choose(const Location& repo) { chosen.insert(repo.projectKey()); }

bool isAwaited(const Location& repo) { return awaited.contains(repo.projectKey()); }

Task<> ask(Location repo) {
    static const QString preference = "chosenInside";
    const QString key = repo.projectKey();
    if (harmless.contains(key)) co_return;
    if (co_await background([repo] { return Git::bringsFilters(repo); })) {
        // Read after the wait, since another `ask` may have added a key meanwhile. Nothing is
        // awaited between here and `set`, so no entry is lost.
        QJsonArray known = preferences().list(preference).value_or(QJsonArray());
        if (!known.contains(key)) {
            if (!chosen.contains(key)) {
                awaited.insert(key);
                throw Error{
                    say("It lies inside another repository, and names programs for its files. They run once you select it.",
                        "它位于另一个仓库之内，并为其文件指定了程序。选中它之后，这些程序才会运行。")};
            }
            known.append(key);
            preferences().set(preference, known);
        }
    }
    awaited.remove(key);
    harmless.insert(key);
}

}  // namespace qorv::ChosenInside
