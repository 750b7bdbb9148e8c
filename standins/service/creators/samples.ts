import { chance, pick } from '../data/sample-random.ts'
import { idOf, sampleFanIds } from '../people/samples.ts'
import type { Signup, SignupCode } from './records.ts'

/** Creators have one, and some players who asked for one. */
const holders: readonly [code: string, player?: string][] = [
  ['OKTO_9', 'okto_9'],
  ['ILSE', 'IlseVanDoorn'],
  ['YUKIMI', 'Yukimi_雪見'],
  ['KESTREL', 'Kestrel'],
  ['MIRELLE', 'mirelle'],
  ['BRANDT', 'Brandt'],
  ['FIRSTCLIP'],
]

const TERM_MS = 90 * 86_400_000

export const sampleSignupCodes = (): SignupCode[] =>
  holders.map(([code, player]) => ({ code, userId: player ? idOf(player) : null }))

export const sampleSignups = (now: number): Signup[] =>
  sampleFanIds.map((userId) => ({
    userId,
    code: pick(holders, 'brought', userId)[0],
    at: new Date(now - chance('signed up', userId) * TERM_MS).toISOString(),
  }))
