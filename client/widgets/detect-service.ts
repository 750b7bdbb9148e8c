/*
 * Finds the icon and colour for an address by comparing its host with a fixed table of domains.
 * detectService gets the host from hostOf, which gives an empty string for whatever can't be
 * parsed or contains a user name or password. An empty host equals no domain in the table, so
 * these cases end at UNKNOWN like any unlisted site.
 */
import { normalizeLink } from '../core/navigation/external-links.ts'

export interface ServiceMatch {
  readonly icon: string
  readonly color: string
  readonly isRecognized: boolean
}

const UNKNOWN: ServiceMatch = { icon: 'tabler-link', color: 'var(--color-line)', isRecognized: false }

const NINTENDO_COUNTRIES =
  'nintendo.com nintendo.co.jp nintendo.co.uk nintendo.de nintendo.fr nintendo.es nintendo.it nintendo.nl nintendo.be nintendo.at nintendo.ch nintendo.pt nintendo.com.au nintendo.co.kr nintendo.com.hk nintendo.co.za'

/** The icon, colour and domains of each service. The first match counts. */
const SERVICES = [
  ['brand-discord-filled', '#5865f2', 'discord.com discord.gg discordapp.com'],
  ['brand-facebook', '#1877f2', 'facebook.com fb.com fb.me fb.watch'],
  ['brand-instagram', '#e4405f', 'instagram.com instagr.am'],
  ['brand-twitter', '#000000', 'twitter.com x.com'],
  ['brand-youtube', '#ff0000', 'youtube.com youtu.be'],
  ['brand-tiktok', '#ee1d52', 'tiktok.com'],
  ['brand-twitch', '#9146ff', 'twitch.tv'],
  ['brand-kick', '#000000', 'kick.com'],
  ['brand-bluesky', '#0085ff', 'bsky.app bsky.social blueskyweb.xyz'],
  ['brand-threads', '#000000', 'threads.net threads.com'],
  ['brand-github', '#24292f', 'github.com'],
  ['brand-spotify', '#1db954', 'spotify.com spotify.link'],
  ['brand-patreon', '#ff424d', 'patreon.com'],
  ['brand-steam', '#1b2838', 'steampowered.com steamcommunity.com s.team'],
  ['brand-linkedin', '#0a66c2', 'linkedin.com lnkd.in'],
  ['brand-nintendo-switch', '#e60012', NINTENDO_COUNTRIES],
  ['brand-xbox', '#107c10', 'xbox.com'],
  ['brand-playstation', '#003791', 'playstation.com'],
  ['device-gamepad-2', '#9147ff', 'igdb.com'],
].map(([icon = '', color = '', domains = '']) => ({
  match: { icon: `tabler-${icon}`, color, isRecognized: true },
  domains: domains.split(' '),
}))

function hostOf(address: string) {
  const whole = normalizeLink(address)
  if (!URL.canParse(whole)) return ''
  const { hostname, username, password } = new URL(whole)
  // In "discord.com@elsewhere.example", the service's name is only a user name.
  return username || password ? '' : hostname.replace(/\.$/, '')
}

/** The service to which an address belongs, as a player typed it. */
export function detectService(address: string): ServiceMatch {
  const host = hostOf(address)
  const service = SERVICES.find(({ domains }) =>
    domains.some((domain) => host === domain || host.endsWith(`.${domain}`)),
  )
  return service?.match ?? UNKNOWN
}
