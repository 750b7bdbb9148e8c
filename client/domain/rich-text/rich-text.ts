/*
 * Splits a text in one pass over its mentions and looks for hashtags only in the stretches between
 * them. Plain words gather in `words` until a hashtag or a known mention pushes them out as one
 * segment.
 */
import { fewLines } from '../../core/screen/few-lines.ts'
import type { Person } from '../people/person.ts'
import { scanMentions } from './mentions/scan-mentions.ts'

/**
 * `value` comes without its "#" or "@".
 */
export type RichTextSegment =
  | { readonly type: 'text' | 'hashtag'; readonly value: string }
  | { readonly type: 'mention'; readonly value: string; readonly userId: string }

const HASHTAG = /#([\p{L}0-9_]+)/gu

/** Parts what a player wrote into plain words, hashtags and the players that the service found mentioned in it. */
export function buildRichTextSegments(
  content: string | null | undefined,
  mentions: readonly Pick<Person, 'displayName' | 'userId'>[] | null | undefined,
): readonly RichTextSegment[] {
  if (!content) return []
  // The positions of the mentions refer to this shortened text, so the slices below must be taken
  // from it and not from `content`.
  const text = fewLines(content)
  const known = new Map(
    (mentions ?? []).flatMap((person) =>
      person.displayName && person.userId ? [[person.displayName.toLowerCase(), person] as const] : [],
    ),
  )
  const segments: RichTextSegment[] = []
  let words = ''

  // The gathered words go first, which keeps the segments in reading order and leaves no empty
  // text segment.
  function add(segment: RichTextSegment) {
    if (words) segments.push({ type: 'text', value: words })
    words = ''
    segments.push(segment)
  }
  function addPlain(plain: string) {
    let end = 0
    for (const { 0: written, 1: tag = '', index } of plain.matchAll(HASHTAG)) {
      words += plain.slice(end, index)
      add({ type: 'hashtag', value: tag })
      end = index + written.length
    }
    words += plain.slice(end)
  }

  let end = 0
  for (const mention of scanMentions(text)) {
    addPlain(text.slice(end, mention.start))
    end = mention.end
    const person = known.get(mention.name.toLowerCase())
    if (person) add({ type: 'mention', value: person.displayName, userId: person.userId })
    else words += text.slice(mention.start, mention.end)
  }
  addPlain(text.slice(end))
  if (words) segments.push({ type: 'text', value: words })
  return segments
}
