// Makes a page fit for paper, in a script of our own: the printer cuts wherever a sheet ends, and knows nothing of headings or
// rows. `room` and `pageHeight` are the measures of a sheet.

#pragma once

// What is wider than the paper would be cut off, and one formula would shrink the whole document: both are made to fit before.
// Widths do not follow the size of letters exactly, so they are measured again.
inline constexpr char fitting[] = R"js(
const page = document.querySelector('.markdown-body') || document.body;
// Without signs for two letters: whoever searches the text for "file" would not find it.
page.style.cssText = 'font-variant-ligatures: no-common-ligatures; box-sizing: border-box; ' +
    'max-width: none; padding: 0; margin: 0; width: ' + room + 'px';
// Pictures that are not loaded are told by name. Those that the page carries always are.
for (const picture of Array.from(page.querySelectorAll('img:not([src^="data:"])'))) {
    if (picture.naturalWidth) continue;
    const name = document.createElement('span');
    name.className = 'picture';
    name.textContent = picture.alt || picture.src.split('/').pop();
    picture.replaceWith(name);
}
for (const folded of page.querySelectorAll('details')) folded.open = true;
// What is taller than a page would be cut through its words. Where it would get too small to be read it is cut all the same.
for (const picture of page.querySelectorAll('figure.diagram svg, img')) {
    const {width, height} = picture.getBoundingClientRect(), fit = 0.9 * pageHeight / height;
    if (fit < 1 && fit > 0.4) picture.style.cssText += `; width: ${width * fit}px; height: ${height * fit}px`;
}
for (const table of page.querySelectorAll('table')) {
    const room = table.parentElement.clientWidth;
    for (let zoom = 1, tries = 0; tries < 8; tries++) {
        const fit = room / (table.scrollWidth * zoom);
        if (fit >= 1) break;
        if (zoom > 0.4) table.style.zoom = zoom = Math.max(0.4, zoom * fit * 0.98);
        else table.style.overflowWrap = 'anywhere';                            // words are broken when nothing else helps
    }
}
// Rows are cut where a page ends, tables are not: each row of a table that is longer than a page becomes a table. The first stays
// with the header.
for (const table of page.querySelectorAll('table')) {
    const rows = Array.from(table.rows), isPlain = cell => cell.rowSpan == 1 && cell.colSpan == 1;
    if (rows.length < 3 || table.caption || table.offsetHeight * (parseFloat(table.style.zoom) || 1) < pageHeight) continue;
    if (!rows.every(row => row.cells.length == rows[0].cells.length && Array.from(row.cells).every(isPlain))) continue;
    const width = table.offsetWidth, widths = Array.from(rows[0].cells, cell => cell.offsetWidth);
    let part;
    rows.forEach((row, i) => {
        if (i != 1) {
            part = table.cloneNode(false);
            part.style.cssText += '; display: inline-table; vertical-align: top; table-layout: fixed; ' +
                `width: ${width}px; margin: ${i ? -1 : 0}px 0 0`;
            const columns = part.appendChild(document.createElement('colgroup'));
            for (const column of widths) columns.appendChild(document.createElement('col')).style.width = column + 'px';
            const line = document.createElement('div');
            line.append(part);
            table.before(line);
        }
        part.append(row);
    });
    part.style.marginBottom = '1em';
    table.remove();
}
// The printer's engine sets the whole box of an accent above the letter, with the room that signs have between others.
const lowered = {'^': 0.33, '~': 0.14, '→': 0.1, 'ˉ': 0.42}, stretched = {'^': 0.05, '→': 0.06, '~': 0.05};      // by so many ems
for (const accent of page.querySelectorAll('mover[accent="true"] > mo:last-child')) {
    const isStretched = accent.getAttribute('stretchy') == 'true', sign = accent.textContent;
    accent.setAttribute('lspace', '0');
    accent.setAttribute('rspace', '0');
    const isAboveOne = accent.previousElementSibling.tagName == 'mi';
    const drop = !isStretched ? lowered[sign] || 0.41 : sign == '‾' ? (isAboveOne ? 0.12 : 0.5) : stretched[sign] || 0.41;
    accent.style.marginBottom = -drop + 'em';
}
for (const formula of page.querySelectorAll('math')) {
    const box = formula.closest('.math') || formula, width = box.parentElement.clientWidth;
    for (let tries = 0; tries < 4; tries++) {
        const edges = Array.from(formula.children, part => part.getBoundingClientRect());
        const wide = Math.max(...edges.map(edge => edge.right)) - Math.min(...edges.map(edge => edge.left));
        if (!(wide > width)) break;
        box.style.fontSize = parseFloat(getComputedStyle(box).fontSize) * width / wide * 0.99 + 'px';
    }
}
// A heading moves to the next page with the beginning of its text: it becomes a block that cannot be cut, with code and
// the like in it, and otherwise with room for some lines that the text then uses. Margins of such blocks add up, where
// others join. All is measured before anything moves.
const isHeading = element => /^H[1-6R]$/.test(element.tagName);                // with the rules below them
const marginOf = (element, side) => element ? parseFloat(getComputedStyle(element)[side]) || 0 : Infinity;
const beyond = (own, other) => Math.max(0, own - other), lines = 80, blocks = [], inBlock = new Set();
for (const heading of page.querySelectorAll('h1, h2, h3, h4, h5, h6')) {
    if (inBlock.has(heading)) continue;
    let last = heading;
    while (last.nextElementSibling && isHeading(last.nextElementSibling)) inBlock.add(last = last.nextElementSibling);
    const text = last.nextElementSibling;
    if (!text) continue;
    const above = beyond(marginOf(heading, 'marginTop'), marginOf(heading.previousElementSibling, 'marginBottom'));
    const between = beyond(marginOf(text, 'marginTop'), marginOf(last, 'marginBottom'));
    const height = text.getBoundingClientRect().bottom - heading.getBoundingClientRect().top;
    const isWhole = text.matches('pre, blockquote, table, figure') && height < pageHeight * 0.95;
    const room = isWhole || getComputedStyle(text).display.startsWith('inline') ? 0 : lines;  // margins move no picture in a line
    blocks.push({heading, last: isWhole ? text : last, text, above, between, room});
}
for (const {heading, last, text, above, between, room} of blocks) {
    const block = document.createElement('div');
    heading.before(block);
    while (block.lastChild != last) block.append(block.nextSibling);
    block.style.cssText = `display: inline-block; width: 100%; vertical-align: top; padding-bottom: ${room}px`;
    heading.style.marginTop = above + 'px';
    if (room) text.style.marginTop = between - room + 'px';
}
)js";
