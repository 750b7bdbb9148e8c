/*
 * Turns a hand-written list of samples into the stored form of shared templates. Each entry names
 * a look, which supplies the definition, and one version is made per entry in its notes. Ids come
 * from the position of the look among the keys of `looks`, while dates are counted back from the
 * `now` that is passed in. The result therefore depends on that order and on the time of the call.
 */
import { STYLE_PACK_SCHEMA_VERSION } from '../../../shared/style-packs/pack.ts'
import { pickSome } from '../data/sample-random.ts'
import { idOf, samplePlayerIds } from '../people/samples.ts'
import type { SharedPack } from './records.ts'
import { looks } from './sample-looks.ts'

const DAY_MS = 24 * 3_600_000
/**
 * The number of picks asked for. Fewer savers can remain, because the author and mirelle are
 * filtered out afterwards.
 */
const FRIENDS_WHO_SAVED = 7

interface Sample {
  look: keyof typeof looks
  author: string
  /** The sample clips that show the template. The gallery uses the first one. */
  clips: readonly string[]
  /**
   * A headcount that goes into `crowd`, apart from the map of players who have saved the template.
   */
  saves: number
  forks?: number
  /** What each version has changed, including the first one. */
  notes?: readonly string[]
  /**
   * The age of the latest version. Earlier ones are dated further back from it.
   */
  ageDays: number
  forkedFrom?: keyof typeof looks
  /**
   * The number of the version she has saved, not a count of saves.
   */
  savedByMirelle?: number
}

const samples: readonly Sample[] = [
  {
    look: 'podium',
    author: 'Käthe',
    clips: ['last-lap', 'wet-road'],
    saves: 2393,
    forks: 41,
    notes: ['', 'The ribbon takes your own words', 'Handle at the start and the end'],
    ageDays: 4,
    savedByMirelle: 3,
  },
  {
    look: 'ash-and-black',
    author: 'okto_9',
    clips: ['ash-giant', 'bomb-site'],
    saves: 1902,
    forks: 28,
    notes: ['', 'Darker bars'],
    ageDays: 11,
  },
  {
    look: 'telemetry',
    author: 'Brandt',
    clips: ['wet-road', 'last-lap'],
    saves: 1288,
    forks: 9,
    notes: ['', 'Nine sectors', 'Laps by marker'],
    ageDays: 2,
  },
  { look: 'split-shift', author: 'juno_exe', clips: ['night-watch', 'camp-fire'], saves: 977, forks: 17, ageDays: 19 },
  {
    look: 'caster-desk',
    author: 'Tamsin',
    clips: ['bomb-site', 'high-bridge'],
    saves: 864,
    forks: 12,
    notes: ['', 'Added a clutch callout'],
    ageDays: 1,
    savedByMirelle: 1,
  },
  {
    look: 'tape-and-ink',
    author: 'okto_9',
    clips: ['harbour', 'low-tide'],
    saves: 633,
    ageDays: 8,
    forkedFrom: 'travel-log',
  },
  {
    look: 'insert-coin',
    author: 'mirelle',
    clips: ['cargo-run', 'high-bridge'],
    saves: 505,
    forks: 3,
    notes: ['', 'Louder yellow'],
    ageDays: 15,
  },
  { look: 'campfire-talk', author: 'Tamsin', clips: ['camp-fire'], saves: 426, forks: 6, ageDays: 33 },
  { look: 'three-quiet-marks', author: 'juno_exe', clips: ['high-bridge', 'bomb-site'], saves: 391, ageDays: 27 },
  { look: 'travel-log', author: 'Brandt', clips: ['low-tide', 'high-bridge'], saves: 208, ageDays: 60 },
  { look: 'nachtwache', author: 'halvard', clips: ['night-watch'], saves: 87, ageDays: 6 },
  { look: 'touge', author: 'Yukimi_雪見', clips: ['wet-road', 'last-lap'], saves: 1140, forks: 22, ageDays: 22 },
]

const lookNames = Object.keys(looks)
/**
 * Gives every template a block of 100 numbers: place 3 with part 2 ends in 000000000302. Part 0 is
 * the template itself and versions start at 1, so ids would collide from 100 versions on.
 */
const uuidFor = (place: number, part = 0) => `74656d70-6c61-4000-8000-${String(place * 100 + part).padStart(12, '0')}`
/**
 * Reordering the keys of `looks` changes these ids, and with them the links made through
 * `forkedFrom`.
 */
const packIdOf = (look: string) => uuidFor(lookNames.indexOf(look) + 1)

export const sampleStylePacks = (now: number): SharedPack[] =>
  samples.map(({ look, author, clips, notes = [''], ageDays, saves, forks = 0, forkedFrom, ...more }) => {
    // The author is left out, since `save` refuses a player's own template too.
    const friends = pickSome(samplePlayerIds, FRIENDS_WHO_SAVED, look).filter((id) => id !== idOf(author))
    return {
      packId: packIdOf(look),
      ownerId: idOf(author),
      sourcePackId: look,
      visibility: 'PUBLIC',
      versions: notes.map((note, index) => {
        // Versions are nine days apart and the last one is `ageDays` old. With three notes and an
        // age of 4, they are 22, 13 and 4 days old.
        const createdAt = new Date(now - (ageDays + (notes.length - 1 - index) * 9) * DAY_MS).toISOString()
        return {
          versionId: uuidFor(lookNames.indexOf(look) + 1, index + 1),
          versionNumber: index + 1,
          createdAt,
          note: note || undefined,
          definition: { id: look, schemaVersion: STYLE_PACK_SCHEMA_VERSION, ...looks[look] },
          sourceHash: '',
          previews: clips.map((demoClipId, place) => ({
            demoClipId,
            status: 'READY' as const,
            ...(place === 0 && { poster: `pictures/template-${look}.webp` }),
          })),
          previewsBegunAt: createdAt,
        }
      }),
      forkedFrom: forkedFrom && { packId: packIdOf(forkedFrom), versionNumber: 1 },
      saves: {
        ...Object.fromEntries(friends.filter((id) => id !== idOf('mirelle')).map((id) => [id, notes.length])),
        ...(more.savedByMirelle && { [idOf('mirelle')]: more.savedByMirelle }),
      },
      crowd: { saves, forks },
    }
  })
