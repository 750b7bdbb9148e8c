import { multikillLeastKills } from '../../../shared/game-events/triggers.ts'
import { noStreamSessions, type StreamSessions } from '../vods/stream-sessions.ts'
import { createStreamJournal } from './stream-journal.ts'
import { storyFrom } from './stream-story.ts'

export function createStreamSessions({
  userData,
  killCounts,
}: {
  userData: string
  /** The player's own numbers of kills that make a multi-kill, by game. */
  killCounts: () => Readonly<Record<string, number>> | undefined
}): StreamSessions {
  const journal = createStreamJournal({ userData })
  return {
    ...noStreamSessions,
    journal,
    async storyOf(vod) {
      const session = await journal.read(vod.sessionClientId)
      return session && storyFrom(session, vod, (owGameId) => multikillLeastKills(owGameId, killCounts()))
    },
  }
}
