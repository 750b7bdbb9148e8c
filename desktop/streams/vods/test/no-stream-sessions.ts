/*
 * Supplies stream sessions that do nothing: calls answer with nothing, null, false or an empty
 * list, so a recording gets no story and nothing is sent.
 */
import type { StreamSessions } from '../../sessions/stream-sessions.ts'

const nothing = () => undefined
const nothingLater = async () => undefined

/** For recordings that come without moments. */
export const noStreamSessions: StreamSessions = {
  journal: {
    start: nothing,
    stop: nothing,
    // Null says that no stream is open, so no moments are noted.
    activeSessionId: () => null,
    record: nothing,
    recordGame: nothing,
    recordFacecam: nothing,
    list: async () => [],
    remove: nothingLater,
  },
  storyOf: nothingLater,
  streamStarted: nothingLater,
  streamStopped: nothingLater,
  uploadVodMoments: nothingLater,
  sendSocialMoments: nothingLater,
  twitchImports: {
    streamStarted: nothingLater,
    streamStopped: nothingLater,
    resume: nothingLater,
    retry: async () => false,
    dismiss: nothingLater,
    stop: nothing,
  },
}
