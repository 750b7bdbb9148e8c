/*
 * Derives an excerpt and a reading time from the Markdown of an article. The excerpt comes from
 * the parsed text, the reading time from a simple count of words in the source.
 */
import type { Token } from 'marked'
import { piecesOf } from '../../../shared/markdown/parse-markdown.ts'
import { shortLine } from '../../../shared/short-line.ts'

const EXCERPT_LETTERS = 180
const WORDS_A_MINUTE = 200

/**
 * Images and HTML must be caught before the general cases, which would otherwise put their text
 * into the excerpt.
 */
function plainTextOf(token: Token): string {
  if (token.type === 'br') return ' '
  if (token.type === 'image' || token.type === 'html') return ''
  if ('tokens' in token && token.tokens) return token.tokens.map(plainTextOf).join('')
  return 'text' in token ? token.text : ''
}

/** The beginning of the text, for lists: as many whole words of its first paragraph as fit. */
export function excerptOf(markdown: string): string {
  // Only paragraphs at the top level count, so headings and lists are passed over. A paragraph
  // with just an image yields empty text, and the next one is tried.
  const paragraphs = piecesOf(markdown).filter(({ type }) => type === 'paragraph')
  const text = paragraphs.map((each) => plainTextOf(each).trim()).find(Boolean) ?? ''
  return shortLine(text, EXCERPT_LETTERS)
}

/**
 * Rounds up, so 201 words take 2 minutes. An empty text still splits into one piece and gives 1.
 */
export const readMinutesOf = (markdown: string) => Math.ceil(markdown.trim().split(/\s+/).length / WORDS_A_MINUTE)
