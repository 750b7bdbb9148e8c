/*
 * Builds the sample clips of one player, with all times counted back from the `now` that the
 * caller passes. Three tables hold only what differs between clips, and the inner `clip` function
 * turns each row into a full record. Ids come from a row's position in its table, so inserting or
 * moving a row renames the clips after it.
 */
import { gameNameOf, sampleFilms } from '../media/sample-films.ts'
import { idOf } from '../people/samples.ts'
import type { CloudClip } from './records.ts'

/**
 * Turns the hours in the tables into milliseconds: 0.5 hours become 1,800,000 ms before `now`.
 */
const HOUR_MS = 3_600_000

/**
 * `more` is spread last over the defaults, so a row can replace any field, as `pinned` or `origin`
 * do below.
 */
type ClipSample = [film: string, title: string, hoursAgo: number, more?: Partial<CloudClip>]

const ownClips: readonly ClipSample[] = [
  ['reach-2', 'Eight rounds left and a prayer', 0.5],
  ['quorum-1', 'Double through the market', 2],
  ['driftline-1', 'Third to first in one corner', 49, { pinned: true }],
  ['saltmere-1', 'Found the watcher’s isle', 73],
  ['debt-3', 'Threading the ring at full burn', 96],
  ['emberwake-3', 'First try, no flask', 122],
  ['longnight-1', 'Night 19, wood for one more hour', 240],
  ['gloamwood-1', 'Who let the fire go out', 400, { render: true }],
  ['derby-1', 'Photo finish against Tamsin', 700, { origin: 'STREAM_VOD' }],
]

const screenshots: readonly ClipSample[] = [
  ['saltmere-2', 'The bell at sunset', 4],
  ['reach-1', 'Corridor nine', 30],
  ['longnight-3', 'Northern lights, minus 31', 241],
]

/**
 * `from` is a player's name, which `idOf` turns into the id for `sharedBy`.
 */
const received: readonly [film: string, title: string, hoursAgo: number, from: string][] = [
  ['quorum-3', 'Last one standing on B', 5, 'Tamsin'],
  ['emberwake-2', 'Orrun at one hit. Me too.', 51, 'okto_9'],
]

export function sampleClips(now: number): CloudClip[] {
  const owner = idOf('mirelle')
  const ago = (hours: number) => new Date(now - hours * HOUR_MS).toISOString()
  // The film name leads to the file, poster, game and duration. A clip counts as captured 0.1
  // hours, or six minutes, before it was created.
  const clip = (id: string, [film, title, hours, more]: ClipSample): CloudClip => ({
    cloudClipId: id,
    ownerId: owner,
    file: `films/${film}.mp4`,
    poster: `pictures/${film}.webp`,
    title,
    gameName: gameNameOf(film),
    durationSec: sampleFilms[film],
    capturedAt: ago(hours + 0.1),
    createdAt: ago(hours),
    sizeBytes: 0, // set once the video exists
    origin: 'DESKTOP_UPLOAD',
    status: 'READY',
    mediaKind: 'VIDEO',
    safetyStatus: 'APPROVED',
    render: false,
    pinned: false,
    companions: [],
    ...more,
  })
  // Screenshots pass through `clip` first and then lose what only fits a video: their file becomes
  // the picture that is also their poster, and they have no duration.
  return [
    ...ownClips.map((sample, index) => clip(`clip-${index + 1}`, sample)),
    ...screenshots.map((sample, index) => ({
      ...clip(`shot-${index + 1}`, sample),
      file: `pictures/${sample[0]}.webp`,
      durationSec: undefined,
      mediaKind: 'IMAGE' as const,
    })),
    ...received.map(([film, title, hours, from], index) =>
      clip(`shared-${index + 1}`, [film, title, hours, { origin: 'SHARE_CONNECT', sharedBy: idOf(from) }]),
    ),
  ]
}
