// Decides how each source line looks, from one parse of the text. Nothing is added to the text: marks are left out, or shown
// dimmed where somebody works, and pictures, formulas and tables stand in the place of their source.
//
// Made anew after every change of the text, so it must be cheap: a line is styled only when somebody asks. Whether it has to be
// styled again is told by its signature (its structure and what else it depends on, but not its own words) and by its reveal
// key (what of it shows its source).

#pragma once

#include "diff/Highlighter.h"
#include "markdown/editor/HtmlLines.h"
#include "markdown/editor/MarkdownBoxes.h"
#include "markdown/editor/MarkdownLineLook.h"
#include "markdown/editor/MarkdownReveal.h"
#include "richtext/TextBlock.h"

#include <span>
#include <vector>

namespace qorv {

struct LanguageSpec;

class MarkdownStyler {
   public:
    // All of them outlive the styler.
    MarkdownStyler(const MarkdownDocument& document, const QString& text, const MarkdownTheme& theme,
                   const MarkdownMetrics& metrics, MarkdownBoxes& boxes, double width);

    struct Styled {
        TextLooks looks;                           // of the line, without its line end
        TextFrame frame;
        MarkdownLineLook look;
        Highlighter::State state = {};             // behind the line, where code goes on
    };
    // `state` is that behind the line before. `former` is the look that the line had, for what can be kept.
    Styled style(int line, const MarkdownReveal& reveal, Highlighter::State state,
                 const MarkdownLineLook* former = nullptr) const;

    size_t signature(int line) const;
    size_t revealKey(int line, const MarkdownReveal& reveal) const;        // 0: none of its source shows
    Range revealedLines(const MarkdownReveal& reveal) const;               // all whose key may differ from 0

    // Of a code block, a table or an HTML block: the numbers of its lines. None for any other line.
    std::optional<Range> construct(int line) const;
    bool showsFigure(int line, const MarkdownReveal& reveal) const;        // the whole construct is one drawing
    int firstVisible(int line) const;              // behind indentation, quote and list marks; those of headings stay reachable

    // The looks of a part of a line, as a table cell shows it. `isOpen`: with all marks, for the cell that is being edited.
    TextLooks cellLooks(const Range& cell, bool isHeader, bool isOpen, double room) const;

    const MarkdownDocument& document;
    const QString& text;
    const MarkdownTheme& theme;
    const MarkdownMetrics& metrics;
    const double width;                            // of the text column

   private:
    using FigureKind = MarkdownBoxes::FigureKind;
    struct CodeFacts {
        FigureKind figure = FigureKind::none;
        const LanguageSpec* language = nullptr;
        size_t signature = 0;
    };
    struct Draft;                                  // a line while it is being styled

    void indexSpans();
    bool isSpare(int line) const;                  // a blank line that only sets off a comment from what is above it
    bool endsWithBackslash(int line) const;        // a mark in front of a line break
    void planHtml();
    void readCodeBlocks();
    std::span<const int> spansOf(int line) const;
    Range textOf(const Range& lines) const;
    QString codeText(const Range& lines) const;    // without fences and container marks

    TextLooks::Look look(const Font& font, const QColor& color) const;
    bool hasHeadingMark(int line) const;           // "#", not an underline
    void styleHeading(Draft& draft) const;
    void styleUnderline(Draft& draft) const;
    void styleParagraph(Draft& draft) const;
    void showReferences(Draft& draft, const Range& within) const;
    void styleAlertTitle(Draft& draft, const AlertTitle& title) const;
    void styleFootnote(Draft& draft) const;
    void styleRule(Draft& draft) const;
    void styleFence(Draft& draft) const;
    void styleCode(Draft& draft) const;
    void styleTable(Draft& draft, const MarkdownLineLook* former) const;
    void styleTableSource(Draft& draft) const;
    void styleHtml(Draft& draft) const;
    void usePanel(Draft& draft) const;
    void colour(Draft& draft, const LanguageSpec& language) const;
    void showFigure(Draft& draft, const Range& lines, FigureKind kind) const;

    struct SpanPart;
    void styleSpans(Draft& draft, const Range& within) const;
    void styleSpan(Draft& draft, const SpanPart& part) const;
    void styleMarks(Draft& draft, const SpanPart& part) const;
    void styleLink(Draft& draft, const SpanPart& part) const;
    void stylePicture(Draft& draft, const SpanPart& part) const;
    void styleReference(Draft& draft, const SpanPart& part) const;
    void styleFormula(Draft& draft, const SpanPart& part) const;
    void useMono(Draft& draft, const Range& range, double size) const;
    void styleCodeSpan(Draft& draft, const MarkdownDocument::Span& span, bool isRevealed) const;
    void styleInlineHtml(Draft& draft, const Range& within) const;
    void applyPieces(Draft& draft, const std::vector<HtmlPiece>& pieces, bool hidesTags) const;
    static void showTag(Draft& draft, const HtmlPiece& piece);
    void showPicture(Draft& draft, const HtmlPiece& piece) const;
    void applyStyle(const HtmlStyle& style, double size, TextLook& look) const;        // `size`: of the text around

    MarkdownBoxes& boxes;
    MarkdownPlaces places;
    std::vector<int> spanIndices, spanStarts;      // of each line in `spanIndices`, and the end
    std::vector<HtmlBlock> htmlBlocks;
    std::vector<size_t> htmlSignatures;
    std::vector<TextFrame::Align> alignments;      // of each line, by the HTML around it
    std::vector<CodeFacts> codeFacts;
    std::vector<size_t> tableSignatures;
    mutable std::vector<TextLooks::Look> looks;    // that many lines share
};

}  // namespace qorv
