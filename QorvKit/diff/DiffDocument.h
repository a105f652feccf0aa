// What the viewer shows for one file: the texts of both sides, the hunks between them and how they align; or pictures, or a
// message. Made whole on a worker, then shared on the main thread, where only the right side of an editable one changes.
//
// Side by side, both texts stand in virtual rows: a hunk takes as many as its longer side, unchanged lines one each.

#pragma once

#include "diff/Hunk.h"
#include "diff/TextBuffer.h"
#include "diff/TextFormat.h"

#include <memory>
#include <optional>
#include <utility>
#include <variant>

namespace qorv {

// What a file is known to hold.
struct FileDigest {
    QByteArray bytes = {};
    QByteArray fingerprint = {};                   // SHA-256, 32 bytes
    static FileDigest of(const QByteArray& bytes);
};

// What the editor of the right side needs, as it was when the file was read.
struct EditInfo {
    TextFormat format;
    std::optional<QList<bool>> crlf = {};          // see EditableText
    FileDigest file = {};
    std::optional<QByteArray> base = {};           // the other side of the comparison
    std::optional<QString> readOnlyReason = {};    // none: may be edited
};

class DiffDocument {
   public:
    struct Text {};
    struct Image {
        std::optional<QByteArray> oldImage, newImage;
    };
    struct Message {
        QString title, detail;
        bool isFailure = false;                    // later it may be otherwise
    };
    using Content = std::variant<Text, Image, Message>;

    struct Alignment {
        QList<Hunk> hunks;                         // in order, within the texts, without overlap
        QList<Segment> segments;
        int virtualLineCount = 0;
    };
    static Alignment align(QList<Hunk> hunks, int leftCount, int rightCount);

    // Both texts are there; `hunks` may come from anywhere and are put in order.
    DiffDocument(std::shared_ptr<TextBuffer> left, std::shared_ptr<TextBuffer> right, const QList<Hunk>& hunks,
                 const LanguageSpec& language);
    explicit DiffDocument(Content content);        // no texts: pictures or a message

    bool isText() const { return std::holds_alternative<Text>(content); }

    void realign(QList<Hunk> hunks);               // after an edit or a new comparison
    double rowOfLine(int line, Side side) const;                       // virtual row, with a fraction inside uneven hunks
    std::pair<double, double> linesAtRow(double row) const;            // left and right line, the inverse
    const QList<UnifiedRow>& unifiedRows() const;                      // built on first use
    int unifiedRowIndex(int line, Side side) const;                    // the row that shows it, else the last one before it
    int rightLine(int line, bool isRight) const;                       // the right line that stands for a line of either side

    std::shared_ptr<TextBuffer> left, right;
    QList<Hunk> hunks;
    QList<Segment> segments;
    int virtualLineCount = 0;
    const LanguageSpec* language;
    Content content;
    std::optional<Side> sideWithoutEnd;            // whose last line has no line feed, while the other side's has
    bool isPlainFile = false;                      // a single file on the right, no comparison
    QString leftTitle, rightTitle;
    std::optional<QString> note;                   // "Contents are identical"
    // Whether the right side is the file as Git keeps it. What is kept in another form cannot be committed line by line; of a
    // file that a filter strips, the right side shows the rest, and nothing can be rolled back in it.
    enum class Form { kept, converted, stripped };
    Form form = Form::kept;
    double loadMilliseconds = 0;                   // set by the caller that timed the load
    std::optional<EditInfo> editing;

   private:
    mutable std::optional<QList<UnifiedRow>> unifiedCache;
};

}  // namespace qorv
