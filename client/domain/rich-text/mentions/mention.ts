import { scanMentions } from './scan-mentions.ts'

/** The longest name that a player can have. */
const MAX_QUERY = 16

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
  for (const { start, end } of scanMentions(text)) {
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
