import { whomNamedIn } from '../people/named.ts'
import type { People } from '../people/people.ts'
import type { Player } from '../people/records.ts'
import type { Notifications } from './notifications.ts'
import type { Quoted } from './records.ts'

interface Mention {
  /** What others may read now. */
  text: string | undefined
  /** What they could read before: whom it names has been told. */
  before?: string | undefined
  type: 'MENTIONED_IN_CONTENT' | 'MENTIONED_IN_COMMENT' | 'MENTIONED_IN_POST'
  notice: `mentionedIn${'Post' | 'Review' | 'Activity' | 'Playlist'}`
  quoted: Quoted
  metadata: Readonly<Record<string, unknown>>
}

/** Tells players, each once, that somebody names them in what they wrote. Answers whom. */
export function tellMentioned(
  { people, notifications }: { people: People; notifications: Notifications },
  author: Player,
  { text, before, type, notice, quoted, metadata }: Mention,
): ReadonlySet<string> {
  notifications.requote(type, quoted, text ?? '')
  const told = new Set(whomNamedIn(people, before).map(({ name }) => name))
  const named = whomNamedIn(people, text).filter(({ name }) => !told.has(name))
  for (const { userId } of named) {
    notifications.notify(userId, {
      type,
      notice,
      body: text ?? '',
      actorId: author.userId,
      metadata,
      quoted,
      oncePerDay: quoted.id,
    })
  }
  return new Set(named.map(({ userId }) => userId))
}
