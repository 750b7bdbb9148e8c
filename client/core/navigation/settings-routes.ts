/*
 * Turns the dashboard's addresses into requests for the settings sheet. On entering, a route works
 * out its section and anchor from the address, leaves them with requestSettingsSheet, and then
 * cancels the navigation or redirects it. Its empty component is therefore never shown, and the
 * page below the sheet is either the one the user was on or the feed.
 */
import type { LocationQuery, RouteLocationNormalized } from 'vue-router'
import { INTEGRATION_PLATFORMS } from '../../../shared/integrations.ts'
import { canShowSettings, type AppRoute } from './route-meta.ts'
import { requestSettingsSheet, type PeopleView, type SettingsSection } from './settings-sheet.ts'

/** An empty component, for routes that only redirect. */
export const nothing = { render: () => null }

interface SettingsTarget {
  section: SettingsSection
  anchor?: string
  people?: PeopleView
}

const accountAnchors: Readonly<Record<string, SettingsTarget>> = {
  '#email': { section: 'account', anchor: 'email' },
  '#integrations': { section: 'account', anchor: 'integrations' },
  '#verified-games': { section: 'account', anchor: 'verified-games' },
  '#accessibility': { section: 'account', anchor: 'accessibility' },
  '#blocked': { section: 'social', anchor: 'people', people: 'blocked' },
}

function accountTarget({ hash, query }: Pick<RouteLocationNormalized, 'hash' | 'query'>): SettingsTarget {
  // The parameter's presence is enough; its value isn't looked at.
  const isBackFromIntegration = INTEGRATION_PLATFORMS.some((name) => `${name}_connected` in query)
  // A known hash wins over the query: "#blocked" leads to the social section even beside a
  // "_connected" parameter. With an unknown hash or none, the account section opens, at its
  // integrations if such a parameter is there.
  return accountAnchors[hash] ?? { section: 'account', ...(isBackFromIntegration ? { anchor: 'integrations' } : {}) }
}

const connectionsTarget = ({ query }: Pick<RouteLocationNormalized, 'query'>): SettingsTarget =>
  query['view'] === 'pending' ? { section: 'social', anchor: 'people', people: 'incoming' } : { section: 'social' }

/** Opens the settings over the page where the user is, or over the feed. */
const settingsRoute = (
  path: string,
  name: string,
  targetOf: (to: RouteLocationNormalized) => SettingsTarget,
  { carriesQuery = false } = {},
): AppRoute => ({
  path,
  name,
  component: nothing,
  meta: { access: 'account', opensSettings: true, title: '' },
  beforeEnter(to, from) {
    const { section, anchor, people } = targetOf(to)
    requestSettingsSheet(section, anchor, people)
    const carried: LocationQuery = carriesQuery ? to.query : {}
    // The page being left can't lie under the sheet, so the feed takes its place.
    if (!canShowSettings(from)) return { path: '/feed', query: carried, replace: true }
    // With nothing to carry, the navigation is cancelled and the page stays as it is.
    if (Object.keys(carried).length === 0) return false
    // Carried parameters replace the page's own of the same name: "?a=1&b=2" with "?a=3" carried
    // becomes "?a=3&b=2".
    return { path: from.path, hash: from.hash, query: { ...from.query, ...carried }, replace: true }
  },
})

export const settingsRoutes: readonly AppRoute[] = [
  settingsRoute('/dashboard', 'dashboard', () => ({ section: 'creator' })),
  settingsRoute('/dashboard/connections', 'dashboard-connections', connectionsTarget),
  settingsRoute('/dashboard/account', 'dashboard-account', accountTarget, { carriesQuery: true }),
  settingsRoute('/dashboard/news', 'dashboard-news', () => ({ section: 'notifications' })),
]
