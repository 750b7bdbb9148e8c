import { useConfig } from '../../core/config.ts'

/** Players of other sites, and where on the site the player alone is found. */
const PLAYERS: Readonly<Record<string, RegExp>> = {
  'www.youtube-nocookie.com': /^\/embed\//,
  'www.youtube.com': /^\/embed\//,
  'player.twitch.tv': /^\/$/,
  'clips.twitch.tv': /^\/embed$/,
}

const RELAY_PAGE = /^\/youtube-embed(\.html)?$/

/**
 * The address at which the video of a post may be framed; nothing for any other. A frame of the page's own origin could
 * act as the page itself, so not even the site's own relay page is framed by the site.
 */
export function embeddedPlayerOf(mediaLink: string, { autoplay = true } = {}): string | undefined {
  if (!URL.canParse(mediaLink)) return undefined
  const link = new URL(mediaLink)
  const isRelay = link.origin === new URL(useConfig().siteUrl).origin && RELAY_PAGE.test(link.pathname)
  const isPlayer = link.protocol === 'https:' && !link.port && PLAYERS[link.hostname]?.test(link.pathname)
  if (link.origin === window.location.origin || link.username || !(isRelay || isPlayer)) return undefined
  if (autoplay) link.search += `${link.search ? '&' : '?'}autoplay=1&muted=1`
  return link.href
}
