// The keys that users give to commands: which ones they may take, and the file in which they keep and share them.
//
// A keymap holds only what differs from the defaults: by command id the keys in the notation of `formatShortcut`, or an empty
// text for a command without any.

#pragma once

#include "platform/input/keys.h"

#include <QMap>
#include <QSet>
#include <QString>

#include <optional>

namespace qorv {

using Keymap = QMap<QString, QString>;

std::optional<QString> shortcutProblem(const QString& key, Mods);        // why these keys cannot be a shortcut; nothing: they can

inline constexpr char keymapHeader[] = "# Qorvel keymap: a command and its keys on each line; nothing after = no shortcut";
QString keymapText(const Keymap&);
Keymap parseKeymap(const QString& text, const QSet<QString>& validIDs);  // skips what it cannot read

}  // namespace qorv
