// Makes the text of a printed page fit to be searched and copied. A PDF names the character behind each shape that it draws.
// Fonts draw some characters alike, such as 手 and the radical ⼿, and the printer may name the wrong one.

#pragma once

#include <string>

// Replaces each character that the page doesn't have by the one that it must have meant. A PDF of another form than our printer's
// stays as it is. False: the file could not be read or written.
bool nameCharactersOf(const std::string& page, const std::string& pdfFile);
