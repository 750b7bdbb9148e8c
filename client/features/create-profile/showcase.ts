/*
 * Picks four cards, each with a picture and a route, that suggest a next page to a new player.
 * Narrow screens get a list that centres on the player's own profile, wide ones a list that starts
 * with clips.
 */
import hotkeys from '../../assets/showcase/hotkeys.webp'
import links from '../../assets/showcase/links.webp'
import live from '../../assets/showcase/live.webp'
import posts from '../../assets/showcase/posts.webp'
import profile from '../../assets/showcase/profile.webp'
import styles from '../../assets/showcase/styles.webp'
import vods from '../../assets/showcase/vods.webp'
import { profilePath } from '../../domain/people/person.ts'

export { hotkeys }

interface Card {
  readonly id: string
  readonly picture: string
  readonly route: string
}

/** Suggestions for where a new player can go first. Phones have others, because much of Kestova needs a PC. */
export function showcaseCards(displayName: string, isNarrow: boolean): readonly Card[] {
  // The cards append their own `?edit=` or `?tab=` to this path, so it must not contain a query
  // already.
  const own = profilePath(displayName)
  if (isNarrow)
    return [
      { id: 'profile', picture: profile, route: `${own}?edit=content` },
      { id: 'live', picture: live, route: '/dashboard/account#integrations' },
      { id: 'links', picture: links, route: `${own}?edit=links` },
      { id: 'posts', picture: posts, route: `${own}?tab=posts` },
    ]
  // The `community` card shares its picture with the `posts` card of the narrow list.
  return [
    { id: 'vods', picture: vods, route: '/content?tab=clips' },
    { id: 'community', picture: posts, route: '/explore' },
    { id: 'styles', picture: styles, route: '/community/styles' },
    { id: 'profile', picture: profile, route: `${own}?edit=content` },
  ]
}
