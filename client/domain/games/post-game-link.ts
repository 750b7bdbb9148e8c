/*
 * Turns a post's game into a router target, or undefined when there is nothing to open. Only the
 * hashtag route carries the given experience id, as its ugc query.
 */
import type { RouteLocationNormalizedLoaded, RouteLocationRaw } from 'vue-router'
import type { PostGame } from '../../../shared/service/games.ts'
import { gamePath } from './game.ts'

export type { PostGame } from '../../../shared/service/games.ts'

/** Where a post's game leads: to its hashtag, or from there on to its own page. */
export function postGameLinkTarget(
  game: PostGame | null | undefined,
  route?: Pick<RouteLocationNormalizedLoaded, 'name' | 'params'>,
  ugcExperienceId?: string | null,
): RouteLocationRaw | undefined {
  if (!game) return undefined
  const { hashtag, externalGameId, pathlumeEligible } = game
  const shownTag = route?.name === 'hashtag' ? String(route.params['tag']).toLowerCase() : undefined
  // Case is ignored: on the page of "halo" a game tagged "Halo" moves on to its own page. Without
  // a route shownTag is undefined, so the hashtag wins.
  if (hashtag && hashtag.toLowerCase() !== shownTag) {
    return { name: 'hashtag', params: { tag: hashtag }, query: ugcExperienceId ? { ugc: ugcExperienceId } : {} }
  }
  return externalGameId && pathlumeEligible ? gamePath(externalGameId) : undefined
}
