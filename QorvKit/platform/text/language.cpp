/*
 * Picks the English or the Chinese wording of a text. The choice is one atomic for the whole
 * process: it starts undecided, the first question settles it from the system's languages, and
 * `setUsesChinese` overwrites it.
 */
#include "platform/text/language.h"

#include <QLocale>

#include <atomic>

namespace qorv {

namespace {
enum Choice { Undecided, English, Chinese };
std::atomic<Choice> choice = Undecided;
}  // namespace

QStringList preferredLanguages() {
    QStringList languages = QLocale::system().uiLanguages();
    languages.removeAll(u"C"_qs);
    return languages;
}

// With no language left, `value(0)` is an empty string, and English is taken.
bool prefersChinese() { return preferredLanguages().value(0).startsWith(u"zh"); }

bool usesChinese() {
    if (choice == Undecided) setUsesChinese(prefersChinese());
    return choice == Chinese;
}

void setUsesChinese(bool chinese) { choice = chinese ? Chinese : English; }

QString say(const QString& english, const QString& chinese) { return usesChinese() ? chinese : english; }

}  // namespace qorv
