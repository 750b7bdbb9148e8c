import type { People } from '../people/people.ts'
import type { Player } from '../people/records.ts'
import type { Notifications } from './notifications.ts'

interface Mention {
  /** What others may read now. */
  text: string | undefined
  /** What they could read before: whom it names has been told. */
  before?: string | undefined
  type: 'MENTIONED_IN_CONTENT' | 'MENTIONED_IN_COMMENT'
  /** As in "mentioned you in a review". */
  place: string
  metadata: Readonly<Record<string, unknown>>
}

/** Tells players, each once, that somebody names them in what they wrote. */
export function tellMentioned(
  { people, notifications }: { people: People; notifications: Notifications },
  author: Player,
  { text, before, type, place, metadata }: Mention,
) {
  const told = new Set(people.readersNamedIn(before, author).map(({ userId }) => userId))
  const summary = `mentioned you in ${place}`
  for (const { userId } of people.readersNamedIn(text, author)) {
    if (told.has(userId)) continue
    notifications.notify(userId, {
      type,
      title: `${author.displayName} ${summary}`,
      body: text ?? '',
      actorId: author.userId,
      metadata: { ...metadata, summary },
    })
  }
}
