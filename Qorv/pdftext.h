// What a printed page says to whoever searches it or copies from it. A PDF names a character for each shape that it draws, and
// fonts draw several characters alike, such as 手 and the radical ⼿. Printers take any of them.

#pragma once

#include <string>

// Where the page has none of a character that its PDF names, it gets the one that the page can have meant. A PDF that is not
// written as usual stays as it is. False: it could not be written.
bool nameCharactersOf(const std::string& page, const std::string& pdfFile);
