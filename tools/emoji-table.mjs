// Writes the table of emoji names from the npm package "gemoji", which has those of GitHub:
//   node tools/emoji-table.mjs <unpacked package>/index.js > QorvKit/git/history/EmojiTable.cpp

import {resolve} from 'node:path'

const {gemoji} = await import(resolve(process.argv[2]))
const rows = gemoji.flatMap(({emoji, names}) => names.map(name => `    {"${name}", "${emoji}"},`)).sort()

console.log(`// Made by tools/emoji-table.mjs from gemoji 8.1.0, Copyright (c) 2014 Titus Wormer, under the MIT licence. Not for editing.

#include "git/history/EmojiTable.h"

namespace qorv {

const std::array<EmojiName, ${rows.length}> emojiNames = {{
${rows.join('\n')}
}};

}  // namespace qorv`)
