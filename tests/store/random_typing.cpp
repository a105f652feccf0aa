// Somebody types, undoes and reverts in two files, goes from one to the other, while others write the same files, stage and
// commit. Beside it runs the simplest model of a text: a string, and those to go back to. Where both only add, wherever that is,
// no model is needed: every word has to be there, once.
//
// QORV_TYPING_STEPS lets it run for longer, QORV_TYPING_SEED with other random numbers.

#include "canvas/CodeScrollContainer.h"
#include "changes_fixture.h"
#include "model/Following.h"
#include "model/Project.h"
#include "model/TypedText.h"
#include "model/saved.h"
#include "store/Viewing.h"
#include "support/plain_text.h"

#include <QRegularExpression>

using namespace qorv;
using namespace qorv::test;

namespace {

// Each line keeps its own '\n', so joining the list gives back exactly the text, which revert()
// relies on. "a\nb" gives "a\n" and "b", while "a\nb\n" gives "a\n" and "b\n" with no third line.
// An empty text gives an empty list.
QStringList withEnds(const QString& text) {        // as Git counts lines
    QStringList lines = text.split('\n');
    for (QString& line : lines) line += '\n';
    lines.last().chop(1);
    if (lines.last().isEmpty()) lines.removeLast();
    return lines;
}

}  // namespace

// Each action is done twice, in the editor or on disk and in the PlainText that `texts` keeps for
// that path, and the test then compares the two. `shown` has to name the file in the viewer,
// because text() and the comparison go by it. `words` is one counter for whatever gets written.
struct RandomTyping : ChangesTest {
    CodeScrollContainer container;
    // Without the variable the value is 0, so a plain run begins at the same seed each time.
    Random random{unsigned(qEnvironmentVariableIntValue("QORV_TYPING_SEED"))};
    QMap<QString, PlainText> texts;
    QString shown;
    int words = 0;
    QStringList log;                               // what was done, for whoever has to find out

    // The last 25 entries. With 40 in the log it starts at entry 15; with 10 the difference is
    // negative, and max() makes it start at 0.
    std::string latest() const { return log.mid(std::max<qsizetype>(0, log.size() - 25)).join('\n').toStdString(); }

    const std::shared_ptr<EditorSession>& editor() const { return store->viewer->editor; }
    // Encoded with the editor's own format and line ends, so that it can be compared with the text
    // of a file. It takes for granted that the lines can be encoded.
    QString typed() const { return *EditableText::encode(editor()->lines(), editor()->format, editor()->crlf); }
    PlainText& text() { return texts[shown]; }

    // The ASSERT leaves only this method, not the test that called it; the failure it records is
    // what ends the loop there.
    void show(const QString& path) {
        log.append("show " + path);
        shown = path;
        settle();
        Viewing::openFile(*store, path, *project);
        store->viewer->focus();
        ASSERT_TRUE(waitFor([&] { return !store->viewer->isLoading && editor() && editor()->path == path; }))
            << store->viewer->request.peek()->source.index() << store->viewer->readOnlyReason.peek().value_or("").toStdString();
    }
    // The model picks the edit, and the very same one is then made in the editor. It may pick
    // none, and then neither of them changes.
    void type() {
        const auto typed = text().type(int(editor()->lines().size()), words, random);
        if (!typed) return;
        const auto& edit = *typed;
        log.append(QString("type %1,%2 to %3,%4 %5")
                       .arg(edit.from.row)
                       .arg(edit.from.column)
                       .arg(edit.to.row)
                       .arg(edit.to.column)
                       .arg(edit.text));
        // There has to be a selection, because it is dereferenced for the edit below.
        editor()->select(EditorSession::Selection{edit.from, edit.from});
        editor()->change(edit.from.row, [&] {
            return QList{editor()->edit(edit, EditorSession::Kind::other, *editor()->selection)};
        });
    }
    // Settles first, so that the hunks belong to the text as it is now. The expected result is
    // built from lines: left is what the editor compares with, right is the model's text.
    void revert() {
        settle();
        if (!store->viewer->canRevertChanges()) return;
        const auto hunks = store->viewer->document.peek()->hunks;
        const Hunk hunk = hunks[upTo(int(hunks.size()) - 1, random)];
        const QStringList left = withEnds(QString(*editor()->base)), right = withEnds(text().now);
        const QStringList gone = right.mid(hunk.rightStart, hunk.rightCount), back = left.mid(hunk.leftStart, hunk.leftCount);
        // A hunk with a line of the other program on either side is left alone, so only write()
        // changes those lines.
        if ((gone + back).join(QString()).contains(PlainText::theirs)) return;
        log.append(QString("revert %1+%2 to %3").arg(hunk.rightStart).arg(hunk.rightCount).arg(back.join(QString())));
        text().become((right.mid(0, hunk.rightStart) + back + right.mid(hunk.rightEnd())).join(QString()));
        EXPECT_TRUE(store->viewer->revertHunkInText(int(hunks.indexOf(hunk))));
    }
    // Another program: it reads the file, and writes it with one line changed.
    void write() {
        // Either file can be hit, the one that is shown or the other. The change is made to what
        // is on disk, not to the model's text, as what was typed may not be there yet; the model
        // then gets the same replacement of `before` by `after`.
        const QString path = upTo(1, random) ? "a" : "b";
        QString disk = repository.read(path);
        const auto [before, after] = writeLine(disk, upTo(1, random), ++words);
        log.append("write " + path + ": " + after);
        repository.write(path, disk.toUtf8());
        texts[path].write(before, after);
        if (path != shown) texts[path].undo.clear(), texts[path].redo.clear();       // their history ends with what was left
    }
    // The commands change the index and the history but leave the files as they are, so the model
    // needs no step for them.
    void runGit() {
        static const QList<QStringList> commands = {{"add", "-A"},
                                                    {"commit", "-qam", "Some", "--allow-empty"},
                                                    {"reset", "-q"},
                                                    {"commit", "-qa", "--amend", "-m", "Amended", "--allow-empty"},
                                                    {"reset", "-q", "--soft", "HEAD~1"}};
        const QStringList& command = commands[upTo(int(commands.size()) - 1, random)];
        // The only commit has no parent, so HEAD~1 would not exist.
        if (command.last() == "HEAD~1" && repository.git({"rev-list", "--count", "HEAD"}) == "1") return;
        log.append("git " + command.join(' '));
        // It refuses a file that gets shorter in the moment between its looking at it and opening it.
        if (repository.status(command) != 0) repository.git(command);
        project->following.refresh();
    }
    void step() {
        // upTo() includes its limit, so there are twenty equal chances: six of them type, three
        // undo, two redo, and a change of file or a revert has one each.
        switch (upTo(19, random)) {
            case 0: show(upTo(1, random) ? "a" : "b"); break;
            case 1: revert(); break;
            case 2: case 3: write(); break;
            case 4: case 5: runGit(); break;
            case 6: {
                const bool isUsed = upTo(1, random);
                log.append(isUsed ? "use the staging area" : "use no staging area");
                useStagingArea(isUsed);
                break;
            }
            case 7: case 8: settle(); break;
            case 9: case 10: case 11:
                // The model decides whether there is something to undo. Its step moves from one
                // list to the other, and redo below is the same with the lists swapped.
                if (text().undo.isEmpty()) break;
                log.append("undo");
                text().step(text().undo, text().redo);
                container.canvas->undo();
                break;
            case 12: case 13:
                if (text().redo.isEmpty()) break;
                log.append("redo");
                text().step(text().redo, text().undo);
                container.canvas->redo();
                break;
            default: type();
        }
    }
    // With the version that Git has now, unless the text is shown alone.
    bool isComparedWithGit() const {
        // Meant to be polled: false while something loads, so that waitFor() asks again.
        if (store->viewer->isLoading || !editor()) return false;
        if (!editor()->base) return true;
        // ":0:a" is the file as it is staged, "HEAD:a" as it was committed.
        const QString base = *editor()->base, version = (project->isStaging() ? ":0:" : "HEAD:") + shown;
        // What git() returns has lost its last line end, so one is taken off the base as well:
        // "four\n" is compared as "four".
        return (base.endsWith('\n') ? base.chopped(1) : base) == repository.git({"show", version});
    }
    // What others write comes in when it is noticed.
    static QString own(QString text) {
        // Drops the counter and keeps which line it is: "theirs 0 12" and "theirs 0 7" both become
        // "theirs 0". The model has a new number at once, the editor perhaps a few steps later.
        return text.replace(QRegularExpression(PlainText::theirs + "(\\d) \\d+"), PlainText::theirs + "\\1");
    }
};

TEST_F(RandomTyping, AgreesWithASimpleModel) {
    const QByteArray first = "one\ntheirs 0 0\ntwo\nthree\ntheirs 1 0\nfour\n";
    open({{"a", first}, {"b", first}, {"c", ""}}, {});
    container.resize(800, 600);
    store->viewer->attach(container);
    texts = {{"a", {first}}, {"b", {first}}};
    show("a");
    // The variable can only make it longer: anything below 150, or nothing at all, gives 150.
    const int steps = std::max(150, qEnvironmentVariableIntValue("QORV_TYPING_STEPS"));
    for (int i = 0; i < steps && !HasFailure(); ++i) {
        step();
        QCoreApplication::processEvents();
        ASSERT_TRUE(waitFor([&] { return editor() && editor()->path == shown; })) << latest();
        // After every step, but without the numbers of the others' lines, which may still be on
        // their way.
        ASSERT_EQ(own(typed()), own(text().now)) << "step " << i << '\n' << latest();
        // The strict part runs at steps 0, 10, 20 and so on. It saves first, so that both files on
        // disk have to equal the model, this time with the numbers.
        if (i % 10) continue;
        ASSERT_EQ(test::saved(*store->viewer->typed), TextState::saved);
        refresh(*project);
        for (const auto& [path, text] : texts.asKeyValueRange()) ASSERT_EQ(repository.read(path), text.now) << latest();
        EXPECT_TRUE(waitFor([&] { return isComparedWithGit(); }, std::chrono::seconds(10)))
            << editor()->base->toStdString() << latest();
    }
}

// Does without `texts`. Words are only added here, by typeOn() in the editor and by add() on disk,
// so the list of them is enough to check the file.
struct BothAdding : RandomTyping {
    QStringList added;

    // Both sides share the counter, so no word comes twice: "mine1", then "theirs2".
    QString word(const char* whose) { return added.emplaceBack(QString("%1%2").arg(whose).arg(++words)); }
    void typeOn() {
        // One time in four the caret jumps to the start or end of some line; otherwise typing goes
        // on where the last word ended.
        if (upTo(3, random) == 0) {
            const int row = upTo(int(editor()->lines().size()) - 1, random), length = int(editor()->lines()[row].size());
            container.canvas->placeCaret(row, upTo(1, random) ? length : 0);
        }
        const TextPosition caret = editor()->selection->head;
        const bool isAtEnd = caret.column == editor()->lines()[caret.row].size();
        // A space after the word keeps it from running into what follows. A digit right behind it
        // would make it another word, and the check would miss it.
        const QString text = (upTo(2, random) ? " " : "\n") + word("mine") + (isAtEnd ? "" : " ");
        log.append(QString("type %1,%2 %3").arg(caret.row).arg(caret.column).arg(text));
        editor()->change(caret.row, [&] {
            const auto outcome = editor()->edit({caret, caret, text}, EditorSession::Kind::typing, *editor()->selection);
            // The caret moves behind the new word, where the next call goes on.
            editor()->selection = EditorSession::Selection{outcome.end, outcome.end};
            return QList{outcome};
        });
    }
    void add() {
        QStringList lines = QString(repository.read("a")).split('\n');
        // A text that ends with '\n' splits into one empty piece more, which is never picked:
        // "a\nb\n" gives three pieces, and the line is 0 or 1. Inserting at size - 1 below
        // likewise keeps the last line end.
        const int line = upTo(int(lines.size()) - 2, random);
        const QString text = word("theirs");
        switch (upTo(4, random)) {
            case 0: lines.prepend(text); break;
            case 1: lines.insert(lines.size() - 1, text); break;
            case 2: lines.insert(line, text); break;
            case 3: lines[line].prepend(text + ' '); break;
            default: lines[line].append(' ' + text);
        }
        log.append("they add " + text + " near " + QString::number(line));
        repository.write("a", lines.join('\n').toUtf8());
    }
    void stash() {
        refresh(*project);                         // what others have written is known within a moment
        // Exit code 0 means that no file differs from the index. Stashing might then make no
        // entry, and the pop or drop at the end needs one.
        if (repository.status({"diff", "--quiet"}) == 0) return;
        log.append("stash");
        repository.git({"stash", "--quiet"});
        // Up to four times something is typed or noticed while the changes are away.
        for (int times = upTo(4, random); times > 0; --times) upTo(1, random) ? typeOn() : refresh(*project);
        const bool isAsked = upTo(4, random) == 0 && store->viewer->typed->isDirty;
        if (isAsked) {                             // all that is seen is in the file now; what others wrote may have gone before
            EXPECT_EQ(test::saved(*store->viewer->typed), TextState::saved);
            const QString seen = editor()->lines().join('\n');
            // Dropping the stash loses what others wrote and the editor never took in, so those
            // words are no longer asked for. Words that were typed stay in the list.
            added.removeIf([&](const QString& word) { return word.startsWith("theirs") && !seen.contains(word); });
        }
        log.append(isAsked ? "save, and drop the stash" : "stash pop");
        // A pop that Git refuses, or that ends in conflicts, has another exit code.
        EXPECT_EQ(repository.status({"stash", isAsked ? "drop" : "pop", "--quiet"}), 0);
    }
};

TEST_F(BothAdding, LoseNoWord) {
    open({{"a", "one\n\ntwo three\n- four\n"}}, {});
    container.resize(800, 600);
    store->viewer->attach(container);
    show("a");
    store->viewer->focus();
    // typeOn() reads the selection, so the caret needs a place before the first step, here behind
    // "one".
    container.canvas->placeCaret(0, 3);
    const int steps = std::max(100, qEnvironmentVariableIntValue("QORV_TYPING_STEPS"));
    for (int i = 0; i < steps; ++i) {
        switch (upTo(9, random)) {
            case 0: stash(); break;
            case 1: refresh(*project); break;
            case 2: runGit(); break;
            case 3: case 4: add(); break;
            default: typeOn();
        }
        ASSERT_TRUE(waitFor([&] { return editor() != nullptr; })) << latest();
        if (i % 5) continue;
        QString missing;
        EXPECT_TRUE(waitFor([&] {                  // what others have taken back may bring more to save
            refresh(*project);
            if (test::saved(*store->viewer->typed) != TextState::saved) return false;
            const QString text = repository.read("a");
            const auto lost = std::ranges::find_if(added, [&](const QString& word) {
                // Exactly once, so a word that was doubled counts as an error too. The lookahead
                // keeps "mine1" from being found in "mine12".
                return text.count(QRegularExpression(word + "(?!\\d)")) != 1;
            });
            missing = lost == added.end() ? QString() : *lost;
            return missing.isEmpty();
        })) << missing.toStdString() << '\n' << latest() << '\n' << repository.read("a").toStdString();
        // EXPECT goes on after a failure, and each later round would report the same word again.
        if (HasFailure()) return;
    }
}
