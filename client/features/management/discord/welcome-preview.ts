/** The placeholders for the message, with the keys of their names. */
export const PLACEHOLDERS = [
  { token: '{user}', key: 'user' },
  { token: '{username}', key: 'username' },
  { token: '{server}', key: 'server' },
  { token: '{member_count}', key: 'memberCount' },
] as const

export interface PreviewSegment {
  readonly kind: 'text' | 'mention' | 'channel'
  readonly text: string
}

export interface PreviewContext {
  readonly memberName: string
  readonly serverName: string
  readonly memberCount: number
  readonly channels: readonly { readonly id: string; readonly name: string }[]
  /** Shown instead of channels that the server doesn't list. */
  readonly unknownChannel: string
}

const PATTERN = /(\{user\}|\{username\}|\{server\}|\{member_count\}|<#\d+>|<@[!&]?\d+>)/

/** The message as a new member will see it. */
export function buildWelcomePreview(message: string, context: PreviewContext): PreviewSegment[] {
  const { memberName, serverName, memberCount, channels, unknownChannel } = context

  function segmentOf(part: string): PreviewSegment {
    if (part === '{user}') return { kind: 'mention', text: `@${memberName}` }
    if (part === '{username}') return { kind: 'text', text: memberName }
    if (part === '{server}') return { kind: 'text', text: serverName }
    if (part === '{member_count}') return { kind: 'text', text: String(memberCount) }
    const id = /\d+/.exec(part)?.[0] ?? ''
    if (!part.startsWith('<#')) return { kind: 'mention', text: `@${id}` }
    return { kind: 'channel', text: `#${channels.find((channel) => channel.id === id)?.name ?? unknownChannel}` }
  }

  // Matches of the pattern have odd indexes.
  return message
    .split(PATTERN)
    .map((part, index): PreviewSegment => (index % 2 === 1 ? segmentOf(part) : { kind: 'text', text: part }))
    .filter(({ text }) => text !== '')
}
