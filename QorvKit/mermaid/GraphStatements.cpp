/*
 * Reads directions and class definitions from statements; an unknown direction fails with its
 * line.
 */
#include "mermaid/GraphStatements.h"

namespace qorv::Mermaid {

Layered::Direction readDirection(QStringView text, int line) {
    const auto direction = Layered::parseDirection(text);
    if (!direction) fail("unknown direction `" + text.toString() + "`", line);
    return *direction;
}

void defineClasses(ClassDefinitions& classes, QStringView text) {
    const auto [names, properties] = splitWord(text);
    // Properties are merged into those a class already has, creating it if needed.
    for (const QString& name : listed(names)) classes[name].merge(parseStyle(properties));
}

}  // namespace qorv::Mermaid
