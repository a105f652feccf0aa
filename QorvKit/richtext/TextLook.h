// How the parts of a text look: fonts and colours, what is left out, and what is drawn in the place of characters.

#pragma once

#include "diff/TextPosition.h"
#include "platform/drawing/fonts.h"

#include <QColor>
#include <QPainter>
#include <QString>

#include <functional>
#include <memory>
#include <vector>

namespace qorv {

// Something drawn that stands in the line like a large character: a picture, a formula, a whole table. Without height it is
// only room, which stays with the text beside it.
struct TextBox {
    QSizeF size;
    double drop = 0;                               // how far it reaches below the baseline
    bool isOpaque = false;                         // hides what is painted below it
    std::function<void(QPainter&, const QRectF&)> paint = {};
};

struct TextLook {
    enum class Show {
        Text,
        Nothing,                                   // takes no room; no caret stands inside
        Box,                                       // all its characters together are one box
        Sign,                                      // all its characters together are another one: a space where a line flows on
        Break,                                     // all its characters together end the row
    };
    Show show = Show::Text;
    Font font = {};
    QColor colour = {}, background = {};
    bool underline = false, strike = false;
    bool isCode = false;                           // no ligatures: "!=" stays two characters
    bool hasChip = false;                          // the background is a rounded chip around the text
    double rise = 0;                               // above the baseline
    QString link = {};
    std::shared_ptr<const TextBox> box = {};
    char32_t sign = U' ';
    bool operator==(const TextLook&) const = default;
};

// The looks of all characters of a text. One of no length still has one, for the caret and for what is typed.
class TextLooks {
   public:
    using Look = std::shared_ptr<const TextLook>;
    struct Run {
        int end = 0;
        Look look;
    };

    TextLooks(int length, Look look);

    // Gives the characters of a range another look each: `change` gets what they had. Beyond the text there is nothing to change.
    template <class Change>
    void change(const Range& range, Change change) {
        const auto [first, last] = cut(range);
        for (size_t i = first; i < last; ++i) {
            TextLook changed = *list[i].look;
            change(changed);
            list[i].look = shared(i, std::move(changed));
        }
    }
    void set(const Range& range, const Look& look);                        // one look for all of it
    void append(const TextLooks& next);                                    // of a text that follows

    const std::vector<Run>& runs() const { return list; }                  // from the start to the end, never none
    const TextLook& at(int position) const;                                // at the end: that of the last character
    int length() const { return list.back().end; }

   private:
    std::pair<size_t, size_t> cut(const Range& range);                     // the runs that are exactly this range
    Look shared(size_t run, TextLook look) const;  // with a run before it: a long text repeats a few looks thousands of times

    std::vector<Run> list;
};

}  // namespace qorv
