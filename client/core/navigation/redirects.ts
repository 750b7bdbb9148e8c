/*
 * Sends old and short addresses on to the pages that answer for them now. An entry gives either a
 * fixed target or a function of the requested location, which is needed where parts of the query
 * or path must be renamed or chosen. The router follows the result as a new navigation, so one
 * redirect may lead to another: /dashboard/support goes by way of /support to a legal text.
 */
import type { RouteLocationNormalized } from 'vue-router'
import { isPhone } from '../build.ts'
import type { AppRoute } from './route-meta.ts'

/**
 * Without a tab the path itself must have a `section`, or String() would make the tab "undefined".
 * So /community/reviews?sort=TOP&search=x becomes /explore?tab=reviews&sort=TOP&q=x: `search` is
 * renamed to `q`, and the absent `scope` is dropped. The empty params keep the old section from
 * being handed on to a page that has no such param.
 */
const explore = (tab?: string) => (to: Pick<RouteLocationNormalized, 'query' | 'params'>) => {
  const { scope, sort, search } = to.query
  const query = { tab: tab ?? String(to.params['section']), scope, sort, q: search }
  return {
    name: 'explore',
    params: {},
    query: Object.fromEntries(Object.entries(query).filter(([, value]) => value !== undefined)),
  }
}

/** The legal texts open over the first page. */
const legalText = (name: string) => () => ({ path: isPhone() ? '/games' : '/', query: { [name]: 'true' } })

/** Addresses that pages had before, and short ones for what lies elsewhere. */
export const redirects: readonly AppRoute[] = [
  { path: '/discover', redirect: '/pathlume' },
  { path: '/games', redirect: '/pathlume' },
  { path: '/discover/highly-rated', redirect: '/pathlume' },
  { path: '/tos', redirect: legalText('tos') },
  { path: '/privacy', redirect: legalText('privacy') },
  { path: '/gamejam-policy', redirect: legalText('gamejam') },
  { path: '/support', redirect: legalText('support') },
  { path: '/captures', name: 'captures', redirect: ({ query }) => ({ name: 'content', query }) },
  { path: '/playlists', redirect: { name: 'explore', query: { tab: 'playlists' } } },
  { path: '/community', redirect: ({ query }) => ({ name: 'explore', query }) },
  { path: '/community/users', redirect: explore('players') },
  { path: '/community/:section(playlists|reviews)', redirect: explore() },
  { path: '/community/articles', redirect: ({ query }) => ({ name: 'blog', query }) },
  { path: '/users', redirect: { name: 'explore', query: { tab: 'players' } } },
  { path: '/dashboard/assistants', redirect: '/mcp' },
  { path: '/dashboard/support', redirect: '/support' },
  { path: '/metrics', redirect: { path: '/management', query: { section: 'metrics' } } },
  { path: '/resources', redirect: { name: 'blog' } },
  { path: '/teams/:pathMatch(.*)*', redirect: { name: 'explore', params: {}, query: {} } },
]
