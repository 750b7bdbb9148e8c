/*
 * Builds file names for moment clips that do not clash within one export. `momentClipBaseName`
 * makes a readable base from game, label and category, and `momentClipStems` cleans it and adds
 * numbers where needed.
 */
import type { ExportSourceMoment } from '../../../shared/bridge/exports.ts'
import { safeCaptureName } from '../../files/capture-names.ts'
import { capitalized, nameOfCategory } from './marker-names.ts'

function momentClipBaseName({ category, label, source }: ExportSourceMoment, gameName: string): string {
  const game = gameName.trim()
  const text = label?.trim()
  const named = (what: string) => (game ? `${game}-${what}` : what)
  switch (source) {
    case 'twitch-marker':
      return `${game || 'Twitch'}-${text || 'Twitch marker'}`
    case 'hotkey':
    case 'pin':
      return named(text || 'Pinned')
    case 'social':
      return named(text || capitalized(category))
    default:
      return named(`${nameOfCategory(category)}-clip`)
  }
}

/** A file name for each clip, after its first moment. What games report is numbered from the first one on. */
export function momentClipStems(firsts: readonly { moment: ExportSourceMoment; game: string }[]): string[] {
  const counts = new Map<string, number>()
  const taken = new Set<string>()
  return firsts.map(({ moment, game }) => {
    const base = safeCaptureName(momentClipBaseName(moment, game))
    const isNumbered = moment.source === 'gep' || moment.source === 'manifest'
    // Counted without regard to case, because Windows treats "Ace" and "ace" as the same file
    // name.
    let count = counts.get(base.toLowerCase()) ?? 0
    let stem: string
    // The loop is needed because a label can look like a numbered name: after a clip labelled
    // "Pinned 2", two plain "Pinned" clips become "Pinned" and "Pinned 3".
    do {
      count += 1
      stem = isNumbered || count > 1 ? `${base} ${count}` : base
    } while (taken.has(stem.toLowerCase()))
    counts.set(base.toLowerCase(), count)
    taken.add(stem.toLowerCase())
    return stem
  })
}
