/*
 * Writes lines to the error output if QORV_TRACE is a number other than 0. A Trace notes the
 * command and the time when it is made, takes the outcome through `ended`, and writes its one line
 * when destroyed, so commands appear in the order in which they finish.
 */
#include "platform/processes/trace.h"

#include "platform/files/paths.h"
#include "platform/tasks/timers.h"
#include "platform/text/text.h"

#include <QSet>

#include <cstdio>
#include <mutex>

namespace qorv {

bool isTracing() { return qEnvironmentVariableIntValue("QORV_TRACE") != 0; }

// Whole, since workers tell side by side.
static void tell(const QString& text) {
    const QByteArray line = pathToBytes(text + u'\n');
    fwrite(line.constData(), 1, size_t(line.size()), stderr);
}

void traceUnknown(const QString& what) {
    static std::mutex lock;
    static QSet<QString> told;
    if (!isTracing()) return;
    const std::lock_guard alone(lock);
    // The set lasts as long as the program and grows with each new text.
    if (told.contains(what)) return;
    told.insert(what);
    tell(QStringLiteral("%1  unknown  %2").arg(seconds(), 10, 'f', 3).arg(what));
}

// As it could be typed, as far as that goes.
static QString lineOf(const QStringList& words) {
    constexpr qsizetype most = 1000;
    QStringList shown;
    for (const QString& word : words) {
        // Quotes are for reading only: an empty word shows as '', but a quote within a word is not
        // escaped.
        const bool isPlain = !word.isEmpty() && !word.contains(u' ') && !word.contains(u'\n');
        shown.append(isPlain ? word : u'\'' + QString(word).replace(u'\n', QStringLiteral("\\n")) + u'\'');
    }
    // Masked before the cut, which might split an address so that its password is no longer
    // recognised.
    return firstCharacters(maskPassword(shown.join(u' ')), most);
}

Trace::Trace(const QString& place, const QStringList& words) {
    if (!isTracing()) return;
    what = maskPassword(place) + QStringLiteral("$ ") + lineOf(words);
    began = seconds();
}

void Trace::ended(int status, int signal) {
    // A signal other than 0 goes before the status.
    if (!what.isEmpty()) end = signal ? QStringLiteral("signal %1").arg(signal) : QStringLiteral("exit %1").arg(status);
}

Trace::~Trace() {
    if (what.isEmpty()) return;
    // The outcome is padded to the eight letters of "given up", so that the commands line up.
    const QString how = QStringLiteral("%1 +%2 s  %3  ").arg(began, 10, 'f', 3).arg(seconds() - began, 0, 'f', 3).arg(end, -8);
    tell(how + what);
}

}  // namespace qorv
