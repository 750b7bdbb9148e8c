import { type MomentCategory, momentKinds } from '../../../shared/moments.ts'
import { demoMoment, packMomentKinds } from '../../../shared/style-packs/demo-moments.ts'
import type { PackMoment } from '../../../shared/style-packs/moment-texts.ts'
import type { StylePack } from '../../../shared/style-packs/pack.ts'
import { sampleFilms } from '../media/sample-films.ts'

/** A sample clip on which templates are shown. */

interface DemoClip {
  film: string
  label: string
  /** The events that could happen in the clip. */
  moments: readonly MomentCategory[]
}

export const demoClips: Readonly<Record<string, DemoClip>> = {
  'bomb-site': {
    film: 'quorum-1',
    label: 'Last one on the site',
    moments: ['kill', 'multikill', 'ace', 'clutch', 'round_win'],
  },
  'last-lap': { film: 'derby-1', label: 'Last lap', moments: ['goal', 'save', 'match_win', 'match_point'] },
  'ash-giant': { film: 'emberwake-1', label: 'Forty-first try', moments: ['boss', 'revive'] },
  'wet-road': { film: 'driftline-1', label: 'Wet road', moments: ['match_win', 'audio_peak'] },
  'low-tide': { film: 'saltmere-1', label: 'Low tide', moments: ['custom', 'extraction'] },
  harbour: { film: 'saltmere-2', label: 'Harbour at dusk', moments: ['custom', 'extraction'] },
  'night-watch': { film: 'longnight-1', label: 'Night watch', moments: ['revive', 'save', 'audio_peak'] },
  'camp-fire': { film: 'gloamwood-1', label: 'Who let the fire go out', moments: ['audio_peak', 'revive', 'custom'] },
  'cargo-run': { film: 'debt-2', label: 'Cargo run', moments: ['extraction', 'multikill', 'kill'] },
  'high-bridge': { film: 'reach-1', label: 'High bridge', moments: ['multikill', 'kill', 'ace', 'clutch'] },
}

const FIRST_MOMENT_SEC = 1.4
const MOMENT_STEP_SEC = 3
/** The time after the last moment, so that the template's effects can end. */
const TAIL_SEC = 1
/** The preview picture is taken this long after the first moment, when all effects are visible. */
const POSTER_SEC = 0.8

export const lengthOf = ({ film }: DemoClip) => sampleFilms[film] ?? 5
export const POSTER_AT_SEC = FIRST_MOMENT_SEC + POSTER_SEC

/** The events that the template reacts to: those that fit the clip first, then the others, each by importance. */
function kindsFor({ moments }: DemoClip, pack: Pick<StylePack, 'triggers'>) {
  const rank = (category: MomentCategory) => momentKinds[category].weight + (moments.includes(category) ? 1000 : 0)
  return packMomentKinds(pack).toSorted((a, b) => rank(b.category) - rank(a.category))
}

/** The most important event for this template in this clip. */
export const headlineOf = (clip: DemoClip, pack: Pick<StylePack, 'triggers'>) => kindsFor(clip, pack)[0]?.category

export function momentsIn(clip: DemoClip, pack: Pick<StylePack, 'triggers'>): PackMoment[] {
  return kindsFor(clip, pack)
    .map((kind, index) => demoMoment(kind, FIRST_MOMENT_SEC + index * MOMENT_STEP_SEC))
    .filter(({ atSec }) => atSec < lengthOf(clip) - TAIL_SEC)
}

/** The clip that fits most of the template's events. */
export function demoClipFor(pack: Pick<StylePack, 'triggers'>): string {
  const kinds = new Set(packMomentKinds(pack).map(({ category }) => category))
  const fit = (id: string) => demoClips[id]?.moments.filter((moment) => kinds.has(moment)).length ?? 0
  return Object.keys(demoClips).reduce((best, id) => (fit(id) > fit(best) ? id : best))
}
