/*
 * Answers status questions about Minecraft servers from a small fixed table. An address is split
 * into host and port, and private names and low ports are refused before the table is looked at.
 * The answers have the same fields in each case, with `reason` set when there is no status to
 * report.
 */
import { isIP } from 'node:net'

const PLAIN = { bold: false, italic: false, underlined: false, strikethrough: false, obfuscated: false }
/**
 * Fills in the styles that aren't given, so each run of text has all five of them.
 */
const run = (text: string, color: string, style: Partial<typeof PLAIN> = {}) => ({ text, color, ...PLAIN, ...style })

interface Server {
  version: string
  playersMax: number
  icon: string
  motd: readonly ReturnType<typeof run>[]
}

/** The servers that this service knows. It never connects to real ones. */
const servers: Readonly<Record<string, Server>> = {
  'play.lanternrow.example': {
    version: '1.21.4',
    playersMax: 120,
    icon: 'gloamwood-1',
    motd: [
      run('Lantern Row', '#FFAA00', { bold: true }),
      run(' · keep the fire in\n', '#AAAAAA'),
      run('xx ', '#55FF55', { obfuscated: true }),
      run('New: the drowned chapel', '#55FFFF', { italic: true }),
      run(' xx', '#55FF55', { obfuscated: true }),
    ],
  },
  'night.polardesk.example': {
    version: 'Paper 1.21.1',
    playersMax: 40,
    icon: 'longnight-1',
    motd: [run('The sun left on Tuesday.\n', '#55FFFF'), run('Whitelist open, bring wood.', '#FFFFFF')],
  },
}
/** A server that exists but is offline. */
const DOWN = 'closed.polardesk.example'

const HOUR_MS = 3_600_000
const MINECRAFT_PORT = 25_565
/** Lower ports belong to other kinds of services, so they are refused. */
const LAST_RESERVED_PORT = 1023

/**
 * The number ranges are only tested on real IP addresses, so a name such as `10.example.com` isn't
 * mistaken for one. Names match by their last part: both `local` and `printer.local` do.
 */
const isPrivateName = (host: string) =>
  /(?:^|\.)(?:localhost|local|lan|internal|home)$/.test(host) ||
  /^(?:10|127|0)\.|^192\.168\.|^169\.254\.|^172\.(?:1[6-9]|2\d|3[01])\./.test(isIP(host) ? host : '')

const SILENT = {
  online: false,
  playersOnline: undefined,
  playersMax: undefined,
  version: undefined,
  icon: undefined,
  motd: undefined,
} as const

/** What a server reports about itself, or why it doesn't answer. */
export function askServer(address: string, now: number) {
  const [name = '', port = String(MINECRAFT_PORT)] = address.toLowerCase().split(':')
  // A name may end in a dot that marks it as complete, so `play.lanternrow.example.` must find the
  // same entry.
  const host = name.replace(/\.$/, '')
  if (isPrivateName(host) || Number(port) <= LAST_RESERVED_PORT) return { ...SILENT, reason: 'refused' } as const
  // `hasOwn` keeps a host called `constructor` from finding something that every object inherits.
  const server = Object.hasOwn(servers, host) ? servers[host] : undefined
  // A known closed server and an IP address need no name lookup to fail, so they are
  // `unreachable`; any other name is `unresolved`.
  if (!server) return { ...SILENT, reason: host === DOWN || isIP(host) ? 'unreachable' : 'unresolved' } as const
  const { playersMax } = server
  // A wave with a period of one day, between 0.05 and 0.75 of the places. With 120 places that is
  // 90 players at 6:00 UTC and 6 at 18:00 UTC.
  const share = 0.4 + 0.35 * Math.sin((now / HOUR_MS / 24) * 2 * Math.PI)
  return { ...server, online: true, reason: undefined, playersOnline: Math.round(playersMax * share) } as const
}
