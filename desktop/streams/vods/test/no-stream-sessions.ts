import type { StreamSessions } from '../stream-sessions.ts'

const nothing = () => undefined

/** For recordings that come without moments. */
export const noStreamSessions: StreamSessions = {
  journal: {
    start: nothing,
    stop: nothing,
    activeSessionId: () => null,
    record: nothing,
    recordGame: nothing,
    recordFacecam: nothing,
    list: () => [],
    remove: nothing,
  },
  storyOf: nothing,
  streamStarted: nothing,
  streamStopped: nothing,
  uploadVodMoments: async () => {},
  sendSocialMoments: nothing,
  twitchImports: {
    streamStarted: nothing,
    streamStopped: nothing,
    resume: nothing,
    retry: () => false,
    dismiss: nothing,
    stop: nothing,
  },
}
