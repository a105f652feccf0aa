// The simplest model of an edited text: a string, and those to go back to. Somebody types in it at random, and others write lines
// of their own, which he never touches.

#pragma once

#include "editing/EditorSession.h"
#include "support/random_text.h"

namespace qorv::test {

struct PlainText {
    static inline const QString theirs = "theirs ";            // begins the lines of others

    QString now;
    QStringList undo = {}, redo = {};              // the next one last

    void become(const QString& next) {
        undo.append(std::exchange(now, next));
        if (undo.size() > 300) undo.removeFirst();
        redo.clear();
    }
    void step(QStringList& from, QStringList& to) { to.append(std::exchange(now, from.takeLast())); }

    // By others: in all texts, as if it had always been so.
    void write(const QString& before, const QString& after) {
        now.replace(before, after);
        for (QStringList* texts : {&undo, &redo})
            for (QString& text : *texts) text.replace(before, after);
    }

    // None: it would change nothing, or a line of others. `lines`: as many as the editor shows.
    std::optional<EditorSession::Edit> type(int lines, int& words, Random& random) {
        const QStringList all = now.split('\n');
        const int last = lines - 1, row = upTo(last, random);
        if (all[row].startsWith(theirs)) return {};
        const int column = upTo(int(all[row].size()), random);
        EditorSession::Edit edit{{row, column}, {row, column}, QString(upTo(2, random) ? " w%1" : "\nw%1").arg(++words)};
        if (upTo(3, random) == 0) edit = {{row, 0}, {row, int(all[row].size())}, {}};
        else if (upTo(3, random) == 0 && row < last) edit = {{row, 0}, {row + 1, 0}, {}};
        if (edit.from == edit.to && edit.text.isEmpty()) return {};
        const auto offset = [&](TextPosition at) {
            return at.column + at.row + int(all.mid(0, at.row).join(QString()).size());
        };
        become(QString(now).replace(offset(edit.from), offset(edit.to) - offset(edit.from), edit.text));
        return edit;
    }
};

// Another program: it writes one of its lines anew. What that was, and what it is now.
inline std::pair<QString, QString> writeLine(QString& file, int line, int word) {
    const qsizetype start = file.indexOf(PlainText::theirs + QString::number(line)), end = file.indexOf('\n', start);
    const std::pair change(file.mid(start, end - start), PlainText::theirs + QString("%1 %2").arg(line).arg(word));
    file.replace(change.first, change.second);
    return change;
}

}  // namespace qorv::test
