#include "diff/LanguageSpec.h"

namespace qorv {

struct LanguageTable {
    LanguageSpec text;

    LanguageTable() { text.name = "Text"; }
};

const LanguageSpec& LanguageSpec::text() {
    static const LanguageTable table;
    return table.text;
}

const LanguageSpec& LanguageSpec::forPath(const QString&) { return text(); }

}  // namespace qorv
