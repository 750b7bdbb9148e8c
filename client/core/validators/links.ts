export { isDiscordInvite, isServerAddress } from '../../../shared/invites-and-servers.ts'

const LABEL = '[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?'
const HOST = new RegExp(`^${LABEL}(?:\\.${LABEL})*(?::\\d{1,5})?$`, 'i')

export function isWebLink(text: string): boolean {
  if (!URL.canParse(text.trim())) return false
  const { protocol, username, password } = new URL(text.trim())
  return /^https?:$/.test(protocol) && !username && !password
}

/** A host with or without a port. */
export const isHostAddress = (text: string) => HOST.test(text.trim())
