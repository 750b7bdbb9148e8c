import type { TokenizerThis, Tokens } from 'marked'

const LABEL = /^(!?)\[((?:\\.|[^[\]\\\n]|\[(?:\\.|[^[\]\\\n])*\])*)\]\(/
const BARE_BRACKET = /(?:^|[^\\])(?:\\\\)*[[\]]/

/** Where the parenthesis that opened just before `from` closes, or -1. */
function closingAt(text: string, from: number): number {
  let depth = 1
  for (let at = from; at < text.length; at++) {
    const letter = text[at]
    if (letter === '\n') return -1
    if (letter === '\\' && text[at + 1] !== '\n') at++
    else if (letter === '(') depth++
    else if (letter === ')' && --depth === 0) return at
  }
  return -1
}

/** Parts `some file.png "Title"`; a title stands in quotes after a blank. */
function splitTitle(text: string): { destination: string; title: string | null } {
  const quote = text.at(-1)
  const start = quote === '"' || quote === "'" ? text.lastIndexOf(quote, text.length - 2) : -1
  if (start < 1 || !/[ \t]/.test(text[start - 1] ?? '')) return { destination: text, title: null }
  return { destination: text.slice(0, start).trim(), title: text.slice(start + 1, -1) }
}

/**
 * Takes links to files whose names hold blanks, as people write them: `[notes](my notes.txt)`. All others are left to
 * the standard rule.
 */
export function readSpacedLink(lexer: TokenizerThis['lexer'], source: string): Tokens.Link | Tokens.Image | false {
  const match = LABEL.exec(source)
  if (!match) return false
  const [opening, mark, label = ''] = match
  const start = opening.length + (/^[ \t]*/.exec(source.slice(opening.length))?.[0].length ?? 0)
  const end = closingAt(source, start)
  if (end < 0 || source[start] === '<') return false

  const { destination, title } = splitTitle(source.slice(start, end).trimEnd())
  if (!/[ \t]/.test(destination) || (!mark && BARE_BRACKET.test(label))) return false

  const text = label.replace(/\\([[\]])/g, '$1')
  const token = { raw: source.slice(0, end + 1), href: destination.replace(/[ \t]/g, '%20'), title, text }
  if (mark) return { type: 'image', ...token, tokens: lexer.inlineTokens(text) }
  const wasInLink = lexer.state.inLink
  lexer.state.inLink = true
  const tokens = lexer.inlineTokens(text)
  lexer.state.inLink = wasInLink
  return { type: 'link', ...token, tokens }
}
