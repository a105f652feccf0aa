// Every text of the interface stands in the code in both languages, side by side: say("Commit failed", "提交失败").

#pragma once

#include <QString>
#include <QStringList>

namespace qorv {

// Decided once, on first use: the user's own choice, else what the system prefers.
bool usesChinese();

// The user's own choice; must be made before the first text is shown. Tests may change it at any time.
void setUsesChinese(bool chinese);

// The system's order of languages, such as "de-DE", "en-US".
QStringList preferredLanguages();
bool prefersChinese();                             // the first of them is Chinese

// Picks at the moment of the call; never to be called while statics are initialised.
QString say(const QString& english, const QString& chinese);
inline QString say(const char* english, const char* chinese) {
    return QString::fromUtf8(usesChinese() ? chinese : english);
}

}  // namespace qorv
