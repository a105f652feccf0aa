#include "git/history/LogAuthor.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "platform/tasks/parallel.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

namespace {

// "    42\tAda Example <ada@example.org>"
std::optional<LogAuthor> readAuthor(QByteArrayView line) {
    const auto parts = Git::fields(line, '\t', 2);
    bool isNumber = false;
    const int commits = parts[0].trimmed().toInt(&isNumber);
    if (!isNumber || parts.size() != 2) return {};
    const QString who = trimBlanks(decode(parts[1])).toString();
    const qsizetype address = who.indexOf('<');
    if (address < 0 || !who.endsWith('>')) return LogAuthor{who, {}, commits};
    return LogAuthor{trimBlanks(who.first(address)).toString(), who.sliced(address + 1).chopped(1), commits};
}

}  // namespace

QString LogAuthor::authorPattern() const { return email.isEmpty() ? name + " <" : '<' + email + '>'; }

bool LogAuthor::isSame(const LogAuthor& other) const {
    if (email.isEmpty() || other.email.isEmpty()) return name == other.name;
    return lower(email) == lower(other.email);
}

namespace Git {

QList<LogAuthor> authors(const QStringList& revisions, const Location& repo) {
    QList<LogAuthor> all;
    try {
        checkRevisions(revisions);
        const QStringList asked = revisions.isEmpty() ? QStringList("HEAD") : revisions;
        const QByteArray output = runData(QStringList{"shortlog", "-sne"} + asked + QStringList("--"), repo);
        for (const QByteArrayView line : records(output, '\n'))
            if (auto author = readAuthor(line)) all.append(std::move(*author));
    } catch (const Error&) {
        return {};
    }
    std::ranges::stable_sort(all, std::greater(), &LogAuthor::commits);
    return all;
}

std::optional<LogAuthor> identity(const Location& repo) {
    const auto setting = [&](const char* name) {
        try {
            return trimmedText(runData({"config", name}, repo, {.okStatuses = {0, 1}}));  // 1: not set
        } catch (const Error&) {
            return QString();
        }
    };
    const auto [name, email] = inParallel([&] { return setting("user.name"); }, [&] { return setting("user.email"); });
    const LogAuthor user{name, email};
    return user == LogAuthor() ? std::nullopt : std::optional(user);
}

}  // namespace Git
}  // namespace qorv
