/**
 * Tests whether trimmed text is, as a whole, a Discord invite link or a dotted host with an
 * optional port.
 */
const DISCORD_INVITE = /^(?:https?:\/\/)?(?:www\.)?(?:discord\.gg|discord(?:app)?\.com\/invite)\/[\w-]+\/?$/i
const LABEL = '[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?'
const SERVER = new RegExp(`^((?:${LABEL}\\.)+${LABEL}\\.?)(?::(\\d{1,5}))?$`, 'i')
const MAX_HOST_LENGTH = 253
const MAX_PORT = 65_535

export const isDiscordInvite = (text: string) => DISCORD_INVITE.test(text.trim())

/** The address of a game server on the internet. */
export function isServerAddress(text: string): boolean {
  // Without a port, "1" stands in so that the range check passes.
  const [, host = '', port = '1'] = SERVER.exec(text.trim()) ?? []
  return host !== '' && host.length <= MAX_HOST_LENGTH && Number(port) >= 1 && Number(port) <= MAX_PORT
}
