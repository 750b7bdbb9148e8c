import { defined } from '../../../shared/defined.ts'
import { momentKinds, rankMoments, type MomentCategory } from '../../../shared/moments.ts'
import type { ClipManifest, ManifestMoment } from '../../../shared/records/clip-manifest.ts'

/** What a post says about the moment that its clip shows. */
export interface GameEvent {
  eventCategory: string
  /** JSON. */
  gameEventMeta: string
}

const MAX_TEXT = 120

function contextText({ context }: ManifestMoment, key: string) {
  const value = context?.[key]
  return typeof value === 'string' ? value.replaceAll('\0', '').trim().slice(0, MAX_TEXT) || undefined : undefined
}

type Facts = Record<string, string | boolean | undefined>
const placeOf = (moment: ManifestMoment): Facts => ({
  mapName: contextText(moment, 'map'),
  gameMode: contextText(moment, 'mode'),
})
const multikill = ({ category }: ManifestMoment): Facts => ({ multikillLabel: momentKinds[category].label })

const events: Readonly<Partial<Record<MomentCategory, [string, (moment: ManifestMoment) => Facts]>>> = {
  match_win: ['MATCH_RESULT', (moment) => ({ result: 'VICTORY', ...placeOf(moment) })],
  boss: ['BOSS_KILL', ({ label }) => ({ result: 'VICTORY', bossName: label })],
  extraction: ['EXTRACTION_SURVIVAL', (moment) => ({ survived: true, gameMode: contextText(moment, 'mode') })],
  multikill: ['MULTIKILL', multikill],
  ace: ['MULTIKILL', multikill],
}

/** The best of the clip's moments that a post can show. */
export function gameEventOf(manifest: ClipManifest | undefined): GameEvent | undefined {
  const moment = rankMoments(manifest?.moments ?? []).find(({ category }) => events[category])
  const event = moment && events[moment.category]
  if (!event) return undefined
  const [eventCategory, factsOf] = event
  return { eventCategory, gameEventMeta: JSON.stringify(defined(factsOf(moment))) }
}
