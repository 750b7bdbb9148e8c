/** The longest name that a player can have. */
const MAX_QUERY = 16

/** Two mentions may stand back to back; in an address such as `me@site`, the "@" starts none. */
const MENTIONS = /(?<=^|[^\p{L}\p{Nd}_-]|@[\p{L}\p{Nd}_-]+)@([\p{L}\p{Nd}_-]*)/gu

export interface Mention {
  readonly start: number
  readonly end: number
  /** What stands between the "@" and the caret. */
  readonly query: string
}

/** Names with other characters can't be mentioned: nobody could tell where they end. */
export const isMentionHandle = (name: string) => /^[\p{L}\p{Nd}_-]+$/u.test(name)

/** The mention that the caret stands in or right behind. */
export function mentionAt(text: string, caret: number): Mention | undefined {
  for (const { index: start, 0: whole } of text.matchAll(MENTIONS)) {
    const end = start + whole.length
    if (start >= caret) return undefined
    if (caret > end) continue
    const query = text.slice(start + 1, caret)
    return query.length > MAX_QUERY ? undefined : { start, end, query }
  }
  return undefined
}

export function insertMention(text: string, { start, end }: Pick<Mention, 'start' | 'end'>, name: string) {
  const rest = text.slice(end)
  const before = `${text.slice(0, start)}@${name}${/^\s/.test(rest) ? '' : ' '}`
  return { text: before + rest, caret: before.length }
}
