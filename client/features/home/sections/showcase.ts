import { computed } from 'vue'
import { ask } from '../../../core/service/ask.ts'
import { readResult } from '../../../core/service/quiet.ts'
import { PERSON } from '../../../core/service/record-needs.ts'
import { useRead } from '../../../core/service/use-read.ts'

export type { LiveStream, PostedClip } from '../../../../shared/service/site.ts'

const SHOWCASE = {
  liveStreams: [{ twitchLogin: '', streamer: PERSON }],
  clips: [{ postId: '', videoUrl: '', author: PERSON }],
} as const

const getShowcase = () =>
  readResult(ask('GET /api/landing/showcase', {}, { asGuest: true, needs: SHOWCASE }), 'Error fetching the showcase:')

/** The number of cards in a row. */
export const PLACES = 3

/** What players are currently doing: one stream, if there is any, and then clips. */
export function useShowcase() {
  const showcase = useRead(getShowcase)
  const stream = computed(() => showcase.data?.liveStreams[0])
  const clips = computed(() => showcase.data?.clips.slice(0, stream.value ? PLACES - 1 : PLACES) ?? [])
  return { showcase, stream, clips }
}
