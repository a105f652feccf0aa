// Where the rows of a text end.

#pragma once

#include "diff/TextPosition.h"
#include "platform/drawing/fonts.h"

#include <QStringView>

#include <vector>

namespace qorv {

constexpr QChar rowEndMark = u'\n';                // a row ends behind it, whatever room there is

// The place of every character, as `TextLine::x` gives them but for a few pixels, and much faster.
void addPlaces(std::vector<double>& places, QStringView text, const Font& font);

// `places` has the left edge of every character and the end of the last one. Blanks at a row's end hang over.
std::vector<Range> rowBreaks(QStringView text, const std::vector<double>& places, double room);
double widestWord(QStringView text, const std::vector<double>& places);    // what has no break inside

}  // namespace qorv
