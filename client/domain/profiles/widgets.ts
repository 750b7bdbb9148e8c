/*
 * Describes the boxes of a profile and works out which ones a viewer sees, in what order and size.
 * One table holds label, icon, colour and default size, and the list of keys, the type guard and
 * the lookups read it. For a given profile, the keys are first narrowed to boxes that have content
 * and aren't hidden, then sorted by the player's layouts, then paired with a size from the layout
 * or the table.
 */
import type { WidgetKey } from '../../../shared/service/profiles.ts'
import { GRID_STYLES, type GridStyle } from './theme/theme.ts'
import type { IntegrationKey } from './integration-data.ts'
import { countVisibleLinks, type LinkIntegration } from './links/profile-links.ts'
import type { Profile, WidgetLayout } from './profile.ts'

export type { WidgetKey } from '../../../shared/service/profiles.ts'
export type WidgetSize = 'SMALL' | 'LARGE'

interface Definition {
  /** Of a text under `pages.profile.sections`. */
  readonly label: string
  readonly icon: string
  readonly brandColor: string
  readonly defaultSize: WidgetSize
  /** The linked account that the box shows. */
  readonly integrationKey?: IntegrationKey
}

/**
 * Leaves `integrationKey` out altogether when there is none, and completes the icon name: `link`
 * becomes `tabler-link`.
 */
const box = (
  label: string,
  icon: string,
  brandColor: string,
  defaultSize: WidgetSize,
  integrationKey?: IntegrationKey,
): Definition => ({ label, icon: `tabler-${icon}`, brandColor, defaultSize, ...(integrationKey && { integrationKey }) })

/** The boxes of which a profile is made, in their usual order. */
export const PROFILE_WIDGETS = {
  LINKS: box('links', 'link', '#2dd4bf', 'LARGE'),
  POSTS: box('posts', 'message-circle', '#2dd4bf', 'LARGE'),
  RATINGS: box('ratings', 'star', '#a3e635', 'SMALL'),
  PLAYLISTS: box('playlists', 'list', '#84cc16', 'SMALL'),
  ACHIEVEMENTS: box('achievements', 'trophy', '#a78bfa', 'SMALL'),
  VERIFIED_GAMES: box('verifiedGames', 'rosette-discount-check', '#ec4899', 'SMALL'),
  DISCORD: box('discord', 'brand-discord', '#5865f2', 'SMALL', 'discord'),
  TWITCH: box('twitch', 'brand-twitch', '#9146ff', 'SMALL', 'twitch'),
  YOUTUBE: box('youtube', 'brand-youtube', '#ff0000', 'LARGE', 'youtube'),
  STEAM: box('steam', 'brand-steam', '#1b2838', 'LARGE', 'steam'),
  XBOX: box('xbox', 'brand-xbox', '#107c10', 'SMALL', 'xbox'),
  MINECRAFT: box('minecraft', 'brand-minecraft', '#5b8731', 'SMALL', 'minecraft'),
  EPIC_GAMES: box('epicGames', 'brand-fortnite', '#0078f2', 'SMALL', 'epicGames'),
  ROBLOX: box('roblox', 'brand-roblox', '#e2231a', 'SMALL', 'roblox'),
  ITCHIO: box('itchio', 'device-gamepad-2', '#fa5c5c', 'SMALL', 'itchio'),
} as const satisfies Readonly<Record<WidgetKey, Definition>>

/**
 * Follows the order in which the table is written, so moving an entry there changes the order of
 * boxes without a place.
 */
export const WIDGET_KEYS = Object.keys(PROFILE_WIDGETS) as readonly WidgetKey[]
/**
 * `Object.hasOwn` refuses inherited names such as `toString`, which `in` would let through.
 */
export const isWidgetKey = (key: unknown): key is WidgetKey =>
  typeof key === 'string' && Object.hasOwn(PROFILE_WIDGETS, key)
export const widgetDefinition = (key: WidgetKey): Definition => PROFILE_WIDGETS[key]

/** The box of a linked account; links name the account as the box is named. */
export const widgetOfIntegration = (integration: IntegrationKey | LinkIntegration): WidgetKey | undefined =>
  WIDGET_KEYS.find((key) => key === integration || widgetDefinition(key).integrationKey === integration)

/**
 * The linked account whose own setting tells whether its box shows. Steam's box is hidden in the layout, as those without
 * an account are.
 */
export function integrationShowing(key: WidgetKey): IntegrationKey | undefined {
  const { integrationKey } = widgetDefinition(key)
  // Undefined stands for both a box without an account and Steam's; `profileWidgets` takes it as
  // the sign to heed `hidden`.
  return integrationKey === 'steam' ? undefined : integrationKey
}

/**
 * The field name is built from the key: `xbox` reads `xboxProfile`.
 */
export const hasLinkedProfile = (profile: Profile | null | undefined, integration: IntegrationKey) =>
  Boolean(profile?.[`${integration}Profile`])

/** Boxes without a place of their own follow the others. */
export function sortWidgetKeys(
  keys: readonly WidgetKey[],
  layouts: readonly WidgetLayout[] = [],
): readonly WidgetKey[] {
  const places = new Map(layouts.map(({ widgetKey, displayOrder }) => [widgetKey, displayOrder]))
  // A place of 0 counts as one, since only a missing place falls back. RATINGS, third in the
  // table, then gets 1002 and comes after any place below that.
  const placeOf = (key: WidgetKey) => places.get(key) ?? 1000 + WIDGET_KEYS.indexOf(key)
  return keys.toSorted((a, b) => placeOf(a) - placeOf(b))
}

export interface ShownWidget {
  readonly key: WidgetKey
  readonly size: WidgetSize
}

/** These two find out by themselves whether they have anything to show. */
export const isSelfGating = (key: WidgetKey) => key === 'ACHIEVEMENTS' || key === 'VERIFIED_GAMES'

interface Counts {
  readonly posts: number | null
  readonly ratings: number | null
  readonly playlists: number | null
}

/** The boxes that a profile shows to this viewer, in order. */
export function profileWidgets(profile: Profile, counts: Counts, isOwner: boolean): readonly ShownWidget[] {
  const layouts = profile.profileWidgetLayouts ?? []
  const layoutOf = (key: WidgetKey) => layouts.find(({ widgetKey }) => widgetKey === key)

  // A box for a linked account needs data of that account. Counts that are null are taken as zero,
  // and the two self-gating boxes end in the default, which lets them through.
  function hasContent(key: WidgetKey) {
    const { integrationKey } = widgetDefinition(key)
    if (integrationKey) return Boolean(profile.integrationData?.[integrationKey])
    switch (key) {
      case 'LINKS':
        return countVisibleLinks(profile.links, 'profile') > 0
      case 'POSTS':
        // Owners keep this box even when it is empty.
        return isOwner || (counts.posts ?? 0) > 0
      case 'RATINGS':
        return (counts.ratings ?? 0) > 0
      case 'PLAYLISTS':
        return (counts.playlists ?? 0) > 0
      default:
        return true
    }
  }

  // With `hidden` set in the layout, a STEAM or LINKS box goes, but a TWITCH box with data stays.
  const isHidden = (key: WidgetKey) => integrationShowing(key) === undefined && layoutOf(key)?.hidden === true
  const shown = WIDGET_KEYS.filter((key) => hasContent(key) && !isHidden(key))
  return sortWidgetKeys(shown, layouts).map((key) => ({
    key,
    size: layoutOf(key)?.size ?? widgetDefinition(key).defaultSize,
  }))
}

/**
 * A missing theme or a style that isn't in `GRID_STYLES` gives `BENTO`.
 */
export const gridStyleOf = (profile: Pick<Profile, 'profileTheme'> | undefined): GridStyle =>
  GRID_STYLES.find((style) => style === profile?.profileTheme?.gridStyle) ?? 'BENTO'
