/*
 * Loads shared sounds page by page. `search` remembers its text and begins with the first page,
 * and `more` continues the same search at `next`. Both use `read`, which numbers its calls.
 */
import { reactive, ref, shallowRef } from 'vue'
import { failureText, httpStatusOf } from '../../../core/service/http.ts'
import { type CommunitySound, styleSoundsApi } from '../../../domain/style-packs/style-assets.ts'

/** Sounds that other players have shared. Only the answer to the latest search is used. */
export function useCommunitySounds() {
  const sounds = shallowRef<readonly CommunitySound[]>([])
  const status = ref<'idle' | 'loading' | 'ready' | 'denied' | 'failed'>('idle')
  const next = ref<string>()
  let text = ''
  let latest = 0

  async function read(cursor?: string) {
    // Taken before the request, so that an older call sees a different number afterwards and
    // leaves the state alone.
    const call = ++latest
    status.value = 'loading'
    try {
      const { items, nextCursor } = await styleSoundsApi.communitySounds(text, cursor)
      if (call !== latest) return
      // A first page replaces the list, which stays visible until then; later pages are appended.
      sounds.value = cursor === undefined ? items : [...sounds.value, ...items]
      next.value = nextCursor ?? undefined
      status.value = 'ready'
    } catch (error) {
      if (call !== latest) return
      console.warn('[stylepacks] could not load community sounds', failureText(error))
      status.value = httpStatusOf(error) === 403 ? 'denied' : 'failed'
    }
  }

  return reactive({
    sounds,
    status,
    /** Where the next page begins; undefined after the last one. */
    next,
    search(wanted: string) {
      text = wanted
      return read()
    },
    // Needs a `next`, because without a cursor the first page is read again.
    more: () => read(next.value),
  })
}
