#include "diff/Indentation.h"

#include "diff/EditableText.h"
#include "diff/LanguageSpec.h"

#include <algorithm>

namespace qorv {

QString indentUnit(const QStringList& lines, const LanguageSpec& language) {
    static const LanguageSpec &go = LanguageSpec::forPath(u"a.go"_qs), &make = LanguageSpec::forPath(u"Makefile"_qs);
    const auto isIndented = [](const QString& line) { return line.startsWith(u' ') || line.startsWith(u'\t'); };
    // A recipe of a makefile begins with a tab, whatever stands before the other lines.
    const bool usesTabs = &language == &make || (&language == &go && std::ranges::none_of(lines, isIndented));
    return usesTabs ? u"\t"_qs : EditableText::indentUnit(lines);
}

}  // namespace qorv
