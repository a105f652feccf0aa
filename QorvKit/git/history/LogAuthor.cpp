/*
 * Finds out who wrote the commits of a history and who the user is. Both answers are read by
 * `readAuthor` from lines in the form of `git shortlog`, and `joinedAuthors` then puts entries of
 * one person together. An address identifies a person in any case of letters; the name does so
 * only where an address is missing.
 */
#include "git/history/LogAuthor.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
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
    // Without an address in angle brackets, the whole text is the name.
    if (address < 0 || !who.endsWith('>')) return LogAuthor{who, {}, commits};
    return LogAuthor{trimBlanks(who.first(address)).toString(), who.sliced(address + 1).chopped(1), commits};
}

}  // namespace

QStringList LogAuthor::logOptions() const {
    return {"--use-mailmap", "-i", "--fixed-strings", "--author=" + (email.isEmpty() ? name + " <" : '<' + email + '>')};
}

bool LogAuthor::isSame(const LogAuthor& other) const {
    // One missing address is enough to let the names decide, and their case then counts.
    if (email.isEmpty() || other.email.isEmpty()) return name == other.name;
    return lower(email) == lower(other.email);
}

QList<LogAuthor> joinedAuthors(const QList<LogAuthor>& all) {
    struct Person {
        LogAuthor author;
        QHash<QString, int> names;                 // with their commits
    };
    std::vector<Person> people;
    // Holds indexes and not pointers, because `people` moves its elements as it grows.
    QHash<QString, size_t> places;
    for (const LogAuthor& author : all) {
        // The " <" after a name keeps it from meeting an address that is spelled alike.
        const QString key = author.email.isEmpty() ? author.name + " <" : lower(author.email);
        const auto known = places.constFind(key);
        if (known == places.cend()) {
            places.insert(key, people.size());
            people.push_back({author, {{author.name, author.commits}}});
            continue;
        }
        Person& person = people[*known];
        person.author.commits += author.commits;
        // Counts are summed for each spelling before they are compared. With 5 commits as "Ada"
        // and twice 3 as "Ada E.", the second 3 makes it 6 and changes the name; a tie keeps the
        // earlier one.
        if ((person.names[author.name] += author.commits) > person.names.value(person.author.name))
            person.author.name = author.name;
    }
    QList<LogAuthor> joined;
    for (Person& person : people) joined.append(std::move(person.author));
    // People with equally many commits stay in the order in which they first appeared.
    std::ranges::stable_sort(joined, std::greater(), &LogAuthor::commits);
    return joined;
}

namespace Git {

QList<LogAuthor> authors(const QStringList& revisions, const Location& repo) {
    QList<LogAuthor> all;
    try {
        checkRevisions(revisions);
        // HEAD has to be named: without a revision, `git shortlog` may read a log from its
        // standard input instead.
        const QStringList asked = revisions.isEmpty() ? QStringList("HEAD") : revisions;
        const QByteArray output = runData(QStringList{"shortlog", "-sne", "--ignore-missing"} + asked + QStringList("--"), repo);
        for (const QByteArrayView line : records(output, '\n'))
            if (auto author = readAuthor(line)) all.append(std::move(*author));
    } catch (const Error&) {
        return {};
    }
    return joinedAuthors(all);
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
    if (user == LogAuthor()) return {};
    if (email.isEmpty()) return user;
    // The name and address go through `.mailmap`, as those from `git shortlog` do, so that the
    // user can be found among the authors.
    const QByteArray known = quietly([&] { return runData({"check-mailmap", fill("%1 <%2>", name, email)}, repo); });
    // The 0 stands in the place of the commit count, to give the answer the form that `readAuthor`
    // expects.
    return readAuthor("0\t" + known.trimmed()).value_or(user);
}

}  // namespace Git
}  // namespace qorv
