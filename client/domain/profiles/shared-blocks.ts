import type { SharedBlockKey } from '../../../shared/service/profiles.ts'
import type { SharedBlockLayout } from './profile.ts'

export type { SharedBlockKey } from '../../../shared/service/profiles.ts'

/** What the shared profile is made of, in its usual order. */
const SHARED_BLOCKS: readonly SharedBlockKey[] = [
  'YOUTUBE_VIDEO',
  'TWITCH_STREAM',
  'FEATURED_LINK',
  'LINKS',
  'DISCORD_SERVERS',
]
type MediaBlock = Extract<SharedBlockKey, 'YOUTUBE_VIDEO' | 'TWITCH_STREAM'>

const isMediaBlock = (key: SharedBlockKey): key is MediaBlock => key === 'YOUTUBE_VIDEO' || key === 'TWITCH_STREAM'

type Layouts = readonly SharedBlockLayout[] | null | undefined

export const isBlockHidden = (layouts: Layouts, key: SharedBlockKey) =>
  layouts?.some(({ widgetKey, hidden }) => widgetKey === key && hidden) ?? false

/** All blocks as the player ordered them; those without a place follow. */
export function orderedBlocks(layouts?: Layouts): readonly SharedBlockKey[] {
  const placed = (layouts ?? [])
    .toSorted((a, b) => a.displayOrder - b.displayOrder)
    .flatMap(({ widgetKey }) => SHARED_BLOCKS.find((key) => key === widgetKey) ?? [])
  return [...new Set([...placed, ...SHARED_BLOCKS])]
}

export interface ShownBlock {
  readonly key: SharedBlockKey
  /** The first of stream and video is shown large. */
  readonly preview: 'big' | 'compact' | undefined
}

interface SharedContent {
  readonly layouts?: Layouts
  hasContent(key: SharedBlockKey): boolean
  /** The featured link leads to the player's own channel, and stands for it. */
  readonly featuredChannel?: MediaBlock | undefined
  readonly isLive: boolean
}

/** A running stream comes first, whatever else the player ordered. */
export function shownBlocks({ layouts, hasContent, featuredChannel, isLive }: SharedContent): readonly ShownBlock[] {
  const isShown = (key: SharedBlockKey) => {
    if (isBlockHidden(layouts, key) || !hasContent(key)) return false
    return key === 'TWITCH_STREAM' ? isLive : !(key === 'YOUTUBE_VIDEO' && featuredChannel === key)
  }
  const shown = orderedBlocks(layouts).filter(isShown)
  const first: readonly SharedBlockKey[] = shown.includes('TWITCH_STREAM')
    ? featuredChannel === 'TWITCH_STREAM' && shown.includes('FEATURED_LINK')
      ? ['TWITCH_STREAM', 'FEATURED_LINK']
      : ['TWITCH_STREAM']
    : []
  const keys = [...new Set([...first, ...shown])]
  const large = keys.find(isMediaBlock)
  return keys.map((key) => ({
    key,
    preview: isMediaBlock(key) ? (key === large ? 'big' : 'compact') : undefined,
  }))
}
