import type { IntegrationPlatform } from '../../../shared/integrations.ts'
import type { SharedBlockLayout, WidgetLayout } from '../../../shared/service/profiles.ts'
import type { ThemeFields } from './theme.ts'

/** How a player has arranged their profile. What it shows comes from the topics that keep it. */
export interface ProfilePage {
  userId: string
  /** In the order in which they show. */
  links: readonly Link[]
  headers: readonly LinkHeader[]
  theme?: StoredTheme | undefined
  widgets: readonly WidgetLayout[]
  sharedBlocks: readonly SharedBlockLayout[]
  /** When a theme was last made from the player's words. */
  themeMadeAt?: string | undefined
}

export interface Link {
  linkId: string
  type: 'LINK' | 'CODE'
  linkName: string
  linkAddress: string
  code: string | null
  iconMode: 'BRAND' | 'ICON' | 'IMAGE'
  iconKey: string | null
  color: string | null
  image?: string | undefined
  showOnProfile: boolean
  showOnShared: boolean
  /** One at most. */
  featured: boolean
  headerId: string | null
  /** The linked account that this line stands for; it comes and goes with it. */
  account?: IntegrationPlatform | undefined
  requestKey?: string | undefined
}

export interface LinkHeader {
  linkHeaderId: string
  name: string
  /** New linked accounts get their lines here. */
  holdsAccounts: boolean
  requestKey?: string | undefined
}

export interface StoredTheme extends ThemeFields {
  profileThemeId: string
  createdAt: string
  updatedAt: string
}

/** A theme in the player's own collection. */
export interface SavedTheme {
  savedProfileThemeId: string
  ownerId: string
  name: string
  theme: ThemeFields
  createdAt: string
  requestKey?: string | undefined
}

export interface Visit {
  visitorId: string
  visitedId: string
  count: number
  lastAt: string
}
