#include "platform/processes/trace.h"

#include "platform/files/paths.h"
#include "platform/tasks/timers.h"
#include "platform/text/text.h"

#include <cstdio>

namespace qorv {

// As it could be typed, as far as that goes.
static QString lineOf(const QStringList& words) {
    constexpr qsizetype most = 1000;
    QStringList shown;
    for (const QString& word : words) {
        const bool isPlain = !word.isEmpty() && !word.contains(u' ') && !word.contains(u'\n');
        shown.append(isPlain ? word : u'\'' + QString(word).replace(u'\n', QStringLiteral("\\n")) + u'\'');
    }
    return firstCharacters(maskPassword(shown.join(u' ')), most);
}

Trace::Trace(const QString& place, const QStringList& words) {
    if (qEnvironmentVariableIntValue("QORV_TRACE") == 0) return;
    what = maskPassword(place) + QStringLiteral("$ ") + lineOf(words);
    began = seconds();
}

void Trace::ended(int status, int signal) {
    if (!what.isEmpty()) end = signal ? QStringLiteral("signal %1").arg(signal) : QStringLiteral("exit %1").arg(status);
}

Trace::~Trace() {
    if (what.isEmpty()) return;
    const QString how = QStringLiteral("%1 +%2 s  %3  ").arg(began, 10, 'f', 3).arg(seconds() - began, 0, 'f', 3).arg(end, -8);
    const QByteArray line = pathToBytes(how + what + u'\n');
    fwrite(line.constData(), 1, size_t(line.size()), stderr);              // whole: workers tell side by side
}

}  // namespace qorv
