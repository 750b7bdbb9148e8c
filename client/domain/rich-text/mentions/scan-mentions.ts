export interface MentionToken {
  /** Of the "@". */
  readonly start: number
  readonly end: number
  /** Empty right after the "@" was typed. */
  readonly name: string
}

/** An "@" inside a word, as in a mail address, mentions nobody; one right after a mention begins the next. */
const MENTIONS = /(?<![\p{L}\p{Nd}_-])(?:@[\p{L}\p{Nd}_-]*)+/gu

export const scanMentions = (text: string): readonly MentionToken[] =>
  [...text.matchAll(MENTIONS)].flatMap(({ 0: mentions, index }) =>
    [...mentions.matchAll(/@([^@]*)/g)].map(({ 0: written, 1: name = '', index: offset }) => {
      const start = index + offset
      return { start, end: start + written.length, name }
    }),
  )
