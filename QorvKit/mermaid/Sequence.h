// Sequence diagrams: who says what to whom, from top to bottom.

#pragma once

#include "mermaid/DiagramText.h"
#include "mermaid/Drawing.h"

#include <variant>

namespace qorv::Mermaid::Sequence {

struct Participant {
    QString id;
    Label label;
    bool isActor = false;                          // drawn as a person
};

struct Group {                                     // a box around participants
    Label label;
    std::optional<MermaidPaint> fill = {};
    std::vector<int> members = {};
};

struct Message {
    int from = 0, to = 0;
    Label text;
    bool isDotted = false;
    Ends ends;
};

struct Note {                                      // by one participant, or over one or two
    enum Side { left, right, over } side = over;
    int first = 0, last = 0;
    Label text;
};

struct Activation {
    int participant = 0;
    bool begins = true;
};

struct BlockStart {                                // loop, alt, …; or a band of colour behind the messages
    QString keyword;
    Label label;
    std::optional<MermaidPaint> band = {};
};

struct Section {                                   // "else", "and", "option"
    Label label;
};

struct Numbering {                                 // of the messages from here on
    bool isOn = false;
    qint64 next = 1, step = 1;
};

struct BlockEnd {};

using Event = std::variant<Message, Note, Activation, BlockStart, Section, Numbering, BlockEnd>;

struct Chart {
    std::optional<QString> title;
    std::vector<Participant> participants;         // by first mention
    std::vector<Group> groups;
    std::vector<Event> events;                     // blocks are closed in it
};

Chart read(const NumberedLines&);                  // throws MermaidError
Drawing draw(const Chart&, const Fonts&);

}  // namespace qorv::Mermaid::Sequence
