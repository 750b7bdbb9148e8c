import type { IntegrationPlatform } from '../../../shared/integrations.ts'
import type { SharedBlockLayout, WidgetLayout } from '../../../shared/service/profiles.ts'
import type { ThemeFields } from './theme.ts'

/** How a player has arranged their profile. The contents come from other topics. */
export interface ProfilePage {
  userId: string
  /** In the order in which they are shown. */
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
  /** Only one link can be featured. */
  featured: boolean
  headerId: string | null
  /** The linked account to which this link belongs. It is added and removed with the account. */
  account?: IntegrationPlatform | undefined
  requestKey?: string | undefined
}

export interface LinkHeader {
  linkHeaderId: string
  name: string
  /** Links of newly linked accounts are added below this header. */
  holdsAccounts: boolean
  requestKey?: string | undefined
}

export interface StoredTheme extends ThemeFields {
  profileThemeId: string
  createdAt: string
  updatedAt: string
}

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
