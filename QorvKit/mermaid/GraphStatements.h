// Statements that all diagrams of boxes and lines have.

#pragma once

#include "mermaid/DiagramStyle.h"
#include "mermaid/DiagramText.h"
#include "mermaid/layered/Graph.h"

namespace qorv::Mermaid {

Layered::Direction readDirection(QStringView, int line);               // fails when it is none
void defineClasses(ClassDefinitions&, QStringView);                    // "hot,cold fill:#f00": what follows `classDef`

}  // namespace qorv::Mermaid
