import { normaliseKey } from '../../../../shared/game-events/keys.ts'
import { objectOf } from '../payload.ts'

const MODE_FIELDS = ['mode', 'game_mode', 'game_type', 'match_type', 'queue']
const PRACTICE =
  /^range$|practice|training|tutorial|sandbox|freeplay|firingrange|shootingrange|playground|battlelab|skirmish/
const RESPAWNS_FOREVER = /deathmatch|gungame/

/** The names of modes in a value, in normalised form. */
export function modeTexts(value: unknown): readonly string[] {
  const fields = objectOf(value)
  const texts = fields ? MODE_FIELDS.map((name) => fields[name]) : [value]
  return texts.flatMap((text) => (typeof text === 'string' ? normaliseKey(text) : '') || [])
}

export const readsAsPractice = (value: unknown) => modeTexts(value).some((mode) => PRACTICE.test(mode))

/** In such modes kills say little about how well somebody plays. */
export const isFreePlayMode = (mode: string) => RESPAWNS_FOREVER.test(mode)
