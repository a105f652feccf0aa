// A line on its way through a scanner: how far it has come and what it has coloured. There is one scanner for each family of
// languages; the highlighter picks it.
//
// Scanners look at single UTF-16 units. Only ASCII has a meaning to them; whatever lies beyond counts as a letter.

#pragma once

#include "diff/Highlighter.h"

#include <QVarLengthArray>

#include <optional>
#include <string_view>

namespace qorv::Highlighter {

inline bool isSpace(char16_t c) { return c == ' ' || c == '\t'; }
inline bool isDigit(char16_t c) { return c >= '0' && c <= '9'; }
inline bool isLetter(char16_t c) { return ((c | 0x20) >= 'a' && (c | 0x20) <= 'z') || c == '_' || c >= 0x80; }
inline bool isWord(char16_t c) { return isLetter(c) || isDigit(c); }

class LineScan {
   public:
    explicit LineScan(QStringView line) : size(int(line.size())), text(line.utf16()) {}

    const int size;
    int at = 0;
    QVarLengthArray<SyntaxSpan, 64> spans;

    char16_t operator[](int place) const { return place < size ? text[place] : 0; }
    QStringView slice(int from, int to) const { return {text + from, text + to}; }
    bool atEnd() const { return at >= size; }

    bool has(std::string_view marker, int place) const {
        if (marker.size() > size_t(size - place)) return false;
        for (size_t i = 0; i < marker.size(); ++i)
            if (text[place + int(i)] != uchar(marker[i])) return false;
        return true;
    }

    // The place behind the next `marker`.
    std::optional<int> behind(std::string_view marker, int from) const {
        for (int place = from; place < size; ++place)
            if (text[place] == uchar(marker[0]) && has(marker, place)) return place + int(marker.size());
        return {};
    }

    // The first place from `from` on whose character is not of that kind; the end of the line if there is none.
    template <class Kind>
    int skip(int from, Kind isKind) const {
        while (from < size && isKind(text[from])) ++from;
        return from;
    }

    // Moves on to `end` and colours what lies between; nothing for plain.
    void take(TokenKind kind, int end) {
        if (kind != TokenKind::plain && end > at) spans.append({at, end - at, kind});
        at = end;
    }
    void takeRest(TokenKind kind) { take(kind, size); }

   private:
    const char16_t* text;
};

void scanCode(LineScan& line, const LanguageSpec& language, State& state);
void scanMarkup(LineScan& line, State& state);     // tags and attributes
void scanMarkdown(LineScan& line, State& state);
void scanYaml(LineScan& line);
void scanKeyValue(LineScan& line);                 // name = value, [section]

}  // namespace qorv::Highlighter
