import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { UpdateNote } from '../../../shared/service/config.ts'
import { replaysOneTimePrompts } from '../../core/one-time-prompts.ts'
import { ask } from '../../core/service/ask.ts'
import { readStored, writeStored } from '../../core/stored-values.ts'

const SEEN_KEY = 'kestova.updateLogSeenVersion'

/** What is new in this release, shown to each player once. */
export const useUpdateLogStore = defineStore('updateLog', () => {
  const current = ref<UpdateNote>()
  const seenVersion = ref(replaysOneTimePrompts() ? undefined : readStored(SEEN_KEY))
  const loadState = ref<'idle' | 'fetching' | 'done'>('idle')
  /** The sheet that shows the note is on the page. */
  const hosted = ref(false)
  const visible = computed(() => current.value !== undefined && current.value.version !== seenVersion.value)

  async function load() {
    if (loadState.value !== 'idle') return
    loadState.value = 'fetching'
    // No note is worth an error: the next start asks again.
    const note = ask('GET /api/update-log/current', {}, { needs: { nothingOr: { version: '' } } })
    current.value = await note.catch(() => undefined)
    loadState.value = 'done'
  }

  function acknowledge() {
    if (!current.value) return
    seenVersion.value = current.value.version
    writeStored(SEEN_KEY, current.value.version)
  }

  return {
    current,
    hosted,
    visible,
    /** Tours wait while the note shows, or may show in a moment. */
    coversTours: computed(() => hosted.value && (loadState.value === 'fetching' || visible.value)),
    load,
    acknowledge,
  }
})
