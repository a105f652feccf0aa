// A text that is shown without a comparison and can be edited.

#pragma once

#include "diff/DiffDocument.h"

namespace qorv::test {

inline std::shared_ptr<DiffDocument> textAlone(const QStringList& lines, const EditInfo& editing = {}) {
    const auto document = std::make_shared<DiffDocument>(TextBuffer::empty(), std::make_shared<TextBuffer>(lines), QList<Hunk>(),
                                                         LanguageSpec::text());
    document->isPlainFile = true;
    document->editing = editing;
    return document;
}

}  // namespace qorv::test
