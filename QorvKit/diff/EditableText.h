// A text file as lines, and back to the same bytes. The static functions are what editing a list of lines rests on:
// positions are put in order and clamped, never refused.

#pragma once

#include "diff/Hunk.h"
#include "diff/TextFormat.h"
#include "diff/TextPosition.h"

#include <QByteArray>
#include <QList>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv {

// `removed` lines from `start` on gave way to `inserted` ones.
struct LineEdit {
    int start = 0, removed = 0, inserted = 0;
    int growth() const { return inserted - removed; }
    // Where a line goes when others above it come or go; one of the edited lines is `within` then.
    int moved(int line, int within) const {
        if (line >= start + removed) return line + growth();
        return line <= start ? line : within;
    }
    bool operator==(const LineEdit&) const = default;
};

struct Replacement {
    LinePosition end;                              // just behind the inserted text
    LineEdit whole;                                // every line touched
    LineEdit narrowed;                             // without the lines at both ends that read as before
};

struct EditableText {
    QStringList lines;                             // without their endings; never empty: an empty file is one empty line
    TextFormat format;
    std::optional<QList<bool>> crlf;               // one flag a line, only where a file mixes CR LF with LF

    // None when writing the text back would not give the same bytes: an unknown encoding, a lone CR.
    static std::optional<EditableText> decode(const QByteArray& bytes);
    // None when a character does not exist in the encoding.
    static std::optional<QByteArray> encode(const QStringList& lines, const TextFormat& format,
                                            const std::optional<QList<bool>>& crlf);

    // For texts that are only shown: any bytes give a text, and lines (cut at LF and CR LF).
    static QString decodeString(const QByteArray& bytes);
    static QStringList decodeLines(const QByteArray& bytes);

    static LinePosition clampPosition(LinePosition position, const QStringList& lines);
    static QString textBetween(const QStringList& lines, LinePosition from, LinePosition to);     // joined with "\n"
    static Replacement replace(QStringList& lines, LinePosition from, LinePosition to, const QString& text);

    // Carries hunks over an edit of the right side until the next real comparison; looks at line numbers only.
    static QList<Hunk> adjustHunks(QList<Hunk> hunks, const LineEdit& edit);

    static QString indentUnit(const QStringList& lines);                    // a tab or some spaces, guessed from the text
    static int displayColumn(const QString& line, int column);              // tabs reach to the next multiple of 4
};

// Where a caret that moves by words stops.
int wordBoundary(const QString& line, int from, bool forward);
QString leadingIndentation(const QString& line);

}  // namespace qorv
