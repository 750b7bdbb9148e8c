import type { LocationQuery, NavigationGuard, RouteLocationNormalized } from 'vue-router'
import { requestSettingsSheet, type PeopleView, type SettingsSection } from './settings-sheet.ts'

interface SettingsTarget {
  section: SettingsSection
  anchor?: string
  people?: PeopleView
}

/** Screens without the frame, over which no settings can lie. */
const screensWithoutSettings = new Set([
  'home',
  'login',
  'creators',
  'creators-apply',
  'caption-studio',
  'style-pack-editor',
  'authorize',
  'confirm-email',
  'create-profile',
])

const integrations = ['steam', 'twitch', 'discord', 'epicgames', 'youtube', 'itchio', 'roblox', 'xbox', 'minecraft']

const accountAnchors: Readonly<Record<string, SettingsTarget>> = {
  '#email': { section: 'account', anchor: 'email' },
  '#integrations': { section: 'account', anchor: 'integrations' },
  '#verified-games': { section: 'account', anchor: 'verified-games' },
  '#accessibility': { section: 'account', anchor: 'accessibility' },
  '#blocked': { section: 'social', anchor: 'people', people: 'blocked' },
}

export function accountTarget({ hash, query }: Pick<RouteLocationNormalized, 'hash' | 'query'>): SettingsTarget {
  const isBackFromIntegration = integrations.some((name) => `${name}_connected` in query)
  return accountAnchors[hash] ?? { section: 'account', ...(isBackFromIntegration ? { anchor: 'integrations' } : {}) }
}

export const connectionsTarget = ({ query }: Pick<RouteLocationNormalized, 'query'>): SettingsTarget =>
  query['view'] === 'pending' ? { section: 'social', anchor: 'people', people: 'incoming' } : { section: 'social' }

/** Opens the settings over the page where the user is, or over the feed. */
export const openSettings =
  (targetOf: (to: RouteLocationNormalized) => SettingsTarget, carriesQuery = false): NavigationGuard =>
  (to, from) => {
    const { section, anchor, people } = targetOf(to)
    requestSettingsSheet(section, anchor, people)
    const carried: LocationQuery = carriesQuery ? to.query : {}
    if (from.matched.length === 0 || screensWithoutSettings.has(String(from.name))) {
      return { path: '/feed', query: carried, replace: true }
    }
    if (Object.keys(carried).length === 0) return false
    return { path: from.path, hash: from.hash, query: { ...from.query, ...carried }, replace: true }
  }
