import { profilePath } from '../../domain/people/person.ts'

/** One entry of the navigation. Without a route, pressing it does something right here. */
export interface NavigationItem {
  key: NavigationKey
  /** Under `pages.sidebar.items`. */
  icon: string
  route?: string
}

export type NavigationKey =
  | 'feed'
  | 'explore'
  | 'content'
  | 'notifications'
  | 'activities'
  | 'pathlume'
  | 'management'
  | 'post'
  | 'settings'
  | 'profile'

export interface NavigationAccess {
  isSignedIn: boolean
  isMinor: boolean
  activities: boolean
  pathlume: boolean
  management: boolean
}

const items = {
  feed: { key: 'feed', icon: 'pixel-feed', route: '/feed' },
  explore: { key: 'explore', icon: 'pixel-community', route: '/explore' },
  content: { key: 'content', icon: 'pixel-folder', route: '/content' },
  notifications: { key: 'notifications', icon: 'pixel-bell' },
  activities: { key: 'activities', icon: 'pixel-gamepad', route: '/activities' },
  pathlume: { key: 'pathlume', icon: 'pixel-pathlume', route: '/pathlume' },
  management: { key: 'management', icon: 'pixel-shield', route: '/management' },
  post: { key: 'post', icon: 'pixel-plus' },
} as const satisfies Record<string, NavigationItem>

/** For these the capsule has no room: on phones, the head of Explore leads there. */
export const exploreLinks = ({ activities, pathlume }: Pick<NavigationAccess, 'activities' | 'pathlume'>) => [
  ...(activities ? [items.activities] : []),
  ...(pathlume ? [items.pathlume] : []),
]

export function railItems(access: NavigationAccess): NavigationItem[] {
  return [
    items.feed,
    ...(access.isMinor ? [] : [items.explore]),
    items.content,
    ...(access.isSignedIn ? [items.notifications] : []),
    ...exploreLinks(access),
    ...(access.management ? [items.management] : []),
  ]
}

export const capsuleTabs = ({ isMinor }: Pick<NavigationAccess, 'isMinor'>): NavigationItem[] => [
  items.feed,
  ...(isMinor ? [] : [items.explore]),
  items.post,
  items.content,
]

const prefixes: Partial<Record<NavigationKey, readonly string[]>> = {
  feed: ['/feed'],
  explore: ['/games/', '/discover', '/explore', '/community', '/blog', '/playlists/', '/reviews/', '/resources'],
  content: ['/content', '/captures'],
  activities: ['/activities'],
  pathlume: ['/pathlume'],
  management: ['/management'],
}

/** Whether a page belongs to an entry that leads to pages. */
export const isSectionActive = (key: NavigationKey, path: string) =>
  prefixes[key]?.some((prefix) => path.startsWith(prefix)) ?? false

/** Two paths may differ in how they escape the same letters. One that cannot be read counts as it stands. */
function decoded(path: string): string {
  try {
    return decodeURIComponent(path)
  } catch {
    return path
  }
}

export const isOwnProfile = (path: string, displayName: string | undefined) =>
  Boolean(displayName) && decoded(path) === decoded(profilePath(displayName ?? ''))
