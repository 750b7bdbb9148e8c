import { onMounted, ref, shallowRef } from 'vue'
import { api } from '../../../core/service/http.ts'
import type { Person } from '../../../domain/people/person.ts'

export interface LiveStream {
  /** Holds `{width}` and `{height}` for the size that is wanted. */
  thumbnailUrl?: string | null
  streamTitle?: string | null
  twitchLogin: string
  viewerCount: number
  streamer: Person
}

export interface PostedClip {
  postId: string
  videoUrl: string
  posterUrl?: string | null
  caption?: string | null
  likeCount: number
  author: Person
}

interface Showcase {
  liveStreams: readonly LiveStream[]
  clips: readonly PostedClip[]
}

/** As many cards as stand beside each other. */
export const PLACES = 3

/** What players do right now: one stream, if there is any, and then clips. */
export function useShowcase() {
  const state = ref<'loading' | 'done' | 'error'>('loading')
  const stream = shallowRef<LiveStream>()
  const clips = shallowRef<readonly PostedClip[]>([])

  async function load() {
    state.value = 'loading'
    try {
      const showcase = await api.get<Showcase>('/api/landing/showcase')
      stream.value = showcase.liveStreams[0]
      clips.value = showcase.clips.slice(0, stream.value ? PLACES - 1 : PLACES)
      state.value = 'done'
    } catch {
      state.value = 'error'
    }
  }

  onMounted(load)
  return { state, stream, clips, load }
}
