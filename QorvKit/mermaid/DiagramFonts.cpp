/*
 * Measures labels and breaks lines that are too wide. `Fonts::block` measures the runs of a line
 * and hands it to `Wrapping` when it exceeds the limit. That splits it into words of known width,
 * fills lines with them one after the other, then narrows the limit until the lines are about
 * equally long. A word too wide for a line is cut into pieces. Widths of words are summed, so a
 * trial does not measure them anew.
 */
#include "mermaid/DiagramFonts.h"

#include "platform/text/text.h"

#include <algorithm>
#include <cmath>

namespace qorv::Mermaid {

namespace {

struct Word {
    Run run;
    bool isSpaced = false;                         // white stood before it
};

bool breaksAnywhere(char32_t c) {                  // Chinese, Japanese, Korean and full-width forms
    return (c >= 0x2e80 && c <= 0x9fff) || (c >= 0xac00 && c <= 0xd7af) || (c >= 0xf900 && c <= 0xfaff) ||
           (c >= 0xff00 && c <= 0xffef) || (c >= 0x20000 && c <= 0x2ffff);
}

// No line begins with a comma or ends with an opening bracket.
bool stayTogether(char32_t before, char32_t after) {
    const QChar::Category first = category(before), second = category(after);
    return first == QChar::Punctuation_Open || first == QChar::Punctuation_InitialQuote ||
           second == QChar::Punctuation_Close || second == QChar::Punctuation_FinalQuote || second == QChar::Punctuation_Other;
}

// Breaks one line of a label. Words are measured once; the lines are tried with their sums.
class Wrapping {
   public:
    Wrapping(const Fonts& fonts, const BlockLine& line, double size) : fonts(fonts), size(size) {
        // Kept over the runs, so that white at the end of one still counts for the first word of
        // the next.
        bool isSpaced = false;
        for (const Run& run : line.runs) {
            QString word;
            char32_t before = 0;
            const auto finish = [&] {
                if (word.isEmpty()) return;
                words.push_back({measured({word, run.span.bold, run.span.italic}), isSpaced});
                word.clear();
                isSpaced = false;
            };
            for (char32_t c : scalars(run.span.text)) {
                if (isWhite(c)) {
                    finish();
                    isSpaced = true;
                } else {
                    if ((breaksAnywhere(before) || breaksAnywhere(c)) && !stayTogether(before, c)) finish();
                    word += text(std::u32string_view(&c, 1));
                }
                before = c;
            }
            finish();
        }
    }

    // As many lines as `width` needs, but about equally long. No word is broken for that.
    std::vector<BlockLine> balanced(double width) const {
        // The first try sets the number of lines; halving then looks for the narrowest limit that
        // needs no more. Four words of 30 with spaces of 5 in a width of 100 give lines of 100 and
        // 30 at first, and 65 and 65 in the end.
        std::vector<BlockLine> best = lines(width);
        double total = 0, most = width;
        for (const BlockLine& line : best) total += line.width;
        // A line of nothing but white has no words and so no lines, hence the 1.
        double least = total / double(std::max<size_t>(best.size(), 1));
        for (const Word& word : words) {
            // Below the widest word that fits, the search would break that word. Wider ones are
            // broken in any case.
            if (word.run.width <= width) least = std::max(least, word.run.width);
        }
        for (int i = 0; i < 8; i++) {
            const double middle = (least + most) / 2;
            std::vector<BlockLine> narrower = lines(middle);
            if (narrower.size() > best.size()) {
                least = middle;
            } else {
                most = middle;
                best = std::move(narrower);
            }
        }
        return best;
    }

   private:
    Run measured(const Span& span) const { return {span, fonts.width(span.text, size, span.bold)}; }

    std::vector<BlockLine> lines(double limit) const {
        std::vector<BlockLine> result;
        BlockLine line;
        for (const Word& word : words) {
            // The space takes the style of the word after it. If that word moves to a new line,
            // the space is dropped, as the line is empty by then.
            const Run space =
                word.isSpaced && !line.runs.empty() ? measured({" ", word.run.span.bold, word.run.span.italic}) : Run();
            if (!line.runs.empty() && line.width + space.width + word.run.width > limit)
                result.push_back(std::exchange(line, {}));
            if (line.runs.empty() && word.run.width > limit) {
                std::vector<BlockLine> pieces = broken(word.run, limit);
                // The last piece stays open, so that the next words can follow on its line.
                // `broken` returns at least one.
                line = std::move(pieces.back());
                pieces.pop_back();
                std::move(pieces.begin(), pieces.end(), std::back_inserter(result));
                continue;
            }
            if (!line.runs.empty()) append(line, space);
            append(line, word.run);
        }
        if (!line.runs.empty()) result.push_back(std::move(line));
        return result;
    }

    // Paths, addresses and names of code rather break at their own joints than anywhere.
    static bool isJoint(QStringView word, qsizetype at) {
        const QChar before = word[at - 1];
        return QStringView(u"/\\._-&=?:,").contains(before) || (before.isLower() && word[at].isUpper());
    }

    // Collects characters until the next does not fit, then ends the piece at the last joint, or
    // right there if the joint would leave a third of the limit or less. With 10 equal characters
    // to a line, "abcd/efghijk" becomes "abcd/" and "efghijk", but "ab/cdefghijk" becomes
    // "ab/cdefghi" and "jk".
    std::vector<BlockLine> broken(const Run& word, double limit) const {
        const QString& text = word.span.text;
        std::vector<BlockLine> pieces;
        qsizetype start = 0, joint = 0;            // of the piece; the last good place to end it
        double width = 0, toJoint = 0;
        const auto finish = [&](qsizetype end, double pieceWidth) {
            pieces.emplace_back();
            append(pieces.back(), {{text.mid(start, end - start), word.span.bold, word.span.italic}, pieceWidth});
            start = joint = end;
            // What lies after a joint is already measured and stays in `width` for the next piece.
            width -= pieceWidth;
            toJoint = 0;
        };
        for (TextRange character : characters(text)) {
            const double next = fonts.width(text.mid(character.at, character.length), size, word.span.bold);
            if (character.at > start && isJoint(text, character.at)) {
                joint = character.at;
                toJoint = width;
            }
            if (character.at > start && width + next > limit) {
                if (toJoint > limit / 3) finish(joint, toJoint);
                // After a cut at the joint the rest may still be too wide. A piece takes at least
                // one character, however narrow the limit, so the loop gets on.
                if (character.at > start && width + next > limit) finish(character.at, width);
            }
            width += next;
        }
        finish(text.size(), width);
        return pieces;
    }

    static void append(BlockLine& line, const Run& run) {
        if (run.span.text.isEmpty()) return;
        line.width += run.width;
        if (!line.runs.empty() && line.runs.back().span.bold == run.span.bold &&
            line.runs.back().span.italic == run.span.italic) {
            line.runs.back().span.text += run.span.text;
            line.runs.back().width += run.width;
        } else {
            line.runs.push_back(run);
        }
    }

    const Fonts& fonts;
    const double size;
    std::vector<Word> words;
};

}  // namespace

double Fonts::width(const QString& text, double size, bool bold) const {
    const double width = text.isEmpty() ? 0 : measure.width(text, size, bold);
    // NaN, an infinite or a negative width from the host counts as 0, so that sums and comparisons
    // stay usable.
    return std::isfinite(width) ? std::max(width, 0.0) : 0;
}

// Size 14 gives at least 19: 18.2, rounded up.
double Fonts::lineHeight(double size) const { return std::ceil(std::max(measure.lineHeight(size), 1.3 * size)); }

Block Fonts::block(const Label& label, double size, std::optional<double> maxWidth, bool bold) const {
    Block block{.size = size, .lineHeight = lineHeight(size)};
    for (const LabelLine& spans : label.lines) {
        BlockLine line;
        for (Span span : spans) {
            span.bold = span.bold || bold;
            line.runs.push_back({span, width(span.text, size, span.bold)});
            line.width += line.runs.back().width;
        }
        // The slack of 0.5 keeps a line of 100.4 whole at a limit of 100.
        if (maxWidth && line.width > *maxWidth + 0.5) {
            for (BlockLine& part : Wrapping(*this, line, size).balanced(*maxWidth)) block.lines.push_back(std::move(part));
        } else {
            block.lines.push_back(std::move(line));
        }
    }
    for (const BlockLine& line : block.lines) block.width = std::max(block.width, line.width);
    block.height = block.lineHeight * double(block.lines.size());
    return block;
}

}  // namespace qorv::Mermaid
