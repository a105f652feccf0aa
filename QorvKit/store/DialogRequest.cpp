/*
 * Turns what the fields of a dialog hold into an answer, or into none, and turns changed files
 * into rows for its list. Both texts are checked in trimmed form, and a problem in either one
 * withholds the whole answer.
 */
#include "store/DialogRequest.h"

#include "platform/files/paths.h"

namespace qorv {

std::optional<QString> DialogRequest::Input::problemWith(const QString& typed) const {
    return problem ? problem(trimBlanks(typed).toString()) : std::nullopt;
}

std::optional<DialogRequest::Answer> DialogRequest::answer(const std::optional<QString>& text,
                                                           const std::optional<QString>& secondText) const {
    const QString first = input ? text.value_or(input->text) : QString();
    QString second = secondInput ? secondText.value_or(secondInput->text) : QString();
    // A second text that was not handed in is still the field's own. If that is empty, it follows
    // the trimmed first one; a text typed there is kept, even an empty one.
    const bool isProposed = secondInput && secondInput->follows && !secondText && second.isEmpty();
    if (isProposed) second = secondInput->follows(trimBlanks(first).toString());
    if ((input && input->problemWith(first)) || (secondInput && secondInput->problemWith(second))) return {};

    // Blanks at the ends of a password survive here, though its check saw the trimmed text.
    const auto answered = [](const std::optional<Input>& field, const QString& typed) {
        return field && field->isHidden ? typed : trimBlanks(typed).toString();
    };
    return Answer{answered(input, first), choice, option && option->isOn, answered(secondInput, second)};
}

DialogRequest::FileItems DialogRequest::fileItems(const QList<FileChange>& changes, int limit) {
    FileItems result;
    // With 12 changes and a limit of 10, ten rows are made and `hidden` becomes 2; with 3 changes,
    // first() is asked for 3.
    for (const auto& change : changes.first(qMin(qsizetype(limit), changes.size()))) {
        result.items.append({.title = shownPath(lastName(change.path)),
                             .detail = shownPath(parentPath(change.path)),
                             .path = change.path,
                             .kind = change.kind});
    }
    result.hidden = int(changes.size() - result.items.size());
    return result;
}

}  // namespace qorv
