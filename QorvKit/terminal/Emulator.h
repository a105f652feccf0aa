// A terminal without a window: takes what a program prints, keeps the screen and answers the program's questions. It is what
// terminfo calls "xterm-256color".
//
// Whatever a program can make us answer arrives in the shell when that program has gone. So an answer is fixed text or
// numbers, never anything that came from the program.

#pragma once

#include "terminal/Parser.h"
#include "terminal/Screen.h"
#include "terminal/TerminalPalette.h"

#include <functional>
#include <map>
#include <optional>

namespace qorv {

enum class MouseReports { None, Clicks, Drags, Moves };
enum class CursorShape { Block, Underline, Bar };

// What programs switch on and off.
struct Modes {
    bool cursorKeys = false;                       // DECCKM: arrows as ESC O
    bool cursorShown = true;                       // DECTCEM
    CursorShape cursorShape = CursorShape::Block;
    bool inverse = false;                          // DECSCNM: the whole screen
    bool newLine = false;                          // LNM: a line feed also returns, and Return sends both
    MouseReports mouse = MouseReports::None;
    bool longMouse = false;                        // SGR mouse: reports without the old limit of 223 columns
    bool wheelKeys = true;                         // on the alternate screen the wheel types arrow keys
    bool focusReports = false;
    bool pasteMarks = false;                       // bracketed paste
    bool moreKeys = false;                         // modifyOtherKeys: codes for combinations that have none, such as Ctrl+Return
    bool heldBack = false;                         // synchronized output: a frame is being drawn, show it when it is complete
    bool widthChanges = false;                     // lets `ESC[?3h` clear the screen
};

class Emulator : Parser::Reader {
   public:
    Emulator(int rows, int columns, int history = 2000);

    void feed(QByteArrayView);                     // what the program prints, in any cut
    void print(QStringView);                       // a note of ours, dim and on lines of its own; no sequences
    void clear();                                  // screen and scroll-back
    void recover();                                // from what a killed program left switched on
    QList<CellPosition> resize(int rows, int columns, const QList<CellPosition>& places = {});         // see Screen

    std::function<void(QByteArray)> answer = [](QByteArray) {};              // to the program
    std::function<void()> bell = [] {};
    std::function<void(QString)> copy = [](QString) {};                      // into the clipboard
    std::function<void()> titleChanged = [] {};
    std::function<void(qint64)> shellNumber = [](qint64) {};                 // of a login on a host

    const Screen& screen() const { return rows; }
    const Modes& modes() const { return mode; }
    const QString& title() const { return name; }  // without control characters, perhaps cut

    void setPalette(const TerminalPalette&);
    QRgb background() const { return own(backgroundNumber, base.background); }
    QRgb foreground() const { return own(foregroundNumber, base.foreground); }
    QRgb cursorColour() const { return own(cursorNumber, base.cursor); }
    QRgb colour(Colour, QRgb otherwise) const;     // `otherwise` stands for the default
    const TerminalPalette& palette() const { return base; }
    quint64 coloursChanged() const { return recoloured; }                    // the screen's time at the last change of a colour

   private:
    static constexpr int foregroundNumber = 256, backgroundNumber = 257, cursorNumber = 258;

    void text(QByteArrayView ascii) override;
    void character(char32_t) override;
    void control(uchar) override;
    void escape(char intermediate, char finalByte) override;
    void csi(const Sequence&) override;
    void osc(QByteArrayView, bool endedByBell) override;
    void dcs(const Sequence&, QByteArrayView) override;

    void privateCsi(const Sequence&);
    static void unknown(const QByteArray& sequence);         // as it follows ESC; `QORV_TRACE` tells it
    void setLook(const Sequence&);                 // SGR
    QByteArray describeLook() const;               // the parameters that would make it
    void setMode(int number, bool on);
    void setPrivateMode(int number, bool on);
    std::optional<bool> modeState(int number) const;
    std::optional<bool> privateModeState(int number) const;
    void showAlternate(bool, bool andCursor);
    void reportMode(const Sequence&);              // DECRQM
    void reportStatus(const Sequence&);            // DSR
    void changeTitles(const Sequence&);            // XTWINOPS
    void repeat(int count);                        // REP
    void softReset();                              // DECSTR
    void reset();                                  // RIS

    void setTitle(const QString&);
    void setPaletteColours(QByteArrayView, const QByteArray& end);
    void setSpecialColours(int first, QByteArrayView, const QByteArray& end);
    void setOrTellColour(int number, QByteArrayView, const QByteArray& question, const QByteArray& end);
    void forgetColour(int number);
    void setLink(QByteArrayView);
    void copyFrom(QByteArrayView);
    QRgb own(int number, QRgb otherwise) const;
    QRgb colourNumber(int number) const;

    Parser parser;
    Screen rows;
    Modes mode;
    TerminalPalette base;
    std::map<int, QRgb> colours;                   // what the program has set, by number
    quint64 recoloured = 0;
    QString name;
    QStringList names;                             // titles put aside
    char32_t lastCharacter = 0;                    // just written, and may be repeated; 0 after anything else
};

}  // namespace qorv
