// Random texts in all encodings, searched with random switches: what is found is what `git grep` finds with the same ones, and
// the column is that of the match in the lines that an editor shows. One thing only differs: "ü" is a letter, so that "ber" is
// no whole word in "über".
//
// QORV_SEARCHES sets how many repositories are searched, QORV_SEARCHES_SEED which is the first.

#include "diff/EditableText.h"
#include "git/Grep.h"
#include "platform/processes/process.h"
#include "support/random_text.h"
#include "support/repository.h"

#include <gtest/gtest.h>

#include <map>

#include <unistd.h>

namespace qorv {
namespace {

using Place = std::pair<QString, int>;             // a file and its line, from 1

// Git finds bytes: what begins within a character, and letters of one encoding in another, are left out here.
const QStringList pieces = {"needle", "Needle", "need", "x",  "_",  "12", "@Override", "$price", "run()", "(", " ",
                            " ",      " ",      "\t",   "-",  ".",  "é",  "ü",         "e\u0301", "你好",  "的", "，",
                            "😀",     "❤\uFE0F"};
// "x*" can match nothing at all, "need(?=l)" looks beyond its match, and "e$" depends on what ends
// a line in the file.
const QStringList expressions = {"n[a-z]+", "^\\s*\\S", "12", "e$", "need(?=l)", "(N|r)[eu]", "x*", "d.+e", "\\$\\w+", "[(@]"};

QString randomWords(int most, test::Random& random) {
    QString text;
    // One to most pieces, so neither a line nor a plain pattern is ever empty; most must be at
    // least 1.
    for (int count = 1 + test::upTo(most - 1, random); count > 0; count--)
        text += pieces[test::upTo(int(pieces.size()) - 1, random)];
    return text;
}

// One repository with what is needed to compare two searches of it: texts holds the lines as the
// editor splits them, formats turns a column in characters into Git's bytes. search may run many
// times, as it only moves random on and empties its own copy of Git's result.
struct Searched {
    Searched(unsigned seed) : random(seed) {
        for (int i = 0; i < 12; i++) {
            const QString name = QString::number(i);
            TextFormat& format = formats[name] = test::randomFormat(random);
            QStringList lines;
            for (int count = test::upTo(9, random); count >= 0; count--) {
                // Five lines in six have up to 8 pieces, most others up to 300, and one in 246 up
                // to 50,000, so that very long lines occur too.
                const int most = test::upTo(5, random) ? 8 : test::upTo(40, random) ? 300 : 50'000;
                lines.append(randomWords(most, random));
            }
            repo.write(name, test::randomFile(lines, format, random));
            texts[name] = EditableText::decodeLines(repo.read(name));
        }
        // Git looks neither behind a link nor into another repository.
        EXPECT_EQ(symlink("0", repo.path("link").toUtf8()), 0);
        repo.git({"init", "--quiet", "inner"});
        // The same text as in "0", so that a search which went in here would find something. Git
        // refuses to add a nested repository without a commit, hence the commit below.
        repo.write("inner/0", repo.read("0"));
        repo.git({"-C", "inner", "add", "0"});
        repo.git({"-C", "inner", "commit", "--quiet", "--message=inner"});
        // In the other half of the cases the files stay untracked, which is why Git is asked with
        // --untracked.
        if (test::upTo(1, random)) repo.commit("all");
    }

    // Where the first match of each line begins, in bytes.
    std::map<Place, int> foundByGit(const QString& pattern, const GrepOptions& options) const {
        QStringList arguments = {"grep", "-I", "--untracked", "-n", "--column", "--null", "--no-color"};
        if (!options.caseSensitive) arguments << "-i";
        if (options.wholeWord) arguments << "-w";
        // ANYCRLF lets "e$" match before a carriage return as well, and UCP extends \w and \s
        // beyond ASCII. The -e is needed since a plain pattern may begin with "-".
        if (options.regex) arguments << "-P" << "-e" << "(*ANYCRLF)(*UCP)" + pattern;
        else arguments << "-F" << "-e" << pattern;
        Environment environment = processEnvironment();
        environment["LC_ALL"] = "C.UTF-8";
        const process::Output output = process::run({.program = findExecutable("git", environment).value(),
                                                     .args = arguments,
                                                     .folder = repo.path(),
                                                     .environment = environment});
        std::map<Place, int> found;
        for (const QByteArray& record : output.out.split('\n')) {
            const QByteArrayList parts = record.split('\0');
            if (parts.size() > 2) found[{parts[0], parts[1].toInt()}] = parts[2].toInt() - 1;
        }
        return found;
    }

    void search() {
        const GrepOptions options = {.caseSensitive = test::upTo(1, random) == 0,
                                     .wholeWord = test::upTo(1, random) == 0,
                                     .regex = test::upTo(2, random) == 0};
        const QString pattern =
            options.regex ? expressions[test::upTo(int(expressions.size()) - 1, random)] : randomWords(3, random);
        SCOPED_TRACE(testing::Message() << '"' << pattern.toStdString() << '"' << (options.caseSensitive ? " case" : "")
                                        << (options.wholeWord ? " words" : "") << (options.regex ? " expression" : ""));
        std::map<Place, int> expected = foundByGit(pattern, options);
        const Pattern same = Git::patternOf(pattern, options);
        Git::grep(pattern, options, repo.location(), 100'000, [&](const QList<GrepHit>& hits) {
            for (const GrepHit& hit : hits) {
                SCOPED_TRACE(hit.path.toStdString() + ':' + std::to_string(hit.line.shown()));
                // Taking the place out does two things: a second hit in the same line counts as
                // unknown to Git, and what remains after the search was missed.
                const auto git = expected.extract({hit.path, hit.line.shown()});
                if (!git) {
                    ADD_FAILURE() << "Git does not find it";
                    continue;
                }
                const QString& line = texts.at(hit.path).at(hit.line.index());
                EXPECT_EQ(hit.text, line.sliced(hit.cut, hit.text.size()));
                const TextFormat& format = formats.at(hit.path);
                const qsizetype mark = format.bom && hit.line == LineNumber() ? 3 : 0;
                // Git counts bytes, those of the byte order mark included. In UTF-8 with a mark,
                // the "n" of "é needle" in the first line has column 2 and becomes 3 + 2 + 1 = 6.
                const qsizetype before = mark + encode(line.first(hit.column), format.encoding)->size();
                // Git takes "ber" in "über" for a whole word, so its first match may come earlier
                // in the line.
                if (options.wholeWord && hasAccents(line)) EXPECT_GE(before, git.mapped());
                else EXPECT_EQ(before, std::max(qsizetype(git.mapped()), mark));
                const bool isOfMark = git.mapped() < mark;     // Git takes it for a sign of the text
                EXPECT_TRUE(isOfMark || same.at(line, hit.column)) << "no match begins at the caret";
            }
        });
        for (const auto& [place, column] : expected) {
            // Two kinds of leftovers are allowed: those in lines with accents when whole words are
            // searched, and matches that begin within the mark of the first line.
            const bool isNoWord = options.wholeWord && hasAccents(texts.at(place.first).at(place.second - 1));
            const bool isOfMark = formats.at(place.first).bom && place.second == 1 && column < 3;
            EXPECT_TRUE(isNoWord || isOfMark) << "not found: " << place.first.toStdString() << ':' << place.second;
        }
    }

    // Has to know the accented letters in pieces; one added there and not here could be reported
    // as a difference.
    static bool hasAccents(const QString& line) { return line.contains(u'é') || line.contains(u'ü') || line.contains(u'\u0301'); }

    const test::Repository repo;
    test::Random random;
    std::map<QString, TextFormat> formats;
    std::map<QString, QStringList> texts;
};

TEST(RandomSearches, FindWhatGitFinds) {
    const int first = qEnvironmentVariableIntValue("QORV_SEARCHES_SEED"), more = qEnvironmentVariableIntValue("QORV_SEARCHES");
    // Seeds 0 to 7 unless set, with up to fifteen searches each in the same files.
    for (int seed = first; seed < first + (more ? more : 8) && !testing::Test::HasFailure(); seed++) {
        SCOPED_TRACE(testing::Message() << "seed " << seed);
        Searched repository(static_cast<unsigned>(seed));
        for (int i = 0; i < 15 && !testing::Test::HasFailure(); i++) repository.search();
    }
}

}  // namespace
}  // namespace qorv
