// The style sheet of exported pages, for screens and paper.

#pragma once

namespace qorv {

// The last lines: what hangs over the edge of the paper would be cut off, even the dots of an "Ü" in its first
// line; large formulas stay in their line of text; browsers on Linux look for one font of formulas, and without it
// take any; and one browser ignores "right" for formulas.
inline constexpr char pageStyle[] =
    R"css(:root { color-scheme: light dark; --text: #1f2328; --muted: #59636e; --line: #d1d9e0; --code: #f6f8fa; )css"
    R"css(--link: #0969da; --mark: #fff8c5; --warning: #d1242f; }
@media screen and (prefers-color-scheme: dark) { :root { --text: #e6edf3; --muted: #9198a1; --line: #3d444d; )css"
    R"css(--code: #151b23; --link: #4493f8; --mark: #bb800926; --warning: #f85149; } body { background: #0d1117; } }
html { -webkit-text-size-adjust: 100%; }
body { margin: 0; color: var(--text); font: 16px/1.6 -apple-system, BlinkMacSystemFont, "Segoe UI", "Noto Sans", Helvetica, )css"
    R"css(Arial, "PingFang SC", "Hiragino Sans GB", "Microsoft YaHei", "Noto Sans CJK SC", sans-serif; }
.markdown-body { max-width: 860px; margin: 0 auto; padding: 32px 40px 64px; word-wrap: break-word; }
h1, h2, h3, h4, h5, h6 { margin: 1.4em 0 0.6em; font-weight: 600; line-height: 1.25; }
h1 { font-size: 2em; padding-bottom: 0.3em; border-bottom: 1px solid var(--line); }
h2 { font-size: 1.5em; padding-bottom: 0.3em; border-bottom: 1px solid var(--line); }
h3 { font-size: 1.25em; } h4 { font-size: 1em; } h5 { font-size: 0.875em; } h6 { font-size: 0.85em; color: var(--muted); }
.markdown-body > :first-child { margin-top: 0; }
p, blockquote, ul, ol, table, pre, figure, .math.display { margin: 0 0 1em; }
a { color: var(--link); text-decoration: none; } a:hover { text-decoration: underline; }
blockquote { padding: 0 1em; color: var(--muted); border-inline-start: 0.25em solid var(--line); }
.alert { color: var(--link); } .alert.warning { color: var(--warning); }
ul, ol { padding-inline-start: 2em; } p, li, th, td { unicode-bidi: plaintext; } li + li { margin-top: 0.25em; } )css"
    R"css(li > p { margin: 0.5em 0; }
li > ul, li > ol { margin: 0.25em 0 0; } li > ul + *, li > ol + * { margin-top: 0.5em; }
li.task { list-style: none; } li.task > input { margin: 0; margin-inline: -1.4em 0.4em; vertical-align: middle; }
code, kbd, pre { font-family: ui-monospace, SFMono-Regular, "SF Mono", Menlo, Consolas, "Liberation Mono", monospace; )css"
    R"css(font-size: 0.875em; }
code, kbd { padding: 0.15em 0.35em; border-radius: 6px; background: var(--code); }
pre { padding: 14px 16px; overflow: auto; line-height: 1.45; border-radius: 8px; background: var(--code); }
pre code { padding: 0; background: none; font-size: 1em; white-space: pre; }
hr { height: 2px; margin: 1.6em 0; border: 0; background: var(--line); }
table { border-collapse: collapse; display: block; width: max-content; max-width: 100%; overflow: auto; }
th, td { padding: 6px 13px; border: 1px solid var(--line); }
th { font-weight: 600; background: var(--code); }
img { max-width: 100%; } .picture { padding: 0.2em 0.6em; border-radius: 6px; font-size: 0.8em; color: var(--muted); )css"
    R"css(background: var(--code); }
del { color: var(--muted); }
figure.diagram { text-align: center; } figure.diagram svg { max-width: 100%; height: auto; } )css"
    R"css(figure.diagram .diagram-dark { display: none; }
@media screen and (prefers-color-scheme: dark) { figure.diagram .diagram-light { display: none; } )css"
    R"css(figure.diagram .diagram-dark { display: inline; } }
.math.display { overflow-x: auto; text-align: center; }
.math-tagged { display: grid; grid-template-columns: 1fr auto 1fr; align-items: baseline; } )css"
    R"css(.math-tagged::before { content: ""; } .math-tag { justify-self: end; padding-left: 1em; }
.footnotes { margin-top: 2em; padding-top: 1em; font-size: 0.875em; color: var(--muted); border-top: 1px solid var(--line); }
.footnote-ref a, .footnote-back { text-decoration: none; }
.tok-keyword { color: #cf222e; } .tok-string { color: #0a3069; } .tok-comment { color: #59636e; font-style: italic; }
.tok-number, .tok-constant { color: #0550ae; } .tok-annotation { color: #953800; } .tok-function { color: #6639ba; }
.tok-tag { color: #116329; } .tok-attribute { color: #0550ae; }
@media screen and (prefers-color-scheme: dark) { .tok-keyword { color: #ff7b72; } .tok-string { color: #a5d6ff; } )css"
    R"css(.tok-comment { color: #9198a1; }
  .tok-number, .tok-constant, .tok-attribute { color: #79c0ff; } .tok-annotation { color: #ffa657; } )css"
    R"css(.tok-function { color: #d2a8ff; } .tok-tag { color: #7ee787; } }
@media print { * { -webkit-print-color-adjust: exact; print-color-adjust: exact; } .markdown-body { max-width: none; padding: 0; }
  pre, blockquote, table, figure, img { page-break-inside: avoid; } h1, h2, h3, h4 { page-break-after: avoid; } )css"
    R"css(a { color: inherit; } }
@media print { pre code { white-space: pre-wrap; overflow-wrap: anywhere; } )css"
    R"css(table { display: table; width: auto; overflow-wrap: normal; } .math.display { overflow: hidden; } )css"
    R"css(.markdown-body > :last-child, .footnotes > ol { margin-bottom: 0; }
  h1, h2, h3, h4, h5, h6 { margin-top: 1.2em; padding-top: 0.2em; } }
.math.display { overflow-y: hidden; padding: 0.2em 0; }
span.math > math { display: inline; display: inline math; } span.math.display { display: block; margin: 0.5em 0; }
math { font-family: "STIX Two Math", "Cambria Math", "Latin Modern Math", "DejaVu Math TeX Gyre", math; }
@supports (math-depth: auto-add) { mtd[style*="text-align:right"] { text-align: -webkit-right !important; } })css";

}  // namespace qorv
