/*
 * Pure helpers for choosing and ordering the clips of a post: age groups, selection, reordering,
 * game names and total length. None of them changes the list it is given. Selecting and moving
 * answer with the same array where nothing changes, and with a new one otherwise, so a caller can
 * assign the result straight to a shallow ref.
 */
import { midnight } from '../../../core/time/relative-time.ts'
import { normalizeGameName } from '../../../domain/games/game-names.ts'
import {
  canPostCloudClip,
  canShareCloudClip,
  cloudClipDate,
  cloudClipDuration,
  type CloudClip,
} from '../../../domain/cloud/index.ts'
import { gameOfClip } from '../../../domain/posts/post-flow.ts'

export const MAX_CLIPS = 5
export const MAX_CAPTION_LENGTH = 500

const AGES = ['today', 'thisWeek', 'earlier'] as const
type Age = (typeof AGES)[number]

/** Which clips the dialog shows, and which of them can be posted. */
export const isListableCloudClip = canShareCloudClip
export const isPostableCloudClip = canPostCloudClip

/**
 * The later border is tested first, so 'thisWeek' only gets clips from before midnight(now). A
 * date that can't be parsed fails both comparisons and ends up in 'earlier'.
 */
function ageOf(clip: CloudClip, now: Date): Age {
  const date = new Date(cloudClipDate(clip))
  if (date >= midnight(now)) return 'today'
  return date >= midnight(now, 6) ? 'thisWeek' : 'earlier'
}

/**
 * Groups come in the order of AGES, clips keep their order within a group, and empty groups are
 * left out. All ages are worked out from one `now`, so a clip lands in exactly one group.
 */
export function groupClipsByAge(clips: readonly CloudClip[], now = new Date()) {
  const aged = clips.map((clip) => ({ clip, age: ageOf(clip, now) }))
  return AGES.map((age) => ({ age, clips: aged.filter((each) => each.age === age).map(({ clip }) => clip) })).filter(
    (group) => group.clips.length > 0,
  )
}

/**
 * A picked clip can be removed even if the limit is reached or it can't be posted any more. With a
 * limit of 5 and five picked, a sixth clip changes nothing, while one of the five leaves four.
 */
export function toggleClipSelection(picked: readonly CloudClip[], clip: CloudClip, limit: number) {
  const others = picked.filter(({ cloudClipId }) => cloudClipId !== clip.cloudClipId)
  if (others.length < picked.length) return others
  return picked.length < limit && isPostableCloudClip(clip) ? [...picked, clip] : picked
}

/**
 * `to` is the position in the finished list: moving 0 to 2 in [a, b, c] gives [b, c, a].
 */
export function moveItem<Item>(items: readonly Item[], from: number, to: number): readonly Item[] {
  const item = items[from]
  if (from === to || item === undefined || !(to in items)) return items
  return items.toSpliced(from, 1).toSpliced(to, 0, item)
}

/** The names of the games, each only once and in its first spelling. */
export function uniqueGameNames(clips: readonly CloudClip[]): string[] {
  const names = clips.flatMap((clip) => gameOfClip(clip) ?? [])
  const keys = names.map(normalizeGameName)
  return names.filter((_, index) => keys.indexOf(keys[index] ?? '') === index)
}

/** Undefined if any length is unknown. */
export function totalDurationSec(clips: readonly CloudClip[]): number | undefined {
  // One unknown length makes the whole sum undefined, and it stays so for the remaining clips. No
  // clips give 0.
  return clips.reduce<number | undefined>((sum, clip) => {
    const duration = cloudClipDuration(clip)
    return sum === undefined || duration === undefined ? undefined : sum + duration
  }, 0)
}
