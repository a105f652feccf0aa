// Lines that are left out of the next commit stay out, whatever becomes of their file.

#include "git/committing/SeenChange.h"

#include "diff/EditableText.h"
#include "git/committing/PickedLines.h"
#include "git/comparing/LineDiff.h"
#include "support/random_text.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

using WorkingTree::Sides;

QStringList decoded(const QByteArray& bytes) { return EditableText::decodeLines(bytes); }

Sides sidesOf(const QStringList& before, const QStringList& after, const QString& end = "\n") {
    const auto bytes = [](const QStringList& lines, const QString& end) {
        return lines.isEmpty() ? QByteArray() : (lines.join(end) + end).toUtf8();
    };
    Sides sides{.oldBytes = bytes(before, "\n"), .newBytes = bytes(after, end)};
    sides.oldText = decoded(sides.oldBytes);
    sides.newText = decoded(sides.newBytes);
    sides.hunks = Git::diff(sides.oldBytes, sides.newBytes, false).value();
    return sides;
}

// A text in pieces: each line is as in the last commit, new, or stands in place of an old one; those
// that differ are in the commit or out.
struct Piece {
    enum class Kind { same, added, changed };
    QString text, old = {};
    Kind kind = Kind::same;
    bool isOut = false;
};

struct Text {
    QList<Piece> pieces;
    QString end = "\n";                            // of each line on the disk

    QStringList committed() const {
        QStringList lines;
        for (const Piece& piece : pieces)
            if (piece.kind != Piece::Kind::added) lines.append(piece.kind == Piece::Kind::changed ? piece.old : piece.text);
        return lines;
    }
    QStringList onDisk() const {
        QStringList lines;
        for (const Piece& piece : pieces) lines.append(piece.text);
        return lines;
    }
    QStringList toCommit() const {
        QStringList lines;
        for (const Piece& piece : pieces) {
            if (piece.kind == Piece::Kind::changed && piece.isOut) lines.append(piece.old);
            else if (piece.kind != Piece::Kind::added || !piece.isOut) lines.append(piece.text);
        }
        return lines;
    }
    Sides sides() const { return sidesOf(committed(), onDisk(), end); }
    QSet<ChangeLine> leftOut(const Sides& sides) const {
        QSet<ChangeLine> out;
        int oldLine = 0;
        for (int line = 0; line < pieces.size(); line++) {
            const Piece& piece = pieces[line];
            if (piece.isOut) out.insert({false, line, piece.text});
            if (piece.isOut && piece.kind == Piece::Kind::changed) out.insert({true, oldLine, piece.old});
            oldLine += piece.kind != Piece::Kind::added;
        }
        return out & changeLines(sides);
    }
};

QList<Piece> function(const QString& name, Piece::Kind kind, bool isOut, test::Random& random) {
    QList<Piece> pieces;
    const auto add = [&](const QString& text) { pieces.append({text, {}, kind, isOut}); };
    add("void " + name + "() {");
    for (int i = test::upTo(3, random); i >= 0; i--)
        add(QString("    %1_%2(value=%3);").arg(name).arg(i).arg(test::upTo(9, random)));
    if (test::upTo(1, random)) add("    return;");
    add("}");
    add("");
    return pieces;
}

struct World {
    explicit World(int seed) : random(uint(seed)) {
        for (int i = test::upTo(4, random) + 1; i >= 0; i--) {
            const int kind = test::upTo(2, random);
            text.pieces += function(QString("f%1x%2").arg(i).arg(seed), kind == 0 ? Piece::Kind::same : Piece::Kind::added,
                                    kind == 1, random);
        }
        for (Piece& piece : text.pieces) {
            if (piece.kind != Piece::Kind::same || !piece.text.contains("value") || test::upTo(2, random)) continue;
            piece.old = std::exchange(piece.text, piece.text + " // changed");
            piece.kind = Piece::Kind::changed;
            piece.isOut = test::upTo(1, random);
        }
    }

    // Beside lines that are left out some may keep their old blanks.
    void indentWithTabs() {
        for (Piece& piece : text.pieces) {
            if (piece.kind == Piece::Kind::same && piece.text.startsWith(' ')) {
                piece.old = piece.text;
                piece.kind = Piece::Kind::changed;
            }
            piece.text.replace("    ", "\t");
        }
    }

    // What other programs do to a file. Answers with what it was.
    const char* edit() {
        QList<int> starts = {0};
        for (int i = 1; i < text.pieces.size(); i++)
            if (text.pieces[i - 1].text.isEmpty()) starts.append(i);
        const int place = starts[test::upTo(int(starts.size()) - 1, random)];
        const auto insert = [&](int at, const QList<Piece>& pieces) {
            for (qsizetype i = pieces.size(); i-- > 0;) text.pieces.insert(at, pieces[i]);
        };
        switch (test::upTo(6, random)) {
            case 0:
                insert(0, QList<Piece>(10, {"#include <new.h>", {}, Piece::Kind::added}));
                return "lines above";
            case 1:
                insert(place, function("pulled", Piece::Kind::same, false, random));
                return "a pull";
            case 2:
                for (Piece& piece : text.pieces)
                    if (piece.kind != Piece::Kind::same) piece.text.replace("=", " = ");
                return "a formatter";
            case 3:
                for (Piece& piece : text.pieces)
                    if (piece.kind != Piece::Kind::same && piece.text.contains("value") && !test::upTo(2, random))
                        piece.text.replace("value", "other");
                return "words of single lines";
            case 4:
                for (int i = 0; i + 1 < text.pieces.size(); i++) {
                    const Piece piece = text.pieces[i], next = text.pieces[i + 1];
                    const bool areAdded = piece.kind == Piece::Kind::added && next.kind == Piece::Kind::added;
                    if (!areAdded || piece.text.isEmpty() || next.text.isEmpty() || test::upTo(2, random)) continue;
                    i++;
                    text.pieces.insert(i, {QString("    more%1();").arg(i), {}, Piece::Kind::added, piece.isOut});
                }
                return "lines within functions";
            case 5:
                for (int i = 0; i < text.pieces.size(); i++) {
                    const bool isNewValue = text.pieces[i].kind == Piece::Kind::added && text.pieces[i].text.contains("value");
                    if (isNewValue && !test::upTo(3, random)) text.pieces.removeAt(i--);
                }
                return "removed lines";
            default: return "nothing";
        }
    }

    test::Random random;
    Text text;
};

QStringList made(const Sides& sides, const QSet<ChangeLine>& leftOut) { return decoded(compose(sides, leftOut).value_or("?")); }

TEST(SeenChange, FindsLeftOutLinesAgain) {
    int tried = 0;
    for (int seed = 1; seed <= 100; seed++) {
        World world(seed);
        Sides sides = world.text.sides();
        const QSet<ChangeLine> chosen = world.text.leftOut(sides);
        if (chosen.isEmpty() || made(sides, chosen) != world.text.toCommit()) continue;    // Git has cut the text elsewhere
        SeenChange choice = SeenChange::of(sides, chosen);
        for (int step = 0; step < 3; step++) {
            tried++;
            const QString before = world.text.onDisk().join('\n'), what = world.edit();
            sides = world.text.sides();
            choice = choice.in(sides);
            ASSERT_EQ(made(sides, choice.leftOut(sides)).join('\n'), world.text.toCommit().join('\n'))
                << seed << ", " << qPrintable(what) << " after\n" << qPrintable(before);
        }
    }
    EXPECT_GT(tried, 150);
}

TEST(SeenChange, TearsNothingWhenAWholeFileIsWrittenAnew) {
    const auto withoutBlanks = [](const QStringList& lines) { return lines.join('\n').remove(' ').remove('\t'); };
    for (int seed = 1; seed <= 100; seed++) {
        World world(seed);
        const Sides before = world.text.sides();
        const QSet<ChangeLine> chosen = world.text.leftOut(before);
        if (chosen.isEmpty() || made(before, chosen) != world.text.toCommit()) continue;
        const SeenChange choice = SeenChange::of(before, chosen);
        if (seed % 2) world.text.end = "\r\n";
        else world.indentWithTabs();
        const Sides sides = world.text.sides();
        ASSERT_EQ(withoutBlanks(made(sides, choice.in(sides).leftOut(sides))), withoutBlanks(world.text.toCommit())) << seed;
    }
}

// A formatter, or whoever has thought better of it; and an editor that writes a file in two steps.
TEST(SeenChange, RemembersLinesThatAreGoneForAMoment) {
    const QStringList committed = {"one", "two", "three"},
                      edited = {"one", "user=me", "password=hunter2", "two", "three", "port=80"};
    const Sides sides = sidesOf(committed, edited);
    const ChangeLine secret{false, 2, "password=hunter2"};
    const SeenChange choice = SeenChange::of(sides, {secret});
    const struct {
        QStringList meanwhile;
        bool isAway;
    } cases[] = {{{"one", "user=me", "two", "three", "port=80"}, true},
                 {{}, true},
                 {committed, true},
                 {{"one", "user=me", "password = 'hunter2'", "two", "three"}, false}};
    for (const auto& [meanwhile, isAway] : cases) {
        const SeenChange then = choice.in(sidesOf(committed, meanwhile));
        EXPECT_EQ(then.awaySince != 0, isAway) << qPrintable(meanwhile.join('\n'));
        EXPECT_EQ(then.in(sides).leftOut(sides), QSet<ChangeLine>{secret}) << qPrintable(meanwhile.join('\n'));
    }
    const Sides twice = sidesOf(committed, QStringList{"password=hunter2"} + edited);
    EXPECT_EQ(choice.in(twice).leftOut(twice),
              (QSet<ChangeLine>{{false, 0, "password=hunter2"}, {false, 3, "password=hunter2"}}));
    const Sides others = sidesOf(committed, {"one", "host=there", "two", "three"});
    EXPECT_TRUE(choice.in(sidesOf(committed, committed)).in(others).leftOut(others).isEmpty());
}

// A script puts all changes into a stash and takes them out again, and only then is saved what was typed beside them.
TEST(SeenChange, LeavesOutAShortLineThatComesBackBesideNewOnes) {
    const QStringList committed = {"one", "two", "three", "four"};
    const struct {
        QStringList before, after;                 // between "one" and "two"
        QStringList out, outAfter;
    } cases[] = {{{"DEBUG=1"}, {"port = 8080 or more", "DEBUG=1"}, {"DEBUG=1"}, {"DEBUG=1"}},
                 {{"DEBUG=1"}, {"PORT=80", "DEBUG=1"}, {"DEBUG=1"}, {"DEBUG=1"}},
                 {{"A=1", "DEBUG=1"}, {"A=12", "DEBUG=1"}, {"DEBUG=1"}, {"DEBUG=1"}},
                 {{"A=1", "B=2"}, {"A=1", "typed in between", "B=2"}, {"A=1", "B=2"}, {"A=1", "typed in between", "B=2"}},
                 {{"DEBUG=1", "KEY=2"}, {"DEBUG=1", "KEY=23"}, {"DEBUG=1", "KEY=2"}, {"DEBUG=1", "KEY=23"}},
                 // Another function in the same place is not the one that was left out.
                 {{"void greetUser() {", "    return;", "}"},
                  {"void connectUser() {", "    return;", "}"},
                  {"void greetUser() {", "    return;", "}"},
                  {}}};
    const auto with = [&](const QStringList& lines) { return committed.first(1) + lines + committed.sliced(1); };
    const QStringList pulled = {"pulled in the meantime"};
    for (const auto& [before, after, out, outAfter] : cases) {
        const auto linesOut = [&](const QStringList& lines, const QStringList& text) {
            QSet<ChangeLine> found;
            for (const QString& line : lines) found.insert({false, int(text.indexOf(line)), line});
            return found;
        };
        const SeenChange choice = SeenChange::of(sidesOf(committed, with(before)), linesOut(out, with(before)));
        for (const QStringList& above : {QStringList(), pulled}) {
            const QStringList head = above + committed, text = above + with(after);
            const Sides sides = sidesOf(head, text);
            EXPECT_EQ(choice.in(sidesOf(head, head)).in(sides).leftOut(sides), linesOut(outAfter, text))
                << qPrintable(text.join('\n'));
        }
    }
}

// An agent has committed all that was there while somebody typed on, and both are seen at once.
TEST(SeenChange, LeavesOutNothingNewOnceItsLinesAreCommitted) {
    const QStringList committed = {"one", "two", "three", "four"}, edited = {"one", "password=hunter2", "two", "three", "four"};
    QStringList typed = edited;
    typed[3] += " and more";
    const SeenChange choice = SeenChange::of(sidesOf(committed, edited), {{false, 1, "password=hunter2"}});
    const Sides sides = sidesOf(edited, typed);
    EXPECT_EQ(choice.in(sides).leftOut(sides), QSet<ChangeLine>());
}

// `git reset --soft`, to make one commit of several.
TEST(SeenChange, LeavesOutNothingOfCommitsThatWereTakenBack) {
    const QStringList first = {"void greet() {", "    puts(greeting);", "}"};
    const QStringList last = {"void greet() {", "    puts(longGreeting);", "}", "", "void connect() {", "    openSocket(server);",
                              "    sendGreeting(user);", "    return;", "}", "", "int main() {", "    connect();", "}"};
    QStringList onDisk = last;
    onDisk[10] = "int main(int count, char** words) {";
    onDisk.insert(6, "    sendPassword(hunter2);");
    onDisk.removeAt(8);                            // "return;"
    const Sides before = sidesOf(last, onDisk);
    const ChangeLine secret{false, 6, "    sendPassword(hunter2);"};
    const SeenChange choice = SeenChange::of(before, {secret, {true, 7, "    return;"}});
    for (const QStringList& head : {first, QStringList()}) {
        const Sides sides = sidesOf(head, onDisk);
        const SeenChange now = choice.in(before).besideEarlier(before, sides);
        EXPECT_EQ(now.leftOut(sides), QSet<ChangeLine>{secret});
        EXPECT_EQ(now.in(sides), now);
    }
    const Sides clean = sidesOf(last, last);
    EXPECT_NE(choice.in(clean).besideEarlier(clean, sidesOf(first, last)).awaySince, 0);
}

}  // namespace
}  // namespace qorv
