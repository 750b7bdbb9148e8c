import type { Game } from '../games/game.ts'
import type { Person } from '../people/person.ts'
import type { IntegrationData, IntegrationKey } from './integration-data.ts'
import type { LinkHeader, ProfileLink } from './links/profile-links.ts'
import type { ProfileTheme } from './theme/theme.ts'

export const PRONOUNS = [
  'HE_HIM',
  'SHE_HER',
  'THEY_THEM',
  'HE_THEY',
  'SHE_THEY',
  'ANY_PRONOUNS',
  'PREFER_NOT_TO_SAY',
] as const
export type Pronouns = (typeof PRONOUNS)[number]

/** The coloured chip that players may carry beside their names. */
export interface UserTag {
  readonly userTagId?: string
  readonly label: string
  readonly colorKey?: string | null
  readonly iconKey?: string | null
  readonly fontKey?: string | null
}

export interface WidgetLayout {
  readonly widgetKey: string
  /** From 0. */
  readonly displayOrder: number
  readonly size?: 'SMALL' | 'LARGE'
  readonly hidden: boolean
}
export type SharedBlockLayout = Omit<WidgetLayout, 'size'>

export interface NowPlaying {
  readonly gameName: string
  readonly imageUrl?: string | null
  readonly startedAt: string
}

/** An account on another platform, with whatever that one calls its names. */
export type LinkedProfile = Readonly<Record<string, string | null | undefined>>
type LinkedProfiles = { readonly [Key in IntegrationKey as `${Key}Profile`]?: LinkedProfile | null }

/** A player as their profile shows them. What the owner keeps from this viewer is missing. */
export interface Profile extends Person, LinkedProfiles {
  readonly developer?: boolean
  readonly userTag?: UserTag | null
  readonly createdAt?: string
  readonly bio?: string | null
  readonly bioMentions?: readonly Person[]
  readonly pronouns?: string | null
  readonly bannerImageLink?: string | null
  readonly favoriteGame?: { readonly favoriteGameId?: string; readonly externalGame: Game } | null
  readonly nowPlaying?: NowPlaying | null
  readonly followerCount?: number | null
  readonly followingCount?: number | null
  readonly connectionCount?: number
  readonly connectionPrivacy?: string
  readonly privateAccount?: boolean
  readonly hideFollowerCount?: boolean
  /** The service withholds everything but the outline from this viewer. */
  readonly profileRestricted?: boolean
  /** A private player may still show the shared profile to everybody. */
  readonly sharedProfilePublic?: boolean
  readonly sharedProfileVisible?: boolean
  readonly blockedByViewer?: boolean
  readonly showPronounsOnShared?: boolean
  readonly showBadgesOnShared?: boolean
  readonly showLiveStream?: boolean
  readonly links?: readonly ProfileLink[]
  readonly linkHeaders?: readonly LinkHeader[] | null
  readonly profileTheme?: ProfileTheme | null
  readonly profileWidgetLayouts?: readonly WidgetLayout[]
  readonly sharedBlockLayouts?: readonly SharedBlockLayout[] | null
  readonly integrationData?: IntegrationData
}

const PRONOUN_TEXTS: Readonly<Partial<Record<string, string>>> = {
  HE_HIM: 'common.pronouns.heHim',
  SHE_HER: 'common.pronouns.sheHer',
  THEY_THEM: 'common.pronouns.theyThem',
  HE_THEY: 'common.pronouns.heThey',
  SHE_THEY: 'common.pronouns.sheThey',
  ANY_PRONOUNS: 'common.pronouns.anyPronouns',
}

/** The key of the text; none for players who keep their pronouns to themselves. */
export const pronounText = (pronouns: string | null | undefined) => PRONOUN_TEXTS[pronouns ?? '']
