import type { RouteLocationNormalizedLoaded, RouteLocationRaw } from 'vue-router'
import { gamePath } from './game.ts'

/** The game of a post. */
export interface PostGame {
  readonly gameTitle?: string | null
  readonly gameIconLink?: string | null
  readonly gameCoverImageLink?: string | null
  readonly hashtag?: string | null
  readonly externalGameId?: string | null
  /** The game has a page of its own. */
  readonly pathlumeEligible?: boolean
}

/** Where a post's game leads: to its hashtag, or from there on to its own page. */
export function postGameLinkTarget(
  game: PostGame | null | undefined,
  route?: Pick<RouteLocationNormalizedLoaded, 'name' | 'params'>,
  ugcExperienceId?: string | null,
): RouteLocationRaw | undefined {
  if (!game) return undefined
  const { hashtag, externalGameId, pathlumeEligible } = game
  const shownTag = route?.name === 'hashtag' ? String(route.params['tag']).toLowerCase() : undefined
  if (hashtag && hashtag.toLowerCase() !== shownTag) {
    return { name: 'hashtag', params: { tag: hashtag }, query: ugcExperienceId ? { ugc: ugcExperienceId } : {} }
  }
  return externalGameId && pathlumeEligible ? gamePath(externalGameId) : undefined
}
