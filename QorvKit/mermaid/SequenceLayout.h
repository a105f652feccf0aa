// Where everything in a sequence diagram stands. Lengths are multiples of the text's size.

#pragma once

#include "mermaid/Sequence.h"

namespace qorv::Mermaid::Sequence {

struct PlacedNote {
    size_t event = 0;
    QRectF rect;
};

struct PlacedBlock {
    size_t event = 0;                              // its start
    QRectF rect;
    std::vector<std::pair<double, size_t>> sections = {};          // the height of each divider, and its event
};

struct Bar {                                       // while a participant is active
    int participant = 0;
    double top = 0, bottom = 0;
    int level = 0;                                 // bars around it
};

struct Layout {
    std::vector<double> x, widths;                 // of the participants' boxes: their centres
    std::vector<double> groupRoom;                 // on each side of their participants, for long titles
    double headHeight = 0;
    double band = 0;                               // room for the titles of groups, above them
    double bottom = 0;                             // where the lifelines end
    std::vector<double> rows;                      // of the messages, by event
    std::vector<Block> names, texts, keywords, groups;             // of participants, events, blocks (by event) and groups
    std::vector<PlacedNote> notes;
    std::vector<Bar> bars;                         // outer ones first
    std::vector<PlacedBlock> blocks;               // inner ones first

    double lifelineTop() const { return band + headHeight; }
};

constexpr double barWidth = 0.75;
constexpr double loopHeight = 1.4, loopWidth = 2.2;            // of a message to oneself

Layout placed(const Chart&, const Fonts&);         // of a chart that has participants

}  // namespace qorv::Mermaid::Sequence
