/*
 * Defines the shared sounds of the sample players twice over: as recipes, from which the sound
 * maker generates the audio, and as asset records, which make them appear as uploads. The slug
 * ties both together through the file name.
 */
import { idOf } from '../people/samples.ts'
import { brass, HALL, NOISE, notes, type Recipe, sweep, tone } from './recipes.ts'
import type { StyleAsset } from './records.ts'

const DAY_MS = 24 * 3_600_000

/** Sounds that players have shared with everybody. */
export const sharedSounds: Readonly<Record<string, Recipe & { owner: string }>> = {
  'coin-shower': {
    owner: 'mirelle',
    name: 'Coin shower',
    seconds: 1.4,
    wave: `0.2*(${notes(9, [1568, 0], [2093, 0.08], [1760, 0.2], [2349, 0.3], [1976, 0.44], [2637, 0.6])})`,
  },
  'ship-horn': {
    owner: 'mirelle',
    name: 'Saltmere ship horn',
    seconds: 2.8,
    wave: `0.2*min(1,6*t)*min(1,2*(2.8-t))*(${brass(87)}+${brass(130.5)})`,
    through: `lowpass=f=1200,${HALL}`,
  },
  'laser-zap': {
    owner: 'okto_9',
    name: 'Laser zap',
    seconds: 0.45,
    wave: `0.5*exp(-6*t)*${sweep(2600, 180, 0.45)}`,
  },
  'one-shot': {
    owner: 'okto_9',
    name: 'One shot, one ring',
    seconds: 1.5,
    wave: `0.9*${NOISE}*exp(-30*t)+0.25*exp(-3*t)*${tone(3136)}`,
  },
  'tape-stop': {
    owner: 'Tamsin',
    name: 'Tape stop',
    seconds: 1,
    wave: `0.4*(${sweep(440, 30, 1)}+0.5*${sweep(660, 45, 1)})`,
    through: 'lowpass=f=3000',
  },
}

/**
 * The sound maker recognises only lowercase letters and hyphens in this name, so a slug with a
 * digit would never get its file.
 */
export const madeSoundFile = (slug: string) => `sounds/${slug}.m4a`

/**
 * Ids and dates follow from the position, so new sounds belong at the end. The first is 6 days
 * old, the second 9. The size is an estimate at 128 kbit/s: 1.4 seconds give 22,400 bytes.
 */
export const sampleAssets = (now: number): StyleAsset[] =>
  Object.entries(sharedSounds).map(([slug, { owner, name, seconds }], index) => ({
    id: `736f756e-6473-4000-8000-${String(index + 1).padStart(12, '0')}`,
    ownerId: idOf(owner),
    kind: 'SOUND',
    name,
    originalFilename: `${slug}.m4a`,
    file: madeSoundFile(slug),
    sizeBytes: Math.round(seconds * 16_000),
    durationMs: seconds * 1000,
    communityShared: true,
    publishedIn: [],
    createdAt: new Date(now - (index + 2) * 3 * DAY_MS).toISOString(),
  }))
