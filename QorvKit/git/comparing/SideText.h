// Bytes into the text of one side, and whether that side may be edited in place.

#pragma once

#include "diff/DiffDocument.h"
#include "diff/EditableText.h"
#include "git/comparing/EditLimits.h"
#include "git/comparing/SideBytes.h"
#include "platform/files/location.h"

#include <memory>
#include <optional>
#include <utility>

namespace qorv {

// Why a text may not be edited, wherever it stands; none: it may. `text` is what `bytes` decode to.
std::optional<QString> textProblem(const QByteArray& bytes, const std::optional<EditableText>& text, const EditLimits& limits);

// A side that is never edited. Bytes that are no text in any encoding still give one, with repairs.
std::shared_ptr<TextBuffer> readOnlySide(const std::optional<QByteArray>& bytes, const LanguageSpec& language);

// The file's own side, `side` being what it holds now and `base` the other side. When it may not be edited, the
// information says why, and the text is that of a read-only side.
std::pair<std::shared_ptr<TextBuffer>, EditInfo> editableSide(const SideBytes& side, const LanguageSpec& language,
                                                              const Location& file, const std::optional<QByteArray>& base,
                                                              const EditLimits& limits);

}  // namespace qorv
