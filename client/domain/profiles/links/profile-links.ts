import type { LinkHeader, ProfileLink } from '../../../../shared/service/profiles.ts'
import { normalizeLink } from '../../../core/navigation/external-links.ts'

export type { LinkHeader, LinkIntegration, ProfileLink } from '../../../../shared/service/profiles.ts'

/** The two forms in which a profile shows: the whole one, and the narrow one behind its share link. */
export type ProfileView = 'profile' | 'shared'

export interface LinkGroup {
  readonly header: LinkHeader | undefined
  readonly links: readonly ProfileLink[]
}

export const isLinkVisibleIn = (link: Pick<ProfileLink, 'showOnProfile' | 'showOnShared'>, view: ProfileView) =>
  (view === 'profile' ? link.showOnProfile : link.showOnShared) !== false

export const countVisibleLinks = (links: readonly ProfileLink[] | undefined, view: ProfileView) =>
  links?.filter((link) => isLinkVisibleIn(link, view)).length ?? 0

export const featuredLinkIn = (links: readonly ProfileLink[], view: ProfileView) =>
  links.find((link) => link.featured === true && isLinkVisibleIn(link, view))

/** First the links without a header, then those of each; the featured link stands above them unless it is kept in its group. */
export function groupLinksByHeader(
  links: readonly ProfileLink[],
  headers: readonly LinkHeader[] | null | undefined,
  view: ProfileView,
  featuredInGroup = false,
): readonly LinkGroup[] {
  const shown = links.filter((link) => isLinkVisibleIn(link, view) && (featuredInGroup || !link.featured))
  const sorted = (headers ?? []).toSorted((a, b) => a.position - b.position)
  const known = new Set(sorted.map(({ linkHeaderId }) => linkHeaderId))
  const groups: LinkGroup[] = [
    { header: undefined, links: shown.filter(({ headerId }) => !headerId || !known.has(headerId)) },
    ...sorted.map((header) => ({
      header,
      links: shown.filter(({ headerId }) => headerId === header.linkHeaderId),
    })),
  ]
  return groups.filter((group) => group.links.length > 0)
}

const HAS_SCHEME = /^(?:[a-z][a-z\d+.-]*:)?\/\//i
const IP_ADDRESS = /^\d{1,3}(?:\.\d{1,3}){3}$/
const DOMAIN = /^[^\s@]+\.[a-z]{2,}$/i

/** A name on some platform, such as "Ada#12"; nothing that can be opened. */
export function looksLikeHandle(address: string): boolean {
  const text = address.trim()
  if (!text || HAS_SCHEME.test(text)) return false
  const host = text.replace(/[/?#].*$/s, '').replace(/:\d+$/, '')
  return !IP_ADDRESS.test(host) && !DOMAIN.test(host)
}

export const isCopyOnlyLink = ({ integration, linkAddress }: Pick<ProfileLink, 'integration' | 'linkAddress'>) =>
  integration === 'DISCORD' || integration === 'EPIC_GAMES' || looksLikeHandle(linkAddress)

const STREAM_DOMAINS = { TWITCH: ['twitch.tv'], YOUTUBE: ['youtube.com', 'youtu.be'] } as const

/** Where an address streams. */
export function streamPlatformOfAddress(address: string): 'TWITCH' | 'YOUTUBE' | undefined {
  const host = URL.parse(normalizeLink(address))?.hostname ?? ''
  const platforms = ['TWITCH', 'YOUTUBE'] as const
  return platforms.find((platform) =>
    STREAM_DOMAINS[platform].some((domain) => host === domain || host.endsWith(`.${domain}`)),
  )
}
