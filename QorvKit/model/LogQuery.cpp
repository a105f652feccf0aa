#include "model/LogQuery.h"

#include "git/branches/GitRef.h"
#include "platform/text/text.h"

namespace qorv {

QStringList LogQuery::revisions() const { return range ? QStringList{range->include, '^' + range->exclude} : refs; }

QString LogQuery::searched() const { return trimBlanks(text).toString(); }

bool LogQuery::leavesOut() const { return history || author || !searched().isEmpty(); }

std::optional<QString> LogQuery::refsTitle() const {
    if (refs.isEmpty() || showsAllBranches()) return {};
    QStringList names;
    for (const QString& ref : refs.first(qMin<qsizetype>(2, refs.size()))) names.append(shortRefName(ref));
    const qsizetype others = refs.size() - names.size();
    return names.join(", ") + (others > 0 ? fill(" +%1", others) : QString());
}

}  // namespace qorv
